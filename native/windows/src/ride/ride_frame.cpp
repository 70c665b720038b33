#include "ride/ride_frame.h"

#include <utility>

#include "app/app.h"
#include "app/pace_link.h"
#include "platform/clock.h"
#include "pv/base/text.h"
#include "pv/route/gpx_document.h"
#include "pv/route/road_library.h"
#include "pv/world/files.h"
#include "pv/world/world_documents.h"
#include "ride/company.h"
#include "ride/stage_change.h"
#include "worlds/world_files.h"

namespace pvw {
namespace {

RideMoment moment() {
  return {platform::nowSeconds(), static_cast<double>(platform::nowMs()) / 1000};
}

pv::Json roadDocument(App& app, const std::string& id) {
  if (pv::isGpxWorldId(id))
    return app.roads.direct && app.roads.direct->id == id ? pv::routeDocument(*app.roads.direct)
                                                          : pv::loadRouteSummary(routesFolder(), id);
  // Without a refresh the copy on this PC answers: nobody waits for the network here.
  return pv::readJsonFile(ensureRideStore(app), pv::worldPath(id, "route.json"), false);
}

std::string roadTitle(const App& app, const std::string& id) {
  const std::int32_t index = app.worlds.list.indexOf(id);
  return index < 0 ? app.roads.titleOf(id) : app.worlds.list.worlds[static_cast<std::size_t>(index)].title;
}

void tell(App& app, const std::string& notice) {
  app.front.notice = notice;
  app.front.noticeUntil = platform::nowSeconds() + 20;
}

// For developers who asked for it.
std::string sensorStatusLine(const App& app) {
  if (!app.developer.loaded || !app.developer.sensorLines || !app.run.servicesStarted) return "";
  const SensorRoles& roles = app.rideSession.roles();
  const auto figure = [](const std::optional<double>& value, const char* unit) {
    return value ? pv::formatString("%.0f %s", *value, unit) : std::string("—");
  };
  const std::string problem = app.services.sensors.antProblem();
  return "\nsensors  ·  power " + figure(roles.powerW, "W") +
         (roles.powerLost ? " (lost)" : "") + "  ·  cadence " +
         figure(roles.cadenceRpm, "rpm") + "  ·  HR " +
         figure(roles.heartRateBpm, "bpm") + "  ·  control " +
         (roles.control.empty() ? "none" : roles.control) + "  ·  ANT+ " + (problem.empty() ? "ok" : problem);
}

}  // namespace

void beginSession(App& app) {
  const std::string& id = app.options.worldId;
  app.rideState.totalMassKg = systemMassKg(app);
  app.rideState.ftpW = static_cast<float>(app.services.hub.metricsFtp());
  RideRoad road = makeRideRoad(id, roadTitle(app, id), roadDocument(app, id), app.stage->roadLine);
  const auto journey = app.worlds.list.collections.find(id);
  if (journey != app.worlds.list.collections.end()) road.journey = journey->second;
  app.rideSession.begin(std::move(road), app.stage->venue.laps, app.rideState, moment());
  app.services.hub.startRideWorkout();
  beginPaceCoach(app);
  beginSky(app);
  startRace(app);
}

void readRideSensors(App& app) {
  holdAtStart(app);
  const auto sheet = app.rideSession.readSensors(app.rideState, app.stage->roadLine, moment());
  if (!app.run.uiOn) return;
  if (sheet == RideSession::SensorSheet::close && app.ui.topSheet() == Sheet::PowerLost) app.ui.closeSheets();
  if (sheet != RideSession::SensorSheet::open || app.ui.topSheet() != Sheet::None) return;
  app.ui.openSheet(Sheet::PowerLost);
  app.log.event("shown-warning", pv::Json::object().set("text", "power sensor lost"));
}

void recordRide(App& app, double step) {
  app.rideSession.imperial = app.run.imperial;
  const bool lapEnded = app.rideSession.afterStep(app.rideState, step, moment());
  if (lapEnded) {  // nothing is left to go on with
    const std::string& course = app.stages.course.id;
    saveRideProgress(app.worlds, course.empty() ? app.options.worldId : course, 0, 0);
    if (const std::string why = whyRoadEnds(app); !why.empty()) {
      RideBanner banner = app.rideSession.banner();
      banner.note = why + " " + banner.note;
      app.rideSession.showBanner(std::move(banner));
    }
    finishRace(app);
  }
  followJourney(app);
  followRace(app);
  logCompany(app);
  app.services.hub.advanceRideClock(step, app.rideState.speedKmh, app.rideState.paused);
  stepPaceCoach(app, step);
}

void announceSavedRides(App& app) {
  if (!std::exchange(app.rideSession.saver.newRides, false)) return;
  app.services.hub.markRidesForReload();
  if (!app.services.accountView.signedIn)
    return tell(app, "Ride saved on this PC. Sign in to keep it in your account.");
  if (app.options.offline) return tell(app, "Ride saved on this PC. It will sync when you are back online.");
  tell(app, "Ride saved on this PC. Sending it to your account…");
  app.services.hub.sendSavedRide();
}

bool saveThisRide(App& app) {
  const RideSaver::Outcome outcome = app.rideSession.save(app.rideState);
  if (outcome == RideSaver::Outcome::failed)
    tell(app, "The ride could not be saved: " + app.rideSession.saveError);
  return outcome == RideSaver::Outcome::saved;
}

void showRide(App& app, UiFrame& frame) {
  HudModel& model = app.views.ride;
  HudInput input;
  input.now = platform::nowSeconds();
  input.signedIn = app.services.accountView.signedIn;
  input.readout = app.readout.text + sensorStatusLine(app);
  model.fill(app.rideSession, app.rideState, input);
  showRace(app, model.hud, model.summary);
  showStageEnd(app, model.hud);
  app.multiplayer.show(model.hud, input.signedIn || app.options.fakeRiders > 0);
  frame.ride = &model.hud;
  frame.rideSummary = &model.summary;
}

}  // namespace pvw
