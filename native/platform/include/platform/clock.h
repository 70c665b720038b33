#pragma once
#include <cstdint>
#include <optional>
#include <string>

namespace platform {

// From an arbitrary origin; never goes back. For durations and time-outs.
double nowSeconds();
std::int64_t nowNanoseconds();
double sleptSeconds();  // how long this PC has slept since it was started: the clock above stood still

double threadMs();  // of processor time, that the calling thread has used so far

// The time of day: whole milliseconds since 1970, and as "2026-05-01T07:30:00Z".
std::int64_t nowMs();
double wallMs(), wallSeconds();  // the same as numbers to calculate with
std::string utcNowText();

// A calendar date and time on the rider's own clock.
struct LocalTime {
  int year = 1970;
  int month = 1;  // 1 to 12
  int day = 1;    // 1 to 31
  int hour = 0, minute = 0, second = 0;
  int weekday = 0;  // 0 is Sunday
};
std::optional<LocalTime> toLocalTime(std::int64_t ms);  // none for an absurd instant
int utcOffsetMinutes(std::int64_t ms);

}  // namespace platform
