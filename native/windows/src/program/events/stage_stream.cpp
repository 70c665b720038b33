#include "program/events/stage_stream.h"

#include <algorithm>
#include <cmath>

#include "platform/clock.h"
#include "platform/system.h"
#include "program/app.h"
#include "program/events/stage_change.h"
#include "program/stage_copy.h"
#include "program/start_studio.h"
#include "program/world_change.h"
#include "pv/base/text.h"
#include "pv/ride/ride_step.h"
#include "pv/route/gpx_import.h"
#include "pv/world/next_world.h"
#include "ride/ride_gates.h"
#include "worlds/world_loader.h"
#include "worlds/world_pictures.h"

namespace pvw {
namespace {

using State = NextStage::State;

constexpr double offerSeconds = 10;

// The world that is ridden after this one; "" for none.
std::string worldAfter(App& app, const std::string& worldId) {
  StageStream& stages = app.stages;
  const pv::WorldList& list = app.worlds.list;
  if (app.road.onCourse()) return app.road.nextStage();
  // Where no journey knows the world the titles decide.
  const pv::collections::NextStep answer = app.journeys.service.afterStageFor(list, worldId);
  const std::int32_t index =
      answer.inCollection ? list.indexOf(answer.nextWorld) : pv::findNumberedWorld(list, worldId);
  const std::string next = index < 0 ? "" : list.worlds[static_cast<std::size_t>(index)].id;
  stages.gapM = answer.gapM;
  app.log.event("stage-order", pv::Json::object()
                                   .set("world", worldId)
                                   .set("source", answer.source)
                                   .set("collection", answer.collectionId)
                                   .set("next", next)
                                   .set("reason", answer.kind)
                                   .set("gapM", answer.gapM));
  return next;
}

void load(App& app, const std::string& worldId) {
  app.stages.next = std::make_shared<NextStage>();
  app.stages.next->worldId = worldId;
  app.stages.next->title = app.knownRoads.titleOf(worldId);
  app.stages.next->place = askForStudioEdits(app, worldId);
  PrepareInput input = prepareInput(app.options, worldId);
  input.keepRoute = true;
  input.fetchedLookSource = "published";
  app.log.event("stage-preload", pv::Json::object().set("world", worldId));
  app.stageWork.post(
      [next = app.stages.next, input, &store = app.stores.stages()] { loadNextStage(*next, input, store); });
}

// Why the next stage cannot be joined to this one; empty when that may be tried.
std::string refusal(const App& app) {
  constexpr double neededMB = 900;
  const StageStream& stages = app.stages;
  if (!app.options.stageStream) return "off (--stage-stream 0)";
  if (app.road.onCourse() && !app.road.hasNextStage()) return "the course's last stage";
  if (!app.road.onCourse() && stages.gapM >= 1) return "a gap in the road (collection manifest)";
  const auto freeMB = static_cast<double>(platform::availablePhysicalMemoryMB());
  if (freeMB > 0 && freeMB < neededMB)
    return pv::formatString("%.0f MB free (%.0f needed)", freeMB, neededMB);
  return "";
}

void prepare(App& app) {
  const std::shared_ptr<NextStage>& next = app.stages.next;
  next->refusal = refusal(app);
  const StagePreparation with = {.ridden = next->refusal.empty() ? app.stage : nullptr,
                                 .finish = app.road.stagesLeft() > 1 ? Finish::later : Finish::here,
                                 .copy = stageCopier(*app.renderer)};
  next->readsRidden = with.ridden != nullptr;
  next->state = State::preparing;
  app.log.event("stage-gpu", pv::Json::object().set("world", next->worldId));
  app.stageWork.post([next, with, &store = app.stores.stages()] { prepareNextStage(*next, with, store); });
}

void say(App& app, const char* title, const char* detail, const char* note, double seconds) {
  app.rideSession.showBanner({title, detail, note, platform::nowSeconds() + seconds});
}

// Chooses, loads and prepares the next stage as the rider comes nearer to the end.
void lookAheadOfRoad(App& app, double remainingM) {
  constexpr double loadAtM = 6000;
  StageStream& stages = app.stages;
  if (!stages.chosen && remainingM < loadAtM) {
    stages.chosen = true;
    if (const std::string next = worldAfter(app, app.road.world()); !next.empty()) load(app, next);
  }
  if (!stages.next) return;
  const State state = stages.next->state;
  if (state == State::loaded && !stages.beside) prepare(app);  // two are joined at most
  if (state != State::failed) return;
  const double now = platform::nowSeconds();
  if (!app.road.onCourse()) {
    app.log.error("the next stage: " + stages.next->error);
    say(app, "The next stage could not be loaded.", "This road begins again at its end.", "", 6);
    stages.next.reset();
  } else if (now > stages.retryAt) {
    stages.retryAt = now + 20;
    load(app, std::string(stages.next->worldId));
  }
}

void offerTheChoice(App& app, double remainingM) {
  constexpr double from = 800, to = 40;
  StageStream& stages = app.stages;
  if (app.road.onCourse() || !stages.next || stages.offeredUntil >= 0) return;
  if (remainingM < from && remainingM > to) stages.offeredUntil = platform::nowSeconds() + offerSeconds;
}

// Behind a finish: the rider comes onto the next road as soon as it is there, and back onto this one without
// any.
void rideOnBehindFinish(App& app) {
  StageStream& stages = app.stages;
  if (!stages.behindLine || (stages.next && stages.next->state != State::ready)) return;
  stages.behindLine = false;
  if (stages.next) return rideOntoNextStage(app, NextRide::another);
  pv::beginLap(app.rideState, app.stage->roadLine);
}

// For as long as the next stage isn't there the rider stands: within a course a little before the end, as the
// same ride goes on behind it; else at the line, with the ride saved.
void waitForNextStage(App& app, double remainingM) {
  constexpr double standM = 25;
  StageStream& stages = app.stages;
  const bool coming = stages.next && stages.next->state != State::ready;
  const bool within = coming && app.road.hasNextStage() && remainingM < standM;
  const bool wait = within || stages.behindLine;
  if (wait != std::exchange(stages.waiting, wait)) app.rideState.hold = wait;
  if (!wait) return;
  app.rideState.speedMs = 0;
  if (within) app.rideState.distanceM = app.stage->roadLine.length() - standM + 0.01;
  if (!within && platform::nowSeconds() < app.rideSession.banner().until) return;  // it tells of the finish
  say(app, "Waiting for the next stage",
      stages.next->state == State::failed ? "It could not be downloaded. Trying again…"
                                          : "It is still downloading…",
      within ? "Pause, then Finish, keeps what you have ridden." : "", 1.5);
}

}  // namespace

void updateStageStream(App& app) {
  if (!app.stage || app.options.benchSeconds > 0 || pv::isGpxWorldId(app.road.world())) return;
  if (app.raceRide.on() && !app.road.onCourse()) return;  // which ends where its road does
  keepStageBeside(app);
  if (app.stage->reversed) return;
  const double remainingM = app.stage->roadLine.length() - app.rideState.distanceM;
  lookAheadOfRoad(app, remainingM);
  offerTheChoice(app, remainingM);
  rideOnBehindFinish(app);
  waitForNextStage(app, remainingM);
}

void chooseStageEnd(App& app, const UiAction& action) {
  StageStream& stages = app.stages;
  const double now = platform::nowSeconds();
  if (now > stages.offeredUntil) return;
  stages.atEnd = action.index == 2 ? StageStream::AtEnd::loop : StageStream::AtEnd::rideOn;
  stages.picked = true;
  const char* label = action.index == 2 ? "Loop this stage" : "On to the next stage";
  app.log.event("tap", pv::Json::object().set("label", label));
  stages.offeredUntil = std::min(stages.offeredUntil, now + 2.5);
}

void showStageEnd(const App& app, RideHud& hud) {
  const StageStream& stages = app.stages;
  const double left = stages.offeredUntil - platform::nowSeconds();
  if (left <= 0 || !(stages.next || stages.beside)) return;
  hud.nextStage = app.knownRoads.titleOf(stages.beside ? stages.beside->worldId : stages.next->worldId);
  hud.stageEndProgress = static_cast<float>(left / offerSeconds);
  hud.stageEndChoice = !stages.picked ? 0 : stages.atEnd == StageStream::AtEnd::loop ? 2 : 1;
}

}  // namespace pvw
