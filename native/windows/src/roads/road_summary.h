#pragma once
#include <optional>

#include "pv/tours/summary.h"

namespace pvw {

struct RouteProfile;

// A world's road as races and tours score it. None without a length.
std::optional<pv::tours::Summary> summaryOf(const RouteProfile& road);

}  // namespace pvw
