#include "program/events/stage_change.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/system.h"
#include "program/app.h"
#include "program/events/begin_and_end.h"
#include "program/events/road_end.h"
#include "program/events/stage_stream.h"
#include "program/stage_copy.h"
#include "pv/ride/ride_step.h"

namespace pvw {
namespace {

using State = NextStage::State;

// Freeing a stage takes longer than a frame may.
template <typename T>
void dropLater(App& app, T value) {
  app.stageWork.post([held = std::make_shared<T>(std::move(value))]() mutable { held.reset(); });
}

void reportRefusal(App& app, NextStage& next) {
  if (std::exchange(next.told, true)) return;
  app.log.event("stage-link-refused", pv::Json::object().set("world", next.worldId).set("why", next.refusal));
}

void release(App& app) {
  StageStream& stages = app.stages;
  app.rideState.nextRoute = app.rideState.previousRoute = nullptr;
  if (!stages.beside) return;
  app.log.event("stage-release", pv::Json::object()
                                     .set("world", stages.beside->worldId)
                                     .set("what", "all")
                                     .set("atM", std::round(app.rideState.distanceM)));
  std::unique_ptr<StageBeside> released = std::move(stages.beside);
  showStages(app);
  dropLater(app, std::move(released));
}

void chooseAnew(StageStream& stages) {
  stages.next.reset();
  stages.chosen = stages.picked = false;
  stages.atEnd = StageStream::AtEnd::rideOn;
  stages.offeredUntil = -1;
}

// Another stage and the ridden one change places.
void rideOn(App& app, std::shared_ptr<pv::SceneData>& stage, NextRide ride) {
  const std::shared_ptr<NextStage> next = app.stages.next;
  app.log.event("stage-next", pv::Json::object()
                                  .set("from", app.road.world())
                                  .set("to", next->worldId)
                                  .set("ready", true)
                                  .set("gpu", 2)
                                  .set("seamless", true)
                                  .set("linked", next->link != nullptr)
                                  .set("oneActivity", ride == NextRide::same)
                                  .set("rideM", std::round(app.rideSession.totals().distanceM)));
  goOnRiding(app, *next, ride, [&] {
    std::swap(app.stage, stage);
    showStages(app);
  });
  chooseAnew(app.stages);
}

void letGo(App& app) {
  constexpr double rowsM = 400, mostM = 1000, turnedM = 300;
  if (!app.stages.beside) return;
  StageBeside& beside = *app.stages.beside;
  const double ridden = app.rideState.distanceM;
  // The next stage is joined only then, and a short one is over soon.
  const double allM = std::min(mostM, app.stage->roadLine.length() / 2.0);
  if (beside.ahead) {
    if (app.stage->reversed && ridden > turnedM) release(app);
    return;
  }
  if (ridden > rowsM && !std::exchange(beside.rowsReleased, true)) {
    clearStageBeside(app);
    app.log.event(
        "stage-release",
        pv::Json::object().set("world", beside.worldId).set("what", "rows").set("atM", std::round(ridden)));
  }
  if (ridden > allM) release(app);
}

}  // namespace

void attachNextStage(App& app) {
  StageStream& stages = app.stages;
  NextStage& next = *stages.next;
  if (next.told || stages.beside || next.state != State::ready) return;
  if (!next.link) return reportRefusal(app, next);
  next.told = true;
  std::shared_ptr<pv::SceneData> unjoined = std::exchange(app.stage, next.ridden);
  stages.beside =
      std::make_unique<StageBeside>(StageBeside{next.stage, next.link, std::move(next.copy), next.worldId});
  showStages(app);
  dropLater(app, std::move(unjoined));
  pv::Json event = next.link->stats;
  event.set("world", next.worldId).set("linkMs", std::round(next.linkMs));
  event.set("availableMB", platform::availablePhysicalMemoryMB());
  if (stages.beside->copy) describeCopy(*stages.beside->copy, event);
  app.log.event("stage-link", event);
}

void keepStageBeside(App& app) {
  const StageStream& stages = app.stages;
  if (stages.next) attachNextStage(app);
  const StageBeside* beside = stages.beside.get();
  const bool back = app.stage->reversed;
  const bool ahead = beside && beside->ahead && behindTheLine(app) == BehindTheLine::sameRide;
  app.rideState.nextRoute = ahead ? &beside->stage->roadLine : nullptr;
  app.rideState.previousRoute = beside && !beside->ahead && !back ? &beside->stage->roadLine : nullptr;
  letGo(app);
}

void rideOntoNextStage(App& app, NextRide ride) {
  StageStream& stages = app.stages;
  if (stages.beside && stages.beside->ahead) {
    StageBeside& beside = *stages.beside;
    beside.worldId = app.road.world();
    beside.ahead = false;
    rideOn(app, beside.stage, ride);
    app.rideState.nextRoute = nullptr;
    app.rideState.previousRoute = &beside.stage->roadLine;
    return;
  }
  // Where no joint could be made the rider comes onto the next road all the same, at another place.
  release(app);
  const std::shared_ptr<NextStage> next = stages.next;
  rideOn(app, next->stage, ride);
  app.rideState.smoothEye.reset();
  app.rideState.smoothTarget.reset();
  dropLater(app, next);
}

void turnRound(App& app) {
  pv::SceneData& stage = *app.stage;
  pv::holdHeadingAt(app.rideState, stage.roadLine, stage.roadLine.length());
  stage.roadLine = stage.roadLine.reversed();
  stage.reversed = !stage.reversed;
  app.rideState.previousRoute = nullptr;
  app.rideSession.turnRound(app.rideState, stage.reversed ? RideSession::Way::back : RideSession::Way::there);
  app.coachedRide.end();
  app.log.event("stage-loop", pv::Json::object()
                                  .set("world", app.road.world())
                                  .set("back", stage.reversed)
                                  .set("rideM", std::round(app.rideSession.totals().distanceM)));
  chooseAnew(app.stages);
}

void endStageStream(App& app) {
  StageStream& stages = app.stages;
  release(app);
  dropLater(app, std::exchange(stages.next, nullptr));
  chooseAnew(stages);
  app.road.end();
  stages.waiting = stages.behindLine = false;
  stages.retryAt = 0;
}

}  // namespace pvw
