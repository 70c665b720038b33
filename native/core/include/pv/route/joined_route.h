#pragma once
#include <vector>

#include "pv/route/route_document.h"

namespace pv {

// The documents of several stages, in riding order, as one road with 1201 heights. Nothing when one of them has no length
// or no heights.
RouteDocument readJoinedRoute(const std::vector<Json>& documents);

}  // namespace pv
