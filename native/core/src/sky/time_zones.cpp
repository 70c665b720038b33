#include <array>
#include <cmath>

#include "pv/base/number.h"
#include "pv/sky/time_of_day.h"

namespace pv::sky {

namespace {

using enum DaylightRule;

struct Zone {
  double south, north, west, east;
  double offsetMinutes;
  DaylightRule rule;
};

// Boxes round where roads are; the first that holds a place counts. Elsewhere the sun's own hour is taken.
constexpr std::array<Zone, 31> zones = {{
    {18, 23, -161, -154, -600, never},
    {51, 72, -170, -130, -540, northAmerica},
    {31.3, 37, -114.8, -109.05, -420, never},
    {32, 42, -125, -114.5, -480, northAmerica},
    {42, 49, -125, -116.5, -480, northAmerica},
    {49, 60, -139, -120, -480, northAmerica},
    {49, 60, -120, -110, -420, northAmerica},
    {49, 60, -110, -101.5, -360, never},
    {31, 49, -116.5, -102, -420, northAmerica},
    {34.98, 36.68, -90.3, -85.6, -360, northAmerica},
    {25, 49, -102, -86.5, -360, northAmerica},
    {49, 60, -101.5, -89, -360, northAmerica},
    {24, 49, -86.5, -66, -300, northAmerica},
    {43, 63, -89, -64, -300, northAmerica},
    {43, 60, -64, -52, -240, northAmerica},
    {49.8, 61, -11, 1.8, 0, europe},
    {36.9, 42.2, -9.6, -6.2, 0, europe},
    {41, 43.6, 19.5, 29.7, 120, europe},
    {34.5, 41, 19.5, 28.5, 120, europe},
    {35.8, 42.2, 26, 45, 180, never},
    {54, 70.2, 20, 32, 120, europe},
    {43.6, 48.3, 20.2, 30, 120, europe},
    {35, 71.5, -9.6, 24.2, 60, europe},
    {-35, -17, 11, 33, 120, never},
    {-39, -28, 141, 154, 600, australia},
    {-44, -39, 143, 149, 600, australia},
    {-29, -10, 138, 154, 600, never},
    {-38, -26, 129, 141, 570, australia},
    {-26, -10, 129, 138, 570, never},
    {-36, -13, 112, 129, 480, never},
    {-48, -34, 166, 179, 720, newZealand},
}};

std::int64_t yearOfDay(std::int64_t day) {
  // Counted in eras of 400 years that begin in March, so that the leap day ends a year.
  const std::int64_t shifted = day + 719468;
  const std::int64_t era = (shifted >= 0 ? shifted : shifted - 146096) / 146097;
  const std::int64_t ofEra = shifted - era * 146097;
  const std::int64_t yearOfEra = (ofEra - ofEra / 1460 + ofEra / 36524 - ofEra / 146096) / 365;
  const std::int64_t dayOfYear = ofEra - (365 * yearOfEra + yearOfEra / 4 - yearOfEra / 100);
  return yearOfEra + era * 400 + (dayOfYear >= 306 ? 1 : 0);
}

std::int64_t weekday(std::int64_t day) {
  return ((day + 4) % 7 + 7) % 7;
}  // 0: Sunday

}  // namespace

std::int64_t nthSunday(std::int64_t year, int month, int n) {
  if (n >= 1) {
    const std::int64_t first = daysFromCivil(year, month, 1);
    return first + (7 - weekday(first)) % 7 + 7 * (n - 1);
  }
  const std::int64_t last =
      (month == 12 ? daysFromCivil(year + 1, 1, 1) : daysFromCivil(year, month + 1, 1)) - 1;
  return last - weekday(last);
}

bool isDaylightSaving(DaylightRule rule, double instant, double offsetMinutes) {
  const std::int64_t year = yearOfDay(toInt64(std::floor((instant + offsetMinutes * minuteMs) / dayMs)));
  const auto at = [&](int month, int sunday, double hour, double offset) {
    return static_cast<double>(nthSunday(year, month, sunday)) * dayMs + hour * hourMs - offset * minuteMs;
  };
  const double standard = offsetMinutes, daylight = offsetMinutes + 60;
  switch (rule) {
    case never:
      return false;
    case northAmerica:
      return at(3, 2, 2, standard) <= instant && instant < at(11, 1, 2, daylight);
    case europe:
      return at(3, 0, 1, 0) <= instant && instant < at(10, 0, 1, 0);
    case australia:
      return instant < at(4, 1, 3, daylight) || instant >= at(10, 1, 2, standard);
    case newZealand:
      return instant < at(4, 1, 3, daylight) || instant >= at(9, 0, 2, standard);
  }
  return false;
}

double roadUtcOffset(const Place& place, double instant) {
  for (const Zone& zone : zones) {
    if (place.latitude < zone.south || place.latitude > zone.north || place.longitude < zone.west ||
        place.longitude > zone.east) {
      continue;
    }
    return zone.offsetMinutes + (isDaylightSaving(zone.rule, instant, zone.offsetMinutes) ? 60 : 0);
  }
  return std::floor(place.longitude / 15 + 0.5) * 60;
}

double clockInstant(Clock clock, double instant, double riderUtcOffsetMinutes, const Place& place) {
  if (clock == Clock::road) return instant;
  const double wall = instant + riderUtcOffsetMinutes * minuteMs;
  const double guess = wall - roadUtcOffset(place, wall) * minuteMs;
  return wall - roadUtcOffset(place, guess) * minuteMs;
}

double hourOfRoadDay(double instant, double hour, const Place& place) {
  const double offset = roadUtcOffset(place, instant) * minuteMs;
  return std::floor((instant + offset) / dayMs) * dayMs + hour * hourMs - offset;
}

}  // namespace pv::sky
