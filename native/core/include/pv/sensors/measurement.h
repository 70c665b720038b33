#pragma once
#include <cstdint>
#include <optional>
#include <span>

// What Bluetooth sensors send, as numbers. A field is read only when all its bytes are there: no notification
// is an error.
namespace pv::ble {

struct Measurement {
  std::optional<double> power;      // watts, below 0 as some meters send it
  std::optional<double> cadence;    // rpm
  std::optional<double> heartRate;  // bpm
};

// Cadence comes as turns counted so far and the time of the last one: it takes two notifications. A crank
// that stands still repeats both, and the last cadence with them.
struct RevState {
  std::optional<double> revolutions;
  std::optional<double> eventTime;  // 1/1024 s
  double cadence = 0;
};

using Notification = std::span<const std::uint8_t>;

Measurement decodeHeartRate(Notification bytes);
Measurement decodeCsc(Notification bytes, RevState& state);
Measurement decodeCyclingPower(Notification bytes, RevState& state);
Measurement decodeIndoorBikeData(Notification bytes);
Measurement decodeFecOverBle(Notification bytes);

}  // namespace pv::ble
