#pragma once
#include <cstdint>
#include <string>

namespace pv {

// The rider's calendar day at a time in milliseconds since 1970: whole days since 1 January 1970 on the local
// clock. 0 when there is no such time.
std::int32_t dayNumber(std::int64_t ms);

// "Tue 05 Mar · 6:30 PM" on the local clock: when a ride, a race or a post is. "" when there is no such time.
std::string eventTimeText(double ms);

}  // namespace pv
