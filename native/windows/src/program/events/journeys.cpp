#include "program/events/journeys.h"

#include <cmath>

#include "platform/clock.h"
#include "program/app.h"
#include "pv/route/gpx_import.h"
#include "worlds/world_pictures.h"

namespace pvw {
namespace {

// The journey's own figures are a little off the length of the road that was built.
void keep(App& app, const RiddenStretch& ridden) {
  CollectionsService& service = app.journeys.service;
  const pv::collections::Place place = service.locateWorld(app.worlds.list, ridden.world);
  if (!place || ridden.lengthM <= 0) return;
  const double scale = place.stage->distanceM / ridden.lengthM;
  service.recordSpan(app.worlds.list, ridden.world,
                     {.stage = {},
                      .fromM = ridden.fromM * scale,
                      .toM = ridden.toM * scale,
                      .timeS = ridden.timeS,
                      .at = static_cast<double>(platform::nowMs()),
                      .rideKey = ridden.key});
}

void followCourses(App& app) {
  Worlds& worlds = app.worlds;
  for (const std::string& id : app.journeys.service.updateCourses(worlds.list)) {
    app.log.event("course-from-manifest",
                  pv::Json::object().set("course", id).set("stages", app.knownRoads.worldsOf(id).size()));
    forgetWorldRoute(worlds, id);  // it is that of other stages
  }
}

}  // namespace

void updateJourneys(App& app) {
  CollectionsService& service = app.journeys.service;
  if (app.worlds.store && app.worlds.askOnce("collections"))
    app.loader.post([&service, &worlds = app.worlds] {
      service.fetchCollections(*worlds.store);
      noteIfUnanswered(worlds, "collections");
    });
  service.takePending();
  if (app.run.phase != Phase::home) return;
  const bool onPage = app.ui.page == Page::Journey;
  if (!std::exchange(app.journeys.pageOpen, onPage) && onPage) app.services.history.requestEarlySync();
  followCourses(app);
  const RideLog& log = app.services.history.log;
  service.setHistory(app.options.seriesSync && app.services.history.ready ? &log.mergedRides : nullptr,
                     log.mergedGeneration);
  service.rebuildViews(app.worlds.list);
  app.front.series = homeSeries(service.view);
}

JourneyStage journeyPlace(const App& app, const std::string& worldId) {
  const pv::collections::Place place = app.journeys.service.locateWorld(app.worlds.list, worldId);
  return place ? JourneyStage{place.collection->id, place.stage->id, place.stage->distanceM} : JourneyStage();
}

void followJourney(App& app) {
  if (!app.run.uiOn || !app.stage || app.stage->reversed || pv::isGpxWorldId(app.road.world())) return;
  if (app.rideSession.rollOut()) return;  // the way out behind a race begins no stage anew
  app.journeys.ridden.follow({.world = app.road.world(),
                              .alongM = app.rideState.distanceM,
                              .lengthM = app.stage->roadLine.length(),
                              .ridingS = app.rideState.movingS,
                              .seconds = platform::nowSeconds(),
                              .wallSeconds = static_cast<double>(platform::nowMs()) / 1000},
                             [&app](const RiddenStretch& ridden) { keep(app, ridden); });
}

void reachJourneyStageEnd(App& app, double agoS) {
  app.journeys.ridden.reachEnd(app.rideState.movingS - agoS,
                               [&app](const RiddenStretch& ridden) { keep(app, ridden); });
}

void leaveJourneyStage(App& app) {
  app.journeys.ridden.stop([&app](const RiddenStretch& ridden) { keep(app, ridden); });
}

}  // namespace pvw
