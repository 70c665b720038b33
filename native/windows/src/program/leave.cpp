#include "program/leave.h"

#include <cmath>
#include <utility>

#include "picture/texture_registry.h"
#include "platform/clock.h"
#include "platform/process.h"
#include "program/actions.h"
#include "program/app.h"
#include "program/events/home_actions.h"
#include "pv/rides/savable.h"
#include "ride/screens/unsaved_rides.h"
#include "toolbox/rider_file.h"
#include "ui/kit/draft.h"
#include "ui/navigation.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

constexpr double logSeconds = 4;  // the last document of the session

// Screens keep what was typed a moment ago when they are left.
void leaveScreens(App& app) {
  if (!app.run.uiOn) return;
  UiFrame frame = frameView(app);
  leaveSheets(app.ui, frame);
  handleInterfaceActions(app);
}

// Quick and on this machine: nothing here waits for anybody.
void saveEverything(App& app) {
  app.rideSession.saver.finishWriting();
  app.rideSession.saver.retryWaiting();
  app.studio.saveAtEnd();
  app.worldEditor.close();
  if (app.run.phase == Phase::riding) {
    if (app.run.saveRideAtQuit && !app.rideSession.rollOut())
      (void)app.rideSession.save(app.rideState);  // too late to tell anybody
    keepRidePlace(app);
    app.journeys.leave();
    app.log.event("ride-end", pv::Json::object().set("d", std::round(app.rideState.distanceM)));
    sendLog(app, "ride-end");
  }
}

// Returns at once. Account work goes on to its end.
void askAllToStop(App& app) {
  app.stores.askToStop();
  app.loader.askToStop();
  leaveOpenRoad(app);
  app.stageWork.askToStop();
  app.roadHeights.askToStop();
  app.worker.askToStop();
  app.graphics.wardrobe->askToStop();
  app.socialScreens.askToStop();
  app.studio.askToStop();
  app.multiplayer.endRide();
  app.rooms.askToStop();
  app.updates.updater.askToStop();
  app.rideEdits.askToStop();
  app.worldEditor.askToStop();
  app.worldsToEdit.askToStop();
  if (!app.run.servicesStarted) return;
  app.services.history.askToStop();
  app.rideSession.saver.askToStop();
  app.services.keptRides->askToStop();
  app.services.sensors.askToStop();
  app.live.askToStop();
}

bool joinAll(App& app) {
  bool ended = app.worker.joinUntil(platform::nowSeconds() + app.run.uploadSeconds);
  if (app.run.servicesStarted) {
    ended &= app.rideSession.saver.joinUntil(platform::nowSeconds() + app.run.uploadSeconds);
    ended &= app.services.keptRides->joinUntil(platform::nowSeconds() + app.run.uploadSeconds);
  }
  const double deadline = platform::nowSeconds() + app.run.cancelSeconds;
  ended &= app.worldLoad.joinUntil(deadline);
  ended &= app.riderPreview.joinUntil(deadline);
  ended &= app.loader.joinUntil(deadline);
  ended &= app.stageWork.joinUntil(deadline);
  ended &= app.graphics.wardrobe->joinUntil(deadline);
  ended &= app.roadHeights.joinUntil(deadline);
  ended &= app.socialScreens.joinUntil(deadline);
  ended &= app.studio.joinUntil(deadline);
  ended &= app.multiplayer.joinUntil(deadline);
  ended &= app.rooms.joinUntil(deadline);
  ended &= app.updates.updater.joinUntil(deadline);
  ended &= app.rideEdits.joinUntil(deadline);
  ended &= app.worldEditor.joinUntil(deadline);
  ended &= app.worldsToEdit.joinUntil(deadline);
  if (app.run.servicesStarted) ended &= app.services.history.joinUntil(deadline);
  ended &= app.services.sensors.joinUntil(deadline);
  ended &= app.live.joinUntil(deadline);
  return ended;
}

int exitCode(const App& app) {
  if (app.run.result != 0) return app.run.result;
  return app.errors.empty() ? 0 : 1;
}

// True when nothing is lost by it, or the rider was told.
bool mayGo(App& app) {
  RideSaver& saver = app.rideSession.saver;
  saver.finishWriting();
  saver.retryWaiting();
  const std::size_t count = saver.waiting();
  if (count == 0 || !app.ui.hasSheet(Sheet::UnsavedRides) || app.ui.topSheet() == Sheet::UnsavedRides)
    return true;
  const std::string rides =
      count == 1 ? "One ride isn't saved. " : std::to_string(count) + " rides aren't saved. ";
  askAboutUnsavedRides(app.ui, rides + saver.problem);
  return false;
}

}  // namespace

void requestQuit(App& app) {
  RunState& run = app.run;
  if (asksBeforeQuit(app.ui)) return;
  const bool earned = run.phase == Phase::riding && run.servicesStarted &&
                      pv::savable(app.rideSession.recorder()) == pv::Savable::yes;
  if (earned && !run.quitAfterRide && app.ui.hasSheet(Sheet::RideComplete)) {
    run.quitAfterRide = true;
    app.rideState.paused = true;
    return app.ui.openSheet(Sheet::RideComplete);
  }
  if (!mayGo(app)) return;
  run.saveRideAtQuit = earned;  // who wants to go once more is not asked again, and has not discarded it
  run.quitRequested = true;
}

void quitUnasked(App& app) {
  app.run.saveRideAtQuit = true;
  app.run.quitRequested = true;
}

int leave(App& app) {
  const int result = exitCode(app);  // what a stop makes fail from here on is no failure of this run
  if (std::exchange(app.run.leaving, true)) platform::exitNow(result);  // the display ended on the way out
  app.instance.release();                                               // a start from now on is a first one
  leaveScreens(app);
  saveEverything(app);
  app.awake.set(false);
  app.window->hide();
  app.window->pump();  // or the desktop shows the window until the process ends
  askAllToStop(app);
  const double logDeadline = platform::nowSeconds() + logSeconds;
  const bool ended = joinAll(app);
  finishRiderFiles();
  endSessionLog(app, logDeadline);
  finishUpdate(app);
  // A thread still uses what would be destroyed, or the picture's last objects belong to a display that is gone.
  if (!ended || app.window->lost()) platform::exitNow(result);
  sharedTextures().clear();  // while the device exists: nothing static may outlive the driver
  return result;
}

}  // namespace pvw
