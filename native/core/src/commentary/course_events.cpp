/*
 * Compares the riders' positions in now_ and before_ to find what happened on the road, and fires
 * the topics that tell of it. Engine::update runs these watchers after now_ and finishOrder_ are
 * up to date and before now_ is copied to before_. Members such as climbsTopped_, sprintSaid_ and
 * toGoSaid_ remember what has been dealt with, so that an event isn't told twice. Climbs, sprint
 * and classification give way as soon as anyFinished() holds.
 */
#include <algorithm>

#include "pv/commentary/engine.h"
#include "pv/commentary/words.h"

// What the road brings: climbs, the sprint, the last kilometres, the line.
namespace pv::commentary {
namespace {

// A rider last seen this close to the end who then has no position is taken to have crossed the
// line.
constexpr double finishZoneM = 200;

}  // namespace

// Who reached the distance first since the last second; -1: nobody.
int Engine::firstAcross(double distance) const {
  int first = -1;
  // A share lies above 0 and is at most 1, so 2 is later than any rider.
  double earliest = 2;
  for (int rider = 0; before_ && rider < static_cast<int>(now_.positions.size()); ++rider) {
    const auto from = before_->positionOf(rider);
    auto to = now_.positionOf(rider);
    if (!to && from && *from >= setup_.route.lengthM - finishZoneM) to = setup_.route.lengthM;
    // Exactly on the mark counts as reached, and in the next second no longer as new. What passes
    // here has *to > *from, so the division below is never by zero.
    if (!from || !to || distance <= *from || distance > *to) continue;
    // Where in the last step the mark was passed, at even speed: from 990 to 1002 m a mark at 999
    // gives 0.75. On equal shares the lower rider number stays first.
    const double share = (distance - *from) / (*to - *from);
    if (share >= earliest) continue;
    earliest = share;
    first = rider;
  }
  return first;
}

void Engine::watchClimbs() {
  constexpr double startHasTheWord = 10;  // seconds, also where the road begins with a climb
  if (anyFinished() || now_.time < startHasTheWord) return;
  for (int k = 0; k < static_cast<int>(climbs_.size()); ++k) {
    const Climb& climb = climbs_[static_cast<std::size_t>(k)];
    // The insert stands last in the condition, so a climb is marked only when the leader is really
    // on it, and it succeeds just once.
    if (now_.leaderM && climb.startM <= *now_.leaderM && *now_.leaderM < climb.endM &&
        climbsStarted_.insert(k).second) {
      ThreadPtr thread;
      if (climb.category && climb.endM - climb.startM >= 800) {
        const bool chased = breakOn_ && now_.peloton >= 0;
        thread = openThread({.kind = chased ? "climb" : "climb-open",
                             .startTime = now_.time,
                             .climb = k,
                             .startGap = chased ? now_.pelotonGapS() : 0});
      }
      fire("climb-start", climbWords(k), climbFacts(k), thread);
    }
    const int first = climb.category && !climbsTopped_.contains(k) ? firstAcross(climb.endM) : -1;
    if (first < 0) continue;
    // Also marks the climb as started, so its beginning can't be announced after its top. Both
    // marks come before the check for the finish, or the same summit would be looked at again.
    climbsStarted_.insert(k);
    climbsTopped_.insert(k);
    if (climb.endM >= setup_.route.lengthM - 300) continue;  // the finish says enough
    Words words = climbWords(k);
    if (first == me_) {
      fire("me-summit", std::move(words), climbFacts(k));
      recordMove({.kind = "summit", .at = climb.endM, .climb = climb.name});
    } else {
      merge(words, riderWords(first));
      fire("summit", std::move(words), climbFacts(k));
    }
  }
}

void Engine::watchSprint() {
  if (anyFinished() || sprintSaid_ || !setup_.route.sprintM) return;
  const int first = firstAcross(*setup_.route.sprintM);
  if (first < 0) return;
  sprintSaid_ = true;
  if (first != me_) return fire("sprint", riderWords(first));
  fire("me-sprint");
  recordMove({.kind = "sprint", .at = *setup_.route.sprintM});
}

void Engine::watchDistanceToGo() {
  if (!now_.myM) return;
  struct Mark {
    const char* topic;
    double metres, imperialMetres;
  };
  constexpr Mark marks[] = {
      {"togo-10", 10000, 8046.72}, {"togo-5", 5000, 4828.032}, {"flamme-rouge", 1000, 1000}};
  const double left = setup_.route.lengthM - *now_.myM;
  for (const Mark& mark : marks) {
    const double at = setup_.imperial ? mark.imperialMetres : mark.metres;
    // The insert marks the topic even if it is then passed over as too late, so each mark is
    // judged once. For 10000 m, 9700 m left is told, 9600 m no longer, and the road must be longer
    // than 15 km.
    if (left > at || !toGoSaid_.insert(mark.topic).second) continue;
    if (left <= at - 400 || setup_.route.lengthM <= 1.5 * at)
      continue;  // too late, or no news on a short road
    // Compares addresses to find the first mark, so the loop must go by reference; a copy would
    // never match.
    const bool finale = &mark == marks && !anyFinished();
    fire(mark.topic, {}, {}, finale ? openThread({.kind = "finale", .startTime = now_.time}) : nullptr);
  }
}

void Engine::watchFinish() {
  if (!anyFinished()) return;
  if (!winnerSaid_) {
    winnerSaid_ = true;
    winner_ = finishOrder_[0];
    if (winner_ == me_) {
      fire("me-wins");
      recordMove({.kind = "win", .at = setup_.route.lengthM});
    } else if (!meFinished_) {
      fire("winner", riderWords(winner_));
    }
  }
  const auto mine = std::find(finishOrder_.begin(), finishOrder_.end(), me_);
  if (meFinished_ || mine == finishOrder_.end()) return;
  meFinished_ = true;
  // The -1 entries for people already home count as places: with two of them in front, the first
  // rider behind is third.
  const int place = static_cast<int>(mine - finishOrder_.begin()) + 1;
  if (place > 1) fire("me-finish", {{"place", ordinal(place)}}, {{"place", double(place)}});
  endMyMove(setup_.route.lengthM, false);
}

// Who would lead the tour if the race stopped now.
void Engine::watchClassification() {
  if (anyFinished() || !now_.virtualGc || !setup_.tour) return;
  if (!gcAnnounced_) {
    // The rider with the lowest time before the stage counts as announced already, so his lead is
    // no news. -1 stays if nobody has a time.
    gcAnnounced_ = -1;
    const races::GcTimes& times = setup_.tour->gcTimes;
    double best = 0;
    for (int rider = 0; rider < static_cast<int>(times.size()); ++rider) {
      const auto& time = times[static_cast<std::size_t>(rider)];
      if (!time || (*gcAnnounced_ >= 0 && *time >= best)) continue;
      gcAnnounced_ = rider;
      best = *time;
    }
    gcCandidate_ = *gcAnnounced_;
  }
  const int leader = now_.virtualGc->leaderRider;
  if (leader != gcCandidate_) {
    gcCandidate_ = leader;
    gcSince_ = now_.time;
  }
  // A new leader must hold for 10 s, and each change starts the wait again: in front from 70 s on,
  // he is named from 80 s on.
  if (leader < 0 || leader == *gcAnnounced_ || now_.time - gcSince_ < 10 || now_.time <= 60) return;
  gcAnnounced_ = leader;
  if (leader == me_) return fire("me-gc-virtual", riderWords(leader));
  fire("gc-virtual", riderWords(leader), {},
       openThread({.kind = "gc", .subject = leader, .startTime = now_.time}));
}

}  // namespace pv::commentary
