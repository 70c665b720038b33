#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pv/sky/time_of_day.h"

// What a rider chooses about the light of a ride.
namespace pv::sky {

enum class HeadlightMode : std::uint32_t { automatic = 0, on = 1, off = 2 };

struct Settings {
  std::string light = "actual";  // the clock's hour; "world": the light it was packed with; or a preset
  Clock clock = Clock::rider;
  std::int32_t headlightTier = 1;  // 0 low, 1 medium, 2 high
  HeadlightMode headlightMode = HeadlightMode::automatic;
  std::optional<double> instant;              // in place of the wall clock; milliseconds since 1970
  std::optional<double> hour;                 // of the road's day: 21.5 is half past nine in the evening
  std::optional<double> latitude, longitude;  // the sky of another place
  double rate = 1;                            // how much faster the clock runs
  double utcOffsetMinutes = 0;                // of this computer, daylight saving included
};

const std::vector<std::string>& lightPresets();
bool isLightName(std::string_view name);
std::string lightLabel(std::string_view name);  // as a rider reads it
std::optional<HeadlightMode> parseHeadlightMode(std::string_view text);

struct HeadlightTier {
  const char* name;
  double intensity;
  double rangeM;
  double innerDeg, outerDeg, spillDeg;  // half angles
  double spillShare;
};
const HeadlightTier& headlightTier(int index);  // held to the table

}  // namespace pv::sky
