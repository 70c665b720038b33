/*
 * Joins the next stage to the ridden one, swaps the two at the end of the road and gives up the
 * one that is no longer needed. Each update, keepBeside joins a ready stage, points the ride at
 * the neighbouring road and lets go by distance. Stages given up here are parked in left_ with
 * changed_ set, so that the picture can follow before freeLeft hands them to a job. rideOn,
 * turnRound and beginLap finish one pass over a road and start the choosing again through
 * chooseAnew.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/system.h"
#include "pv/base/format.h"
#include "pv/ride/ride_step.h"
#include "ride/ridden_road.h"
#include "ride/ride_session.h"
#include "ride/stage_stream.h"
#include "toolbox/client_log.h"
#include "toolbox/jobs.h"
#include "toolbox/options.h"
#include "worlds/journeys.h"

namespace pvw {

using State = NextStage::State;

void StageStream::freeLeft() {
  // The exchange empties left_ at once and the job owns the pointers, so whatever nobody else
  // holds is destroyed there and not within the frame.
  if (!left_.empty()) work_.post([left = std::exchange(left_, {})]() mutable { left.clear(); });
}

void StageStream::release() {
  // Both pointers lead into the roadLine of a stage, so they are cleared before that stage is
  // given up.
  ride_.nextRoute = ride_.previousRoute = nullptr;
  if (!beside) return;
  log_.event("stage-release", pv::Json::object()
                                  .set("world", beside->worldId)
                                  .set("what", "all")
                                  .set("atM", std::round(ride_.distanceM)));
  left_.push_back(std::shared_ptr<StageBeside>(std::move(beside)));
  changed_ = true;
}

// Resets next on the spot, so rideOn, beginLap and end take their own reference to it first. With
// offeredUntil_ at -1 the rider can be asked again.
void StageStream::chooseAnew() {
  next.reset();
  chosen = picked_ = false;
  atEnd = AtEnd::rideOn;
  offeredUntil_ = -1;
}

// The stage that was left goes in two steps, and one ahead once the rider has turned round and is away.
void StageStream::letGo() {
  // The last step comes at 1000 m or half the road, whichever is less: after 1000 m on a road of
  // 5000 m, after 600 m on one of 1200 m.
  constexpr double rowsM = 400, mostM = 1000, turnedM = 300;
  if (!beside) return;
  const double ridden = ride_.distanceM;
  // The next stage is joined only then, and a short one is over soon.
  const double allM = std::min(mostM, stage_->roadLine.length() / 2.0);
  if (beside->ahead) {
    if (stage_->reversed && ridden > std::min(turnedM, allM)) release();
    return;
  }
  // The exchange lets this run once for each stage left behind. On a road of 600 m the whole stage
  // is due at 300 m, before this step is reached.
  if (ridden > rowsM && !std::exchange(beside->rowsReleased, true)) {
    changed_ = true;
    log_.event(
        "stage-release",
        pv::Json::object().set("world", beside->worldId).set("what", "rows").set("atM", std::round(ridden)));
  }
  if (ridden > allM) release();
}

void StageStream::joinNext() {
  // Needs next to be set. told limits this to one attempt for each stage, refused or not, and a
  // stage left behind blocks the joint until letGo has released it.
  if (next->told || beside || next->state != State::ready) return;
  next->told = true;
  if (!next->link) {
    log_.event("stage-link-refused",
               pv::Json::object().set("world", next->worldId).set("why", next->refusal));
    return;
  }
  pv::Json event = next->link->stats;
  event.set("world", next->worldId).set("linkMs", std::round(next->linkMs));
  event.set("availableMB", platform::availablePhysicalMemoryMB());
  for (const auto& [name, value] : next->copyReport.members()) event.set(name, value);
  log_.event("stage-link", event);
  // stage_ is a reference to the pointer given to the constructor, so its owner sees next->ridden
  // in place of the old stage as well.
  left_.push_back(std::exchange(stage_, next->ridden));
  beside = std::make_unique<StageBeside>(
      StageBeside{next->stage, next->link, std::move(next->copy), next->worldId});
  changed_ = true;
}

void StageStream::keepBeside() {
  // Joining comes first because it can replace stage_ and fill beside, from which the pointers
  // below are taken. letGo comes last, as it may clear them again.
  if (next) joinNext();
  const bool back = stage_->reversed;
  const bool ahead = beside && beside->ahead && behindTheLine() == BehindTheLine::sameRide;
  ride_.nextRoute = ahead ? &beside->stage->roadLine : nullptr;
  ride_.previousRoute = beside && !beside->ahead && !back ? &beside->stage->roadLine : nullptr;
  letGo();
}

BehindTheLine StageStream::behindTheLine() const {
  // This test precedes the one for a joined stage, so a chosen loop wins over riding on. While
  // readsRidden is set the answer is notYet: turnRound reverses roadLine in place, and prepare has
  // handed that same stage to a job.
  if (options_.stageStream && !road_.onCourse() && (stage_->reversed || atEnd == AtEnd::loop))
    return next && next->readsRidden ? BehindTheLine::notYet : BehindTheLine::wayBack;
  if (beside && beside->ahead) return BehindTheLine::sameRide;
  if (road_.hasNextStage() && options_.benchSeconds <= 0)  // a bench stays on one road
    return next && next->state == State::ready ? BehindTheLine::sameRide : BehindTheLine::notYet;
  // On a course even a failed stage counts as the next road, since it is tried again; elsewhere a
  // failed one falls through to the last line.
  if (next && (road_.onCourse() || next->state != State::failed)) return BehindTheLine::nextRoad;
  return ride_.noFinish ? BehindTheLine::sameRoad : BehindTheLine::nothing;
}

std::string StageStream::whyRoadEnds(bool imperial) const {
  if (road_.onCourse()) return "";
  const pv::collections::NextStep after = journeys_.after(road_.world());
  if (after.kind == "planned") return "The road goes on: the next stage is not built yet. ";
  // Less than a metre counts as no gap, the same limit as in refusal.
  if (after.nextWorld.empty() || after.gapM < 1) return "";
  return "The next stage begins " + pv::distanceText(after.gapM, imperial, 1) +
         " along the road (not modelled). ";
}

std::shared_ptr<NextStage> StageStream::rideOn(NextRide ride) {
  // Needs next to be set. This reference keeps the stage for the caller when chooseAnew resets
  // next.
  const std::shared_ptr<NextStage> entered = next;
  log_.event("stage-next", pv::Json::object()
                               .set("from", road_.world())
                               .set("to", entered->worldId)
                               .set("ready", true)
                               .set("gpu", 2)
                               .set("seamless", true)
                               .set("linked", entered->link != nullptr)
                               .set("oneActivity", ride == NextRide::same)
                               .set("rideM", std::round(session_.totals().distanceM)));
  if (beside && beside->ahead) {
    // Must read the world before road_.rideOn changes it: after the swap, beside describes the
    // road just left.
    beside->worldId = road_.world();
    beside->ahead = false;
    std::swap(stage_, beside->stage);
    ride_.nextRoute = nullptr;
    ride_.previousRoute = &beside->stage->roadLine;
  } else {
    // Where no joint could be made the rider comes onto the next road all the same, at another place.
    release();
    // After this swap entered->stage holds the stage just left, so parking entered in left_ keeps
    // that one until freeLeft.
    std::swap(stage_, entered->stage);
    ride_.smoothEye.reset();
    ride_.smoothTarget.reset();
    left_.push_back(entered);
  }
  road_.rideOn(entered->worldId);
  changed_ = true;
  chooseAnew();
  return entered;
}

void StageStream::turnRound() {
  pv::SceneData& stage = *stage_;
  // The heading is taken at the end of the road as it was ridden, so this has to come before the
  // line is reversed.
  pv::holdHeadingAt(ride_, stage.roadLine, stage.roadLine.length());
  stage.roadLine = stage.roadLine.reversed();
  stage.reversed = !stage.reversed;
  ride_.previousRoute = nullptr;
  session_.turnRound(ride_, stage.reversed ? RideSession::Way::back : RideSession::Way::there);
  log_.event("stage-loop", pv::Json::object()
                               .set("world", road_.world())
                               .set("back", stage.reversed)
                               .set("rideM", std::round(session_.totals().distanceM)));
  chooseAnew();
}

void StageStream::beginLap() {
  pv::beginLap(ride_, stage_->roadLine);
  // Kept across chooseAnew so that a stage already loaded serves the next lap too. Without one,
  // chosen stays false and lookAhead asks again.
  const std::shared_ptr<NextStage> loaded = next;
  chooseAnew();
  next = loaded;
  chosen = next != nullptr;  // what couldn't be loaded may come this time
}

void StageStream::end() {
  release();
  // Parked before chooseAnew would drop it, so that a loaded stage is not freed within the frame.
  if (next) left_.push_back(std::exchange(next, nullptr));
  chooseAnew();
  road_.end();
  waiting_ = behindLine_ = ridesOn_ = false;
  wanted_.clear();
  retryAt_ = 0;
}

}  // namespace pvw
