#include "program/made_worlds.h"

#include "program/app.h"
#include "program/world_change.h"
#include "worlds/world_files.h"
#include "worlds/world_folders.h"
#include "worlds/world_jobs.h"

namespace pvw {

void openMadeWorld(App& app, const std::string& worldId, const std::string& title, MadeFrom source) {
  if (app.run.phase != Phase::home) return;
  const char* label = source == MadeFrom::land ? "Ride tile world" : "Ride with its world";
  app.log.event("tap", pv::Json::object().set("label", label).set("world", worldId));
  refreshOwnWorlds(app.worlds, app.front.ownWorlds);
  const std::int32_t index = app.worlds.list.indexOf(worldId);
  if (index >= 0) return openWorldPage(app.worlds, app.ui, index);
  startRide(
      app,
      {.road = worldId, .title = title, .startM = pv::savedRideDistance(app.worlds.rideProgress, worldId)});
}

void forgetWorld(App& app, const std::string& worldId) {
  Worlds& worlds = app.worlds;
  std::vector<std::string> ids = {worldId};
  if (const auto stages = worlds.list.stages.find(worldId);
      stages != worlds.list.stages.end() && worldId.starts_with("gen-")) {
    ids.insert(ids.end(), stages->second.begin(), stages->second.end());
    worlds.list.stages.erase(stages);
  }
  worlds.deleted.insert(ids.begin(), ids.end());
  pv::SweepRequest request;
  request.worlds = ids;
  app.loader.post([root = cacheRoot(app.options), request] { storageJob(root, request); });
  saveRideProgress(worlds, worldId, 0, 0);
  worlds.profiles.erase(worldId);
  if (app.run.phase == Phase::home && app.ui.page == Page::Route && app.ui.selectedWorld == worldId)
    app.ui.goHome();
  app.socialScreens.refresh({SocialList::Creations});
  app.ui.tell("The world was deleted.");
}

}  // namespace pvw
