/*
 * Brings the next stage nearer while the current one is ridden: chooses it, has it loaded and
 * prepared, offers the rider a choice and holds him when it isn't ready. update only notes what is
 * wanted; its caller collects that through takeWanted, wantsPreparing and takeRideOn, and answers
 * with load and prepare. Both of these post jobs that share ownership of the NextStage, so
 * resetting next leaves a running job its object. The state in NextStage tells the main thread how
 * far it has come, and a failed one is asked for again or given up.
 */
#include "ride/stage_stream.h"

#include <algorithm>

#include "platform/clock.h"
#include "platform/system.h"
#include "pv/base/text.h"
#include "pv/ride/ride_step.h"
#include "pv/world/next_world.h"
#include "pv/world/world_id.h"
#include "ride/ridden_road.h"
#include "ride/ride_session.h"
#include "roads/known_roads.h"
#include "toolbox/client_log.h"
#include "toolbox/jobs.h"
#include "toolbox/options.h"
#include "ui/ui_numbers.h"
#include "worlds/journeys.h"
#include "worlds/world_loader.h"
#include "worlds/worlds.h"

namespace pvw {
namespace {

using State = NextStage::State;

constexpr double offerSeconds = 10;
constexpr double offeredAtM = 800;  // before the end

}  // namespace

// The world that is ridden after this one; "" for none.
std::string StageStream::worldAfter(const std::string& worldId) {
  const pv::WorldList& list = worlds_.list;
  // gapM_ is left as it was here; refusal reads it only outside a course.
  if (road_.onCourse()) return road_.nextStage();
  // Where no journey knows the world the titles decide.
  const pv::collections::NextStep answer = journeys_.after(worldId);
  // A journey that knows the world has the last word: if the list lacks the world it names, the
  // result is "" and the titles are not tried.
  const pv::WorldEntry* world =
      answer.inCollection ? list.find(answer.nextWorld) : pv::findNumberedWorld(list, worldId);
  const std::string after = world ? world->id : "";
  gapM_ = answer.gapM;
  log_.event("stage-order", pv::Json::object()
                                .set("world", worldId)
                                .set("source", answer.source)
                                .set("collection", answer.collectionId)
                                .set("next", after)
                                .set("reason", answer.kind)
                                .set("gapM", answer.gapM));
  return after;
}

std::string StageStream::takeWanted() {
  // Reading clears the wish, so each one is handed out once.
  return std::exchange(wanted_, "");
}

void StageStream::load(const std::string& worldId, Place place, Store& store) {
  // A new object for every load, so a job still busy with an earlier attempt can't write into this
  // one.
  next = std::make_shared<NextStage>();
  next->worldId = worldId;
  next->title = roads_.titleOf(worldId);
  next->place = std::move(place);
  PrepareInput input = prepareInput(options_, worldId);
  input.keepRoute = true;
  input.fetchedLookSource = "published";
  log_.event("stage-preload", pv::Json::object().set("world", worldId));
  // The input is copied into the job, but store is held by reference and has to outlive it.
  work_.post([loading = next, input, &store] { loadNextStage(*loading, input, store); });
}

// Why the next stage cannot be joined to this one; empty when that may be tried.
std::string StageStream::refusal() const {
  constexpr double neededMB = 900;
  if (!options_.stageStream) return "off (--stage-stream 0)";
  if (road_.onCourse() && !road_.hasNextStage()) return "the course's last stage";
  if (!road_.onCourse() && gapM_ >= 1) return "a gap in the road (collection manifest)";
  const auto freeMB = static_cast<double>(platform::availablePhysicalMemoryMB());
  // A reading of 0 does not refuse the joint; one of 899 does.
  if (freeMB > 0 && freeMB < neededMB)
    return pv::formatString("%.0f MB free (%.0f needed)", freeMB, neededMB);
  return "";
}

bool StageStream::wantsPreparing() const {
  return next && next->state == State::loaded && !beside;  // two are joined at most
}

void StageStream::prepare(Copy copy, Store& store) {
  // A refusal doesn't stop the preparation. It only withholds the ridden stage, and the reason is
  // kept for joinNext to log.
  next->refusal = refusal();
  const StagePreparation with = {.ridden = next->refusal.empty() ? stage_ : nullptr,
                                 .finish = road_.stagesLeft() > 1 ? Finish::later : Finish::here,
                                 .copy = std::move(copy)};
  // Set together with the state before the job is posted: behindTheLine then knows that the ridden
  // stage is in use, and wantsPreparing turns false, so no second job is started.
  next->readsRidden = with.ridden != nullptr;
  next->state = State::preparing;
  log_.event("stage-gpu", pv::Json::object().set("world", next->worldId));
  work_.post([preparing = next, with, &store] { prepareNextStage(*preparing, with, store); });
}

void StageStream::say(const char* title, const char* detail, const char* note, double seconds) {
  session_.showBanner({title, detail, note, platform::nowSeconds() + seconds});
}

// Chooses the next stage as the rider comes nearer to the end, and has it loaded again when that failed.
void StageStream::lookAhead(double remainingM) {
  constexpr double loadAtM = 6000;
  if (!chosen && remainingM < loadAtM) {
    // Set even if no world is found, so the question is asked once until chooseAnew.
    chosen = true;
    wanted_ = worldAfter(road_.world());
  }
  if (!next || next->state != State::failed) return;
  const double now = platform::nowSeconds();
  // Outside a course the last 800 m are too late for another try. next is dropped while chosen
  // stays true, so nothing more is loaded on this pass. On a course the tries go on however near
  // the end is.
  if (!road_.onCourse() && remainingM < offeredAtM) {
    log_.error("the next stage: " + next->error);
    say("The next stage could not be loaded.", "This road begins again at its end.", "", 6);
    next.reset();
  } else if (now > retryAt_) {
    // next stays failed until load replaces it, so this spaces the tries: after one at second 100
    // the next comes later than second 120.
    retryAt_ = now + 20;
    wanted_ = next->worldId;
  }
}

void StageStream::offerTheChoice(double remainingM) {
  constexpr double to = 40;
  if (road_.onCourse() || !next || offeredUntil_ >= 0) return;
  // Asked once a pass, between 800 m and 40 m before the end. A stage that turns up late is still
  // offered if more than 40 m remain; asked at second 100, the offer stands until 110.
  if (remainingM < offeredAtM && remainingM > to) offeredUntil_ = platform::nowSeconds() + offerSeconds;
}

// The rider comes onto the next road as soon as it is there, and back onto this one without any.
void StageStream::rideOnBehindFinish() {
  // A failed stage keeps the rider waiting too, as long as lookAhead has not dropped it.
  if (!behindLine_ || (next && next->state != State::ready)) return;
  behindLine_ = false;
  ridesOn_ = next != nullptr;
  if (!next) beginLap();
}

bool StageStream::takeRideOn() {
  return std::exchange(ridesOn_, false);
}

void StageStream::waitBehindFinish() {
  pv::stopAtEnd(ride_, stage_->roadLine);
  behindLine_ = true;
  // waiting_ is set along with the hold, so waitForNext sees no change now and lifts the hold once
  // behindLine_ is cleared.
  ride_.hold = waiting_ = true;
}

// For as long as the next stage isn't there the rider stands: within a course a little before the end, as the
// same ride goes on behind it; else at the line, with the ride saved.
void StageStream::waitForNext(double remainingM) {
  constexpr double standM = 25;
  const bool coming = next && next->state != State::ready;
  const bool within = coming && road_.hasNextStage() && remainingM < standM;
  const bool wait = within || behindLine_;
  // hold is written only when the waiting begins or ends, not on every frame.
  if (wait != std::exchange(waiting_, wait)) ride_.hold = wait;
  if (!wait) return;
  ride_.speedMs = 0;
  // The extra centimetre keeps the wait steady: on a road of 5000 m he stands at 4975.01, so 24.99
  // m remain and the test against 25 still holds on the next frame.
  if (within) ride_.distanceM = stage_->roadLine.length() - standM + 0.01;
  if (!within && platform::nowSeconds() < session_.banner().until) return;  // it tells of the finish
  // next is set here: within requires it, and rideOnBehindFinish has just cleared behindLine_ if
  // there was none. The banner lasts 1.5 s and is renewed while he waits.
  say("Waiting for the next stage",
      next->state != State::failed ? "It is still downloading…"
      : next->noRoom               ? "There is no room for it on the disk. Trying again…"
                                   : "It could not be downloaded. Trying again…",
      within ? "Pause, then Finish, keeps what you have ridden." : "", 1.5);
}

void StageStream::update() {
  if (!stage_ || options_.benchSeconds > 0 || pv::isGpxWorldId(road_.world())) return;
  // Runs on the way back too, where letGo has to release the stage ahead. It may also replace
  // stage_, so the remaining distance is measured afterwards.
  keepBeside();
  if (stage_->reversed) return;
  const double remainingM = stage_->roadLine.length() - ride_.distanceM;
  // The order matters: this may drop a failed next, which the offer and the wait behind the finish
  // then have to see.
  lookAhead(remainingM);
  offerTheChoice(remainingM);
  rideOnBehindFinish();
  waitForNext(remainingM);
}

void StageStream::choose(const UiAction& action) {
  const double now = platform::nowSeconds();
  // Also turns away a tap when nothing was offered, as offeredUntil_ is -1 then.
  if (now > offeredUntil_) return;
  atEnd = action.index == 2 ? AtEnd::loop : AtEnd::rideOn;
  picked_ = true;
  const char* label = action.index == 2 ? "Loop this stage" : "On to the next stage";
  log_.event("tap", pv::Json::object().set("label", label));
  // The choice stays in view for 2.5 s at most and can be changed meanwhile; with only 1 s left
  // the offer still ends on time.
  offeredUntil_ = std::min(offeredUntil_, now + 2.5);
}

std::vector<Click> StageStream::clicks() {
  return {{Action::StageEnd, "", [this](const UiAction& action) { choose(action); }}};
}

HudStageEnd StageStream::view() const {
  const double left = offeredUntil_ - platform::nowSeconds();
  // timeLeft below is a share of the full 10 s, so an answer that leaves 2.5 s shows 0.25.
  if (left <= 0 || !next) return {};
  return {.nextStage = roads_.titleOf(next->worldId),
          .timeLeft = static_cast<float>(left / offerSeconds),
          .choice = !picked_               ? 0
                    : atEnd == AtEnd::loop ? 2
                                           : 1};
}

}  // namespace pvw
