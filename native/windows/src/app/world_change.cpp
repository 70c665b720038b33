/*
 * Switches the program between the home and loading phases and keeps errors, log and window in
 * step. startWorldLoad clears the old state and starts the thread; when that has ended,
 * takeLoadedWorld or showLoadFailure must join it, since a new load is refused until then.
 */
#include "app/world_change.h"

#include <cmath>

#include "app/app.h"
#include "platform/process.h"

namespace pvw {
namespace {

// Runs on the loading thread, which owns its copies.
bool prepareWorld(Errors& errors, const std::string& worldId) {
  return errors.fail("no manifest for world '" + worldId + "' (worlds cannot be loaded yet)");
}

}  // namespace

void startWorldLoad(App& app, const std::string& worldId) {
  if (app.worldLoad.started()) return;
  loadDeveloperSettings(app.developer, app.options, "");
  applyDeveloperSettings(app.developer, platform::joinedArguments(), app.options);

  app.options.worldId = worldId;
  app.rideState = {};
  // Cleared before the thread starts, because from then on the thread may add its own errors.
  app.errors.clear();
  app.worldLoad.setError("");
  app.worldLoad.setStatus("Checking " + worldId + "…");
  app.run.phase = Phase::loading;
  app.window.showLoading(worldId);
  app.log.setRide(worldId, app.options.tier);
  app.log.event("ride-start", pv::Json::object().set("world", worldId).set("tier", app.options.tier));
  // The id is copied, since the thread can outlive this call.
  app.worldLoad.start(app.errors, [&errors = app.errors, worldId](const std::stop_token&) {
    return prepareWorld(errors, worldId);
  });
}

void takeLoadedWorld(App& app) {
  app.worldLoad.join();
  app.worldLoad.setState(WorldLoadState::idle);
  app.worldLoad.setStatus("Preparing the graphics…");
}

void showLoadFailure(App& app) {
  app.worldLoad.join();
  app.worldLoad.setState(WorldLoadState::failureShown);
  const std::string last = app.errors.last();
  app.worldLoad.setError(last.empty() ? "The world could not be loaded." : last);
  for (const std::string& text : app.errors.all()) app.log.error(text);
  // Such a run has no rider to leave the failure page, so the loop is asked to end with exit code
  // 3. A world opened directly with the interface on stays on the page.
  if (app.run.startedDirectly && (app.options.benchSeconds > 0 || !app.run.uiOn)) {
    app.run.result = 3;
    app.run.quitRequested = true;
  }
}

void endRide(App& app, RideCounts counts) {
  // Logged before rideState is reset below, which would lose the distance.
  if (counts == RideCounts::yes)
    app.log.event("ride-end", pv::Json::object().set("d", std::round(app.rideState.distanceM)));
  app.log.clearRide();
  app.run.phase = Phase::home;
  app.worldLoad.setState(WorldLoadState::idle);
  app.worldLoad.setError("");
  app.rideState = {};
  app.window.showTitle();
}

}  // namespace pvw
