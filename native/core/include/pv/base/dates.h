#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace pv {

std::int64_t daysFromCivil(std::int64_t year, int month, int day);  // since 1970-01-01

// The rider's calendar day at a time in milliseconds since 1970: whole days since 1 January 1970 on the local
// clock. 0 when there is no such time.
std::int32_t dayNumber(std::int64_t ms);

// "Tue 05 Mar · 6:30 PM" on the local clock: when a ride, a race or a post is. "" when there is no such time.
std::string eventTimeText(double ms);

// "2024-06-01T10:00:00.5+02:00" in seconds since 1970, as devices write the times of a track: without a zone it is
// UTC, and a blank may stand for the T.
std::optional<double> trackTime(std::string_view text);

}  // namespace pv
