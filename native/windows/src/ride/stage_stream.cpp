#include "ride/stage_stream.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "app/app.h"
#include "app/studio_link.h"
#include "app/world_change.h"
#include "platform/clock.h"
#include "platform/system.h"
#include "pv/base/text.h"
#include "pv/route/gpx_import.h"
#include "pv/world/next_world.h"
#include "ride/ride_gates.h"
#include "ride/stage_change.h"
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
  if (!stages.course.stages.empty())
    return stages.course.stages[(stages.course.index + 1) % stages.course.stages.size()];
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
  app.stages.next->title = worldTitle(app, worldId);
  app.stages.next->place = askForStudioEdits(app, worldId);
  if (const std::int32_t index = app.worlds.list.indexOf(worldId); index >= 0)
    requestWorldRoute(app.worlds, app.worlds.list.worlds[static_cast<std::size_t>(index)], Urgency::next);
  PrepareInput input = prepareInput(app.options, worldId);
  input.keepRoute = true;
  app.log.event("stage-preload", pv::Json::object().set("world", worldId));
  app.stageWork.post([next = app.stages.next, input, &store = ensureStageStore(app)] {
    loadNextStage(*next, input, store);
  });
}

// Why the next stage cannot be joined to this one; empty when that may be tried.
std::string refusal(const App& app) {
  constexpr double neededMB = 900;
  const StageStream& stages = app.stages;
  if (!app.options.stageStream) return "off (--stage-stream 0)";
  if (stages.beside) return "the previous stage is still linked";
  if (!stages.course.stages.empty() && !stages.course.hasNext()) return "the course's last stage";
  if (stages.course.stages.empty() && stages.gapM >= 1) return "a gap in the road (collection manifest)";
  const auto freeMB = static_cast<double>(platform::availablePhysicalMemoryMB());
  if (freeMB > 0 && freeMB < neededMB)
    return pv::formatString("%.0f MB free (%.0f needed)", freeMB, neededMB);
  return "";
}

void prepare(App& app) {
  const std::shared_ptr<NextStage>& next = app.stages.next;
  StagePreparation with(*app.renderer);
  next->refusal = refusal(app);
  if (next->refusal.empty()) with.ridden = app.stage;
  next->readsRidden = with.ridden != nullptr;
  const Course& course = app.stages.course;
  with.gates = gatesOnTheWay(app, next->worldId, next->stage->roadLine.length(),
                             course.index + 2 < course.stages.size() ? Finish::later : Finish::here);
  next->state = State::preparing;
  app.log.event("stage-gpu",
                pv::Json::object().set("world", next->worldId).set("climbs", with.gates.climbs.size()));
  app.stageWork.post(
      [next, with, &store = ensureStageStore(app)] { prepareNextStage(*next, with, store); });
}

void say(App& app, const char* title, const char* detail, const char* note, double seconds) {
  app.rideSession.showBanner({title, detail, note, platform::nowSeconds() + seconds});
}

// Chooses, loads and prepares the next stage as the rider comes nearer to the end.
void lookAheadOfRoad(App& app, double remainingM) {
  constexpr double loadAtM = 6000, prepareAtM = 2000;
  StageStream& stages = app.stages;
  if (!stages.chosen && remainingM < loadAtM) {
    stages.chosen = true;
    if (const std::string next = worldAfter(app, app.options.worldId); !next.empty()) load(app, next);
  }
  if (!stages.next) return;
  const State state = stages.next->state;
  if (state == State::loaded && (app.worlds.profile(stages.next->worldId) || remainingM < prepareAtM))
    prepare(app);
  if (state != State::failed) return;
  const double now = platform::nowSeconds();
  if (stages.course.stages.empty()) {
    app.log.error("the next stage: " + stages.next->error);
    say(app, "The next stage could not be loaded.", "This road begins again at its end.", "", 6);
    stages.next.reset();
  } else if (stages.course.hasNext() && now > stages.retryAt) {
    stages.retryAt = now + 20;
    load(app, std::string(stages.next->worldId));
  }
}

void offerTheChoice(StageStream& stages, double remainingM) {
  constexpr double from = 800, to = 40;
  if (!stages.course.stages.empty() || !stages.next || stages.offeredUntil >= 0) return;
  if (remainingM < from && remainingM > to) stages.offeredUntil = platform::nowSeconds() + offerSeconds;
}

// The rider stands a little before the end for as long as there is nothing behind it.
void waitBeforeTheEnd(App& app, double remainingM) {
  constexpr double standM = 25;
  StageStream& stages = app.stages;
  const bool last = !stages.course.stages.empty() && !stages.course.hasNext();
  const bool open = !stages.next || stages.next->state == State::ready || stages.atEnd == StageStream::AtEnd::loop;
  const bool wait = !last && !open && !(stages.beside && stages.beside->ahead) && remainingM < standM;
  if (wait != std::exchange(stages.waiting, wait)) app.rideState.hold = wait;
  if (!wait) return;
  app.rideState.speedMs = 0;
  app.rideState.distanceM = app.stage->roadLine.length() - standM + 0.01;
  const bool failed = stages.next->state == State::failed;
  say(app, "Waiting for the next stage",
      failed ? "It could not be downloaded. Trying again…" : "It is still downloading…",
      "Pause, then Finish, keeps what you have ridden.", 1.5);
}

}  // namespace

double Course::behindM() const {
  return std::accumulate(lengths.begin(), lengths.begin() + static_cast<std::ptrdiff_t>(index), 0.0);
}

double Course::lengthM() const {
  return std::accumulate(lengths.begin(), lengths.end(), 0.0);
}

void updateStageStream(App& app) {
  if (!app.stage || app.options.benchSeconds > 0 || pv::isGpxWorldId(app.options.worldId)) return;
  if (app.raceRide.on) return;  // which ends where its road does
  if (stepStageChange(app) || app.stage->reversed) return;
  const double remainingM = app.stage->roadLine.length() - app.rideState.distanceM;
  lookAheadOfRoad(app, remainingM);
  offerTheChoice(app.stages, remainingM);
  waitBeforeTheEnd(app, remainingM);
}

void chooseStageEnd(App& app, const UiAction& action) {
  StageStream& stages = app.stages;
  const double now = platform::nowSeconds();
  if (now > stages.offeredUntil) return;
  stages.atEnd = action.index == 2 ? StageStream::AtEnd::loop : StageStream::AtEnd::rideOn;
  stages.picked = true;
  stages.offeredUntil = std::min(stages.offeredUntil, now + 2.5);
}

void showStageEnd(const App& app, RideHud& hud) {
  const StageStream& stages = app.stages;
  const double left = stages.offeredUntil - platform::nowSeconds();
  if (left <= 0 || !(stages.next || stages.beside)) return;
  hud.nextStage = worldTitle(app, stages.beside ? stages.beside->worldId : stages.next->worldId);
  hud.stageEndProgress = static_cast<float>(left / offerSeconds);
  hud.stageEndChoice = !stages.picked ? 0 : stages.atEnd == StageStream::AtEnd::loop ? 2 : 1;
}

}  // namespace pvw
