#pragma once
#include <functional>
#include <memory>
#include <string>

#include "pv/base/json.h"

namespace pv {

class Files;
struct ImportedRoute;
struct SceneData;

struct RouteStageOptions {
  std::function<void(const std::string& text)> progress;  // from the building thread
  std::function<double()> seconds;                        // a clock, to say how long the build took
  Files* files = nullptr;  // where the pictures of trees come from; none: nothing grows there
};

// Makes an imported road into a place: asphalt with its verges, hills around it, mountains behind, and posts
// that show the slope. The look's "ribbon" member says how; the same road always gets the same land. No mesh
// needs an origin: the road's own metres are the stage's.
std::unique_ptr<SceneData> buildRouteStage(const ImportedRoute& route, const Json& look,
                                           const RouteStageOptions& options = {});

}  // namespace pv
