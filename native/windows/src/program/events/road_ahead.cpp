#include "program/events/road_ahead.h"

#include <utility>

#include "home/front_page.h"
#include "picture/texture_registry.h"
#include "platform/clock.h"
#include "platform/process.h"
#include "program/app.h"
#include "program/dress_rider.h"
#include "program/free_later.h"
#include "program/stage_upload.h"
#include "program/world_change.h"
#include "pv/world/world_id.h"
#include "roads/road_world.h"
#include "worlds/world_loader.h"

namespace pvw {
namespace {

// Nobody wants a download for having looked at a page.
bool isHere(const App& app, const std::string& road) {
  if (pv::isGpxWorldId(road)) return true;
  const pv::WorldEntry* world = app.worlds.list.find(road);
  return world && world->cached;
}

std::string openWorldId(const App& app) {
  if (!app.ui.sheets.empty() || app.editing.worldOpen) return app.ahead.world;
  const std::optional<RideStart> start = rideOnPage(app.worlds, app.ui);
  return start && isHere(app, start->road) ? firstWorldOf(app, *start) : "";
}

// Heights arrive while a page is open, and worlds are built anew: then what was made is another road than the page's.
bool showsOtherRoad(App& app) {
  const std::optional<RideStart> start = rideOnPage(app.worlds, app.ui);
  if (!start) return false;
  std::optional<std::pair<double, double>> shows;
  if (const RouteProfile* profile = app.knownRoads.road(start->road, Urgency::next).profile)
    shows = {profile->totalDistance, profile->elevationGain};
  const auto before = std::exchange(app.ahead.shown, shows);
  return before && before != shows;
}

void letTexturesGo(App& app, double now) {
  constexpr double patience = 180;  // seconds
  RoadAhead& road = app.ahead;
  if (road.emptySince <= 0 || road.ahead || now - road.emptySince < patience) return;
  road.emptySince = 0;
  app.stageWork.post([] {
    sharedTextures().clear();
    platform::giveBackFreedMemory();
  });
}

}  // namespace

WorldOrder worldOrder(App& app, const std::string& worldId, Store& store) {
  WorldOrder order;
  if (pv::isGpxWorldId(worldId)) {
    order.build = [input = roadWorldInput(app.options, app.roads, worldId), &store](PrepareSink& sink) {
      return buildRoadWorld(input, store, sink);
    };
  } else {
    order.build = [input = prepareInput(app.options, worldId), &store](PrepareSink& sink) {
      return prepareWorld(store, input, sink);
    };
  }
  order.files = &store;
  order.device = app.graphics.device.gpu ? &app.graphics.device : nullptr;
  order.renderer = rendererSetup(app.options, nullptr);
  order.renderer.wardrobe = app.graphics.wardrobe;
  order.riderPath = riderModel(app.options);
  order.rider = appearance(app);
  if (order.rider.kit) order.kit = *order.rider.kit;
  order.switches = pictureSwitches(app.options);
  order.gates = hasGates(app);
  return order;
}

void followOpenRoad(App& app) {
  constexpr double glance = 0.3;  // seconds: who looks for a road turns pages quickly
  RoadAhead& road = app.ahead;
  const double now = platform::nowSeconds();
  if (std::string open = openWorldId(app); open != road.world || showsOtherRoad(app)) {
    leaveOpenRoad(app);
    road.world = std::move(open);
    road.since = now;
  }
  letTexturesGo(app, now);
  if (road.world.empty() || road.ahead || now - road.since < glance) return;
  applyDeveloperSettings(app.developer, platform::joinedArguments(), app.options);
  road.ahead = std::make_shared<WorldAhead>(road.world);
  app.stageWork.post([ahead = road.ahead, order = worldOrder(app, road.world, app.stores.openRoad())] {
    ahead->make(order);
  });
}

void leaveOpenRoad(App& app) {
  app.ahead.world.clear();
  app.ahead.shown.reset();
  if (!app.ahead.ahead) return;
  app.ahead.ahead->letGo();
  freeWorldLater(app, std::exchange(app.ahead.ahead, nullptr));
  keepTextures(app);
}

void keepTextures(App& app) {
  app.ahead.emptySince = platform::nowSeconds();
}

std::shared_ptr<WorldAhead> takeWorldAhead(App& app, const std::string& worldId) {
  if (app.ahead.world != worldId) leaveOpenRoad(app);
  app.ahead.world.clear();
  return std::exchange(app.ahead.ahead, nullptr);
}

}  // namespace pvw
