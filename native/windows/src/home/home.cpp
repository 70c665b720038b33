#include "home/home.h"

#include <algorithm>
#include <cmath>

#include "app/app.h"
#include "app/world_change.h"
#include "app/world_folders.h"
#include "worlds/world_files.h"
#include "worlds/world_pictures.h"

namespace pvw {
namespace {

// Of a run that measures or draws pictures nothing is remembered.
bool remembers(const App& app) {
  return app.run.uiOn && app.options.benchSeconds <= 0;
}

}  // namespace

void prepareFrontPage(App& app) {
  Worlds& worlds = app.worlds;
  worlds.store = &ensureLoaderStore(app);
  worlds.loader = &app.loader;
  worlds.log = &app.log;
  worlds.lowTier = app.options.tier == "low";
  // A picture of the page shows the catalogue's order, and nothing of the rider's.
  const bool forPicture = !app.options.capturePath.empty() || !app.options.shotPath.empty();
  worlds.featuring = !forPicture;
  app.ui.selectedWorld = -1;  // none was opened yet: the page begins with its large card
  if (!forPicture) {
    app.front.state = loadHomeState();
    loadRideProgress(worlds);
    app.journeys.service.loadProgress();
  }
  loadLocalCatalogues(worlds, looksFolder(app.options));
}

void goToFrontPage(App& app) {
  app.ui.goHome();
  requestHomeData(app.worlds);
}

void keepRidePlace(App& app) {
  if (app.run.phase != Phase::riding || !app.stage || !remembers(app)) return;
  const double length = app.stage->roadLine.length(), ridden = app.rideState.distanceM;
  if (const Course& course = app.stages.course; !course.stages.empty())
    return saveRideProgress(app.worlds, course.id, course.behindM() + ridden, course.lengthM());
  saveRideProgress(app.worlds, app.options.worldId, app.stage->reversed ? length - ridden : ridden, length);
}

void openWorld(App& app, const UiAction& action) {
  if (app.run.phase == Phase::home) openWorldPage(app.worlds, app.ui, action.index);
}

void rideWorld(App& app, const UiAction& action) {
  const auto index = static_cast<std::size_t>(action.index);
  if (app.run.phase != Phase::home || index >= app.worlds.list.worlds.size()) return;
  const std::string id = app.worlds.list.worlds[index].id;
  if (action.value < 0 && action.text != "group") saveRideProgress(app.worlds, id, 0, 0);
  app.front.state.lastRoad = id;
  saveHomeState(app.front.state);
  app.raceRide.groupRideWanted = action.text == "group";
  // Whatever was joined begins at its start line.
  const RaceRide& race = app.raceRide;
  const bool joined = race.groupRideWanted || (race.pendingRace && race.pendingRace->world == id) ||
                      (race.pendingStage && race.pendingStage->world == id);
  app.options.startAtM = joined ? 0 : std::max(action.value, 0.0);
  startWorldLoad(app, startCourse(app, id));
}

bool asksForTrainer(App& app, const UiAction& action) {
  if (action.kind != Action::Ride && action.kind != Action::RideRoad) return false;
  if (app.front.state.firstRideAsked || !app.run.servicesStarted || app.run.phase != Phase::home ||
      !app.ui.hasSheet(Sheet::FirstRide))
    return false;
  if (app.services.sensors.hasTrainer()) {
    app.front.state.firstRideAsked = true;
    saveHomeState(app.front.state);
    return false;
  }
  app.front.heldRide = {action};
  app.ui.openSheet(Sheet::FirstRide);
  app.log.event("first-ride-question");
  return true;
}

namespace {

void keepDeveloperSetting(App& app, const UiAction& action) {
  if (action.text == "dev-perf") app.ui.showReadout = app.developer.perfLine;
  saveDeveloperSettings(app.developer);
  app.log.event("developer-setting",
                pv::Json::object().set("key", action.text).set("value", std::trunc(action.value)));
}

void answerFirstRide(App& app, const UiAction& action) {
  constexpr std::int32_t connect = 1, simulated = 2;
  app.front.state.firstRideAsked = true;
  saveHomeState(app.front.state);
  app.log.event("first-ride-answer",
                pv::Json::object().set("answer", action.index == connect ? "connect" : "simulated"));
  const std::vector<UiAction> held = std::exchange(app.front.heldRide, {});
  if (action.index != simulated || app.run.phase != Phase::home) return;
  for (const UiAction& ride : held) app.ui.post(ride);
}

}  // namespace

void takeChoice(App& app, const UiAction& action) {
  if (changeDeveloperSetting(app.developer, action.text, action.value)) return keepDeveloperSetting(app, action);
  if (action.text == "first-ride") return answerFirstRide(app, action);
  const bool button = action.text == "hero";
  if (!button && action.text != "hero-open") return;
  const HomeView& home = app.front.home;
  app.log.event(
      "tap", pv::Json::object().set("label", (button ? "Continue: " : "Continue picture: ") + home.action));
  if (app.run.phase != Phase::home) return;
  if (home.kind == pv::HomeCardKind::resume && home.seriesIndex >= 0)
    app.ui.openJourney(home.seriesIndex);
  else
    openWorldPage(app.worlds, app.ui, home.worldIndex);
}

void handleWorkoutAction(App& app, const UiAction& action) {
  app.services.hub.handleAction(action);
  const bool toRide = action.kind == Action::SelectWorkout || (action.text == "wk-save" && action.index == 1);
  if (!toRide || app.services.hub.shelf.selectedWorkoutId.empty()) return;
  const std::vector<pv::WorldEntry>& worlds = app.worlds.list.worlds;
  if (app.run.phase != Phase::home || worlds.empty()) return;
  std::int32_t road = 0;
  for (const std::string& id : {app.worlds.featured.id, app.front.state.lastRoad, app.worlds.selectedId})
    if (const std::int32_t index = app.worlds.list.indexOf(id); index >= 0) road = index;
  openWorldPage(app.worlds, app.ui, road);
}

}  // namespace pvw
