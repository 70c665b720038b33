/*
 * Opens a made world's page, or starts the ride at its saved distance when the list lacks it.
 */
#include "program/made_worlds.h"

#include "program/app.h"
#include "program/world_change.h"
#include "worlds/world_page.h"

namespace pvw {

void openMadeWorld(App& app, const std::string& worldId, MadeFrom source) {
  if (app.run.phase != Phase::home) return;
  const char* label = source == MadeFrom::land ? "Ride tile world" : "Ride with its world";
  app.log.event("tap", pv::Json::object().set("label", label).set("world", worldId));
  // Refreshed before the search, so that a world built since the last refresh can be found.
  refreshOwnWorlds(app.worlds, app.front.ownWorlds);
  if (app.worlds.list.find(worldId)) return openWorldPage(app.worlds, app.ui, worldId);
  startRide(app, {.road = worldId, .startM = pv::savedRideDistance(app.worlds.rideProgress, worldId)});
}

}  // namespace pvw
