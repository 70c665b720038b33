#pragma once
#include <string>
#include <vector>

#include "pv/base/json.h"

namespace pv {

struct ImportedRoute;

// The route as a route document, like those of world packages: readRouteDocument reads it too. Kept with the
// road and shown on its page.
Json routeDocument(const ImportedRoute& route);

// What the rider should know about the file, one sentence each.
std::vector<std::string> routeFindings(const ImportedRoute& route);

}  // namespace pv
