#include "program/events/road_end.h"

#include <string>
#include <utility>

#include "platform/clock.h"
#include "program/app.h"
#include "program/events/stage_change.h"
#include "program/world_change.h"
#include "pv/base/format.h"
#include "pv/ride/ride_step.h"
#include "worlds/world_files.h"

namespace pvw {
namespace {

using State = NextStage::State;

// Why a journey's road ends here; "" when nothing is missing.
std::string whyRoadEnds(App& app) {
  if (app.raceRide.on() || app.road.onCourse()) return "";
  const pv::collections::NextStep next =
      app.journeys.service.afterStageFor(app.worlds.list, app.road.world());
  if (next.kind == "planned") return "The road goes on: the next stage is not built yet. ";
  if (next.nextWorld.empty() || next.gapM < 1) return "";
  return "The next stage begins " + pv::distanceText(next.gapM, app.rider.imperial(), 1) +
         " along the road (not modelled). ";
}

void finishRide(App& app, const pv::Crossing& crossing, const std::string& nextRoad) {
  app.raceRide.finish(crossing.agoS);
  app.rideSession.finish(app.rideState,
                         {platform::nowSeconds(), static_cast<double>(platform::nowMs()) / 1000},
                         {.nextRoad = nextRoad, .ofRace = app.raceRide.finished().has_value()});
  saveRideProgress(app.worlds, app.road.id(), 0, 0);  // nothing is left to go on with
  RideBanner banner = app.rideSession.banner();
  banner.note = whyRoadEnds(app) + banner.note;
  app.rideSession.showBanner(app.raceRide.banner(std::move(banner)));
}

}  // namespace

BehindTheLine behindTheLine(const App& app) {
  const StageStream& stages = app.stages;
  const NextStage* next = stages.next.get();
  if (app.options.stageStream && !app.road.onCourse() &&
      (app.stage->reversed || stages.atEnd == StageStream::AtEnd::loop))
    return next && next->readsRidden ? BehindTheLine::notYet : BehindTheLine::wayBack;
  if (stages.beside && stages.beside->ahead) return BehindTheLine::sameRide;
  if (app.road.hasNextStage() && app.options.benchSeconds <= 0)  // a bench stays on one road
    return next && next->state == State::ready ? BehindTheLine::sameRide : BehindTheLine::notYet;
  if (next && (app.road.onCourse() || next->state != State::failed)) return BehindTheLine::nextRoad;
  return app.rideState.noFinish ? BehindTheLine::sameRoad : BehindTheLine::nothing;
}

void crossTheLine(App& app, const pv::Crossing& crossing) {
  using enum BehindTheLine;
  const pv::RouteLine& road = app.stage->roadLine;
  const BehindTheLine behind = behindTheLine(app);
  if (behind == notYet || behind == nothing) return pv::stopAtEnd(app.rideState, road);
  app.journeys.reachEnd(app.rideState.movingS - crossing.agoS);
  if (behind == wayBack) return turnRound(app);
  if (behind == sameRide) return rideOntoNextStage(app, NextRide::same);

  const bool onward = behind == nextRoad && !app.road.onCourse();
  // The way out of a race on a short road leads over its line once more: that is no ride of its own.
  if (behind == sameRoad && app.rideSession.rollOut())
    app.rideSession.rideRoundAgain(app.rideState);
  else if (app.rideSession.recording)
    finishRide(app, crossing, onward ? app.stages.next->title : "");
  if (behind == sameRoad) return pv::beginLap(app.rideState, road);
  if (app.stages.next->state == State::ready) return rideOntoNextStage(app, NextRide::another);
  pv::stopAtEnd(app.rideState, road);
  app.stages.behindLine = true;
}

}  // namespace pvw
