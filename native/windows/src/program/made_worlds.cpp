#include "program/made_worlds.h"

#include "program/app.h"
#include "program/world_change.h"
#include "worlds/world_files.h"
#include "worlds/world_folders.h"
#include "worlds/world_jobs.h"
#include "worlds/world_page.h"

namespace pvw {

void openMadeWorld(App& app, const std::string& worldId, MadeFrom source) {
  if (app.run.phase != Phase::home) return;
  const char* label = source == MadeFrom::land ? "Ride tile world" : "Ride with its world";
  app.log.event("tap", pv::Json::object().set("label", label).set("world", worldId));
  refreshOwnWorlds(app.worlds, app.front.ownWorlds);
  const std::int32_t index = app.worlds.list.indexOf(worldId);
  if (index >= 0) return openWorldPage(app.worlds, app.ui, index);
  startRide(app, {.road = worldId, .startM = pv::savedRideDistance(app.worlds.rideProgress, worldId)});
}

void forgetWorld(App& app, const std::string& worldId) {
  pv::SweepRequest request;
  request.worlds = app.knownRoads.remove(worldId);
  app.loader.post([root = cacheRoot(app.options), request] { storageJob(root, request); });
  saveRideProgress(app.worlds, worldId, 0, 0);
  if (app.run.phase == Phase::home && app.ui.page == Page::Route && app.ui.selectedWorld == worldId)
    app.ui.goHome();
  app.socialScreens.refresh({SocialList::Creations});
  app.ui.tell("The world was deleted.");
}

}  // namespace pvw
