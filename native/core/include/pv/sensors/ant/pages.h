#pragma once
#include <cstdint>
#include <optional>

#include "pv/sensors/ant/trainer_pages.h"

// What ANT+ power meters and cadence sensors say. They count turns and watts; values come out of the
// difference between two pages. A count that stands still keeps the last value for a while, then gives 0.
namespace pv::ant {

struct PowerState {
  std::uint8_t eventCount = 0;
  bool powerValid = false;
  std::uint16_t accumulatedPower = 0;
  int staleCount = 0;
  double averagePower = 0;

  std::uint8_t torqueEventCount = 0;
  bool torqueValid = false;
  std::uint16_t period = 0;             // 1/2048 s
  std::uint16_t accumulatedTorque = 0;  // 1/32 Nm
  int torqueStaleCount = 0;
};

struct PowerValues {
  std::optional<double> power;    // watts
  std::optional<double> cadence;  // rpm
};
PowerValues decodePowerPage(const Page& page, PowerState& state);

struct CadenceState {
  std::uint16_t lastEventTime = 0;  // 1/1024 s
  std::uint16_t lastRevolutions = 0;
  bool valid = false;
  int staleCount = 0;
  double cadence = 0;
};
std::optional<double> decodeCadence(std::uint16_t eventTime, std::uint16_t revolutions, CadenceState& state);

inline std::uint16_t number16(const Page& page, std::size_t at) {
  return static_cast<std::uint16_t>(page[at] | page[at + 1] << 8);
}

}  // namespace pv::ant
