#pragma once
#include <cstdint>

namespace pv {

// The rider's calendar day at a time in milliseconds since 1970: whole days since 1 January 1970 on the local
// clock. 0 when there is no such time.
std::int32_t dayNumber(std::int64_t ms);

}  // namespace pv
