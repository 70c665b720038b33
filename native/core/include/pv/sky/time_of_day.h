#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "pv/base/dates.h"
#include "pv/sky/astronomy.h"

// Which instant the sky shows: clocks, the road's time zone, the day's events, and the way from one hour to
// another. Instants are milliseconds since 1970 UTC.
namespace pv::sky {

enum class Clock : std::uint32_t { rider = 0, road = 1 };

// The rider's clock shows at the road the time of day that the rider has at home.
double clockInstant(Clock clock, double instant, double riderUtcOffsetMinutes, const Place& place);
double hourOfRoadDay(double instant, double hour, const Place& place);

double roadUtcOffset(const Place& place, double instant);  // minutes, daylight saving included

enum class DaylightRule : std::uint8_t { never, northAmerica, europe, australia, newZealand };
bool isDaylightSaving(DaylightRule rule, double instant, double offsetMinutes);

using pv::daysFromCivil;
std::int64_t nthSunday(std::int64_t year, int month, int n);  // as such a day; n = 0: the last one

struct SunEvents {
  std::optional<double> dawn, dusk;
};
struct SunDay {
  double noon = 0;
  SunEvents horizon, civil;  // horizon: sunrise and sunset
};
SunDay sunDay(double instant, const Place& place);

// "morning", "midday", "afternoon", "golden", "dusk" or "night" of the instant's day; any other name answers
// the instant itself.
double presetTime(std::string_view name, double instant, const Place& place);
// Where a change to that light goes: "actual" to the clock's own hour. Back only when no night lies between.
double targetTime(std::string_view name, double skyNow, double actualNow, const Place& place);
double minSunAltitude(double a, double b, const Place& place);

// A run through the hours that takes its time where the light changes, around sunrise and sunset.
struct TimeLapse {
  double start = 0, end = 0;
  double step = 0;                  // of sky time, negative when it runs back
  std::vector<double> realSeconds;  // when each step begins, and when the last ends
  double duration = 0, ramp = 0;    // seconds
};
// rate: how fast the clock runs at the end; 0: it stands.
TimeLapse timeLapse(double start, double end, const Place& place, double rate);
double timeLapseAt(const TimeLapse& lapse, double elapsedSeconds);

}  // namespace pv::sky
