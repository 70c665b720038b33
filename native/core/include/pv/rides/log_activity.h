#pragma once
#include <cstdint>
#include <optional>

#include "pv/base/json.h"

namespace pv {

// The rider's clock: minutes ahead of UTC at a time in milliseconds since 1970.
using UtcOffset = int (*)(std::int64_t ms);

// An activity of the connected training log as one of this program's ride records, with its training figures.
// None for other sports, and for what has no start or no time.
std::optional<Json> rideFromActivity(const Json& activity, UtcOffset offset);

}  // namespace pv
