#include "program/events/begin_and_end.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/clock.h"
#include "program/app.h"
#include "program/events/home_actions.h"
#include "program/events/pace_coach.h"
#include "program/events/riding_together.h"
#include "program/report.h"
#include "program/session_log.h"
#include "program/world_change.h"
#include "ride/ride_state.h"
#include "worlds/world_files.h"

namespace pvw {
namespace {

void placeRider(App& app) {
  pv::Ride& ride = app.rideState;
  prepareRideState(app.options, app.rideSession.habits, app.rider, app.road.startM(),
                   app.stage->roadLine.length(), ride);
  ride.startRamp = app.stage->startGateIndex >= 0;
  ride.rampStartM = static_cast<float>(ride.distanceM);
  app.company.autoDraft = app.options.autoDraft;
  app.company.wheels.tightPack = app.options.riderMotion >= 2;
}

void beginRecord(App& app) {
  app.rideSession.title = app.road.onCourse() ? app.knownRoads.titleOf(app.road.id()) : "";
  app.rideSession.begin(std::move(app.road.shape), app.stage->venue.laps, app.rideState);
}

// The same ride goes on, or a finish lies between the two roads.
void changeRecord(App& app, NextStage& next, NextRide ride, double leftM) {
  next.road.journey = journeyPlace(app, next.worldId);
  if (ride == NextRide::same)
    return app.rideSession.rideOn(std::move(next.road), app.stage->venue.laps, app.rideState);
  app.rideState.distanceM = std::max(app.rideState.distanceM - leftM, 0.0);
  app.rideState.laps = app.road.onCourse() ? app.rideState.laps + 1 : 0;
  app.rideSession.beginBehindFinish(std::move(next.road), app.stage->venue.laps, app.rideState);
}

void logStage(App& app, const NextStage& next) {
  app.log.setRide(next.worldId, app.options.tier);
  app.log.event("ride-start", pv::Json::object()
                                  .set("world", next.worldId)
                                  .set("tier", app.options.tier)
                                  .set("stage", true)
                                  .set("linked", next.link != nullptr));
  app.log.event("scene-ready", sceneStatistics(app));
}

}  // namespace

void beginRace(App& app) {
  Joined joined = app.choice.take(app.road.id());
  app.multiplayer.enterRoom(joined.room);
  const RouteProfile* course =
      app.road.onCourse() ? app.knownRoads.road(app.road.id(), Urgency::next).profile : nullptr;
  app.raceRide.begin(std::move(joined), app.rideState, app.stage->roadLine, course);
  if (app.raceRide.jersey().empty()) return;
  const auto own = app.renderer->rider.kit;
  const pv::apparel::KitDesign jersey = pv::apparel::tourJersey(app.raceRide.jersey(), own ? &*own : nullptr);
  app.renderer->setKitDesign(&jersey);
}

void beginRoad(App& app) {
  beginRecord(app);
  app.services.workouts.startRideWorkout();
  beginPaceCoach(app);
  beginSky(app);
  beginRace(app);  // may put the rider on its grid
}

void beginRide(App& app) {
  placeRider(app);
  beginRoad(app);
  beginCompany(app, CompanyClock::running);
  app.log.event("scene-ready", sceneStatistics(app));
  app.live.autoStartForRide();
  sendLog(app, "scene-ready");
}

void goOnRiding(App& app, NextStage& next, NextRide ride, const std::function<void()>& changeRoads) {
  const std::string left = app.road.world();
  const double leftM = app.stage->roadLine.length();
  if (!app.road.onCourse()) saveRideProgress(app.worlds, left, leftM, leftM);
  app.road.rideOn(next.worldId);
  sendLog(app, "ride-end");
  app.log.clearRide();
  app.multiplayer.endRide();

  changeRoads();

  app.road.standOn(app.stage->roadLine.length());
  changeRecord(app, next, ride, leftM);
  logStage(app, next);
  app.raceRide.placeOnRoad(app.stage->roadLine);
  beginPaceCoach(app);
  beginCompany(app, CompanyClock::running);
  if (ride == NextRide::another) {
    if (app.sky.driver) app.sky.driver->beginRide();
    return;  // the finish is still on show
  }
  app.rideSession.showBanner({"On to " + next.title, app.knownRoads.titleOf(left) + " ridden · one ride", "",
                              platform::nowSeconds() + 6});
}

void leaveRide(App& app) {
  app.live.stop("ride ended");
  keepRidePlace(app);
  leaveJourneyStage(app);
  endStageStream(app);
  app.rideSession.end();
  app.multiplayer.endRide();
  app.company.leave();
  app.services.workouts.endRideWorkout();
  app.services.history.markRidesForReload();
  app.pace.coach.stop();
  app.log.clearRide();
}

}  // namespace pvw
