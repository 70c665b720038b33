#include "roads/road_world.h"

#include <exception>

#include "platform/clock.h"
#include "pv/base/file.h"
#include "pv/base/text.h"
#include "pv/route/road_library.h"
#include "pv/stage/road_stage.h"
#include "pv/stage/scene.h"
#include "pv/world/files.h"
#include "roads/your_roads.h"
#include "toolbox/errors.h"
#include "toolbox/options.h"
#include "worlds/prepare_world.h"
#include "worlds/world_folders.h"

namespace pvw {
namespace {

std::shared_ptr<const pv::ImportedRoute> keptRoute(const std::string& id) {
  auto route = pv::loadRouteForRide(routesFolder(), id);
  return route ? std::make_shared<const pv::ImportedRoute>(std::move(*route)) : nullptr;
}

std::string reportOf(const pv::ImportedRoute& route, const pv::SceneData& stage) {
  const auto count = [&](const char* name) { return stage.statistics.at(name); };
  return pv::formatString(
      "ribbon world %s: %.1f km, %d triangles, %d ground blocks, far %dx%d, %d posts, %d ms",
      route.id.c_str(), route.totalDistance / 1000, count("tris"), count("blocks"), count("farX"),
      count("farZ"), count("posts"), count("buildMs"));
}

}  // namespace

RoadWorldInput roadWorldInput(const Options& options, const YourRoads& roads, const std::string& id) {
  return {id, pv::joinPath(looksFolder(options), "gpx-ribbon.json"), roads.ifDirect(id)};
}

PreparedWorld buildRoadWorld(const RoadWorldInput& input, pv::Files& files, PrepareSink& sink) {
  PreparedWorld world;
  try {
    const auto route = input.route ? input.route : keptRoute(input.id);
    if (!route) {
      sink.fail("the route " + input.id + " could not be read from " + routesFolder());
      sink.explain("This road's file can't be read.");
      return world;
    }
    const pv::Json look = pv::readJsonFile(input.lookFile);
    if (look["ribbon"].type() != pv::Json::Object) {
      sink.fail("no ribbon look: " + input.lookFile);
      return world;
    }
    const auto progress = [&sink](const std::string& text) { sink.progress(text); };
    std::shared_ptr<pv::SceneData> stage =
        pv::buildRouteStage(*route, look, {progress, platform::nowSeconds, &files});
    sink.say(reportOf(*route, *stage));
    world.buildMs = static_cast<double>(stage->statistics.at("buildMs"));
    world.stage = std::move(stage);
  } catch (const std::exception& error) {
    sink.fail(std::string("building the ribbon world: ") + error.what());
  }
  return world;
}

bool readGpxDirect(const Options& options, YourRoads& roads, Errors& errors) {
  if (options.gpxFiles.empty()) return true;
  const std::string& path = options.gpxFiles.front();
  pv::Bytes bytes;
  if (!pv::readFile(path, bytes)) return errors.fail("cannot read " + path);
  try {
    const auto route = std::make_shared<const pv::ImportedRoute>(
        pv::importGpxRoute({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, "My route"));
    say(pv::formatString("GPX %s: %s %s, %.2f km, +%.0f m, %zu climbs, elevation %s", path.c_str(),
                         route->id.c_str(), route->version.c_str(), route->totalDistance / 1000,
                         route->elevationGain, route->climbs.size(),
                         pv::elevationSourceName(route->elevation)));
    roads.direct = route;
    return true;
  } catch (const pv::GpxError& error) {
    return errors.fail(path + ": " + error.what());
  }
}

}  // namespace pvw
