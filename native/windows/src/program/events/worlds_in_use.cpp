#include "program/events/worlds_in_use.h"

#include "program/app.h"
#include "ui/ui_numbers.h"

namespace pvw {

std::set<std::string> worldsInUse(const App& app) {
  if (app.run.phase == Phase::home) return {};
  std::set<std::string> ids = app.knownRoads.sharingRoadWith(app.road.world());
  // A ride goes on without a break in the next stage, which is being read already.
  ids.insert(app.road.stages().begin(), app.road.stages().end());
  if (app.stages.next) ids.insert(app.stages.next->worldId);
  return ids;
}

std::vector<Click> storageClicks(App& app) {
  return {{Action::Storage, "refresh", [&app](const UiAction&) { app.storage.look(worldsInUse(app)); }},
          {Action::Storage, "remove",
           [&app](const UiAction& sent) { app.storage.remove(sent.text2, worldsInUse(app)); }},
          {Action::Storage, "remove-others",
           [&app](const UiAction&) { app.storage.removeOthers(worldsInUse(app)); }}};
}

}  // namespace pvw
