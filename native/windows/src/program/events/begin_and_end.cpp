#include "program/events/begin_and_end.h"

#include <algorithm>
#include <utility>

#include "platform/clock.h"
#include "program/app.h"
#include "program/events/home_actions.h"
#include "program/events/riding_together.h"
#include "program/measure/report.h"
#include "program/renderer_setup.h"
#include "program/session_log.h"
#include "program/stage_copy.h"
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
  app.rideSession.remembersPlace = app.run.uiOn && app.options.benchSeconds <= 0;
  app.rideSession.title = app.road.onCourse() ? app.knownRoads.titleOf(app.road.id()) : "";
  app.rideSession.begin(std::move(app.road.shape), app.stage->venue.laps, app.rideState);
}

// The same ride goes on, or a finish lies between the two roads.
void changeRecord(App& app, NextStage& next, NextRide ride, double leftM) {
  next.road.journey = app.journeys.placeOf(next.worldId);
  const bool roundCourse = app.road.stagesLeft() + 1 == app.road.stages().size();
  app.rideState.laps = app.road.onCourse() ? app.rideState.laps + (roundCourse ? 1 : 0) : 0;
  if (ride == NextRide::same)
    return app.rideSession.rideOn(std::move(next.road), app.stage->venue.laps, app.rideState);
  app.rideState.distanceM = std::max(app.rideState.distanceM - leftM, 0.0);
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
  app.renderer->dressField(drawnCompany(app.company));
  // A race begins at its start line, also the next time.
  if (app.raceRide.on() && !app.road.groupRide()) app.rideSession.remembersPlace = false;
  if (app.raceRide.jersey().empty()) return;
  const auto own = app.renderer->rider.kit;
  const pv::apparel::KitDesign jersey = pv::apparel::tourJersey(app.raceRide.jersey(), own ? &*own : nullptr);
  app.renderer->setKitDesign(&jersey);
}

void beginRoad(App& app) {
  beginRecord(app);
  app.services.workouts.startRideWorkout();
  app.coachedRide.begin(app.rideState, app.stage->roadLine.length());
  app.sky.beginRide();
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

void followStages(App& app) {
  if (app.raceRide.on() && !app.road.onCourse()) return;  // which ends where its road does
  StageStream& stages = app.stages;
  stages.update();
  if (const std::string world = stages.takeWanted(); !world.empty())
    stages.load(world, whatWasBuilt(app, world), app.stores.stages());
  if (stages.wantsPreparing()) stages.prepare(stageCopier(*app.renderer), app.stores.stages());
  if (stages.takeRideOn()) goOnRiding(app, NextRide::another);
  if (!stages.takeChange()) return;
  showStages(app);
  stages.freeLeft();
}

void goOnRiding(App& app, NextRide ride) {
  const std::string left = app.road.world();
  const double leftM = app.stage->roadLine.length();
  const std::shared_ptr<NextStage> next = app.stages.rideOn(ride);
  showStages(app, next->copy.get());
  if (!app.road.onCourse()) saveRideProgress(app.worlds, left, leftM, leftM);
  sendLog(app, "ride-end");
  app.log.clearRide();
  app.multiplayer.endRide();

  app.road.standOn(app.stage->roadLine.length());
  changeRecord(app, *next, ride, leftM);
  // They are only counted on the new road from the next step on.
  for (pv::mp::Rider& rider : app.company.riders) rider.distance -= static_cast<float>(leftM);
  logStage(app, *next);
  app.raceRide.placeOnRoad(app.stage->roadLine);
  app.coachedRide.begin(app.rideState, app.stage->roadLine.length());
  beginCompany(app, CompanyClock::running);
  if (ride == NextRide::another) {
    app.sky.rideOn();
    return;  // the finish is still on show
  }
  app.rideSession.showBanner({"On to " + next->title, app.knownRoads.titleOf(left) + " ridden · one ride", "",
                              platform::nowSeconds() + 6});
}

void leaveRide(App& app) {
  app.live.stop("ride ended");
  keepRidePlace(app);
  app.journeys.leave();
  app.stages.end();
  if (app.stages.takeChange()) showStages(app);
  app.stages.freeLeft();
  app.rideSession.end();
  app.multiplayer.endRide();
  app.company.leave();
  app.services.workouts.endRideWorkout();
  app.services.history.markRidesForReload();
  app.coachedRide.end();
  app.log.clearRide();
}

}  // namespace pvw
