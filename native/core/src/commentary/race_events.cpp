/*
 * Compares the current moment with the one before and queues lines about what changed. An attack
 * takes two steps: watchAttacks notes a candidate when a rider's mode turns to attack, and
 * judgeAttacks later announces him, drops him or keeps waiting. The break moves from first
 * sighting through formation to its end, and bridges are looked for only while it is on. All of
 * them report through fire, most with a thread for the longer story, and the stored times of the
 * last announcements keep them from crowding each other.
 */
#include <algorithm>
#include <cmath>

#include "pv/commentary/engine.h"
#include "pv/commentary/words.h"

// Attacks, breaks, bridges and who loses touch. Times are seconds.
namespace pv::commentary {

using races::BotMode;

namespace {

constexpr double eventPatience = 8;  // a line said later than that is old news

bool contains(const std::vector<int>& riders, int rider) {
  return std::find(riders.begin(), riders.end(), rider) != riders.end();
}

// Lines that can't wait for a pause.
bool isUrgent(const std::string& topic) {
  static const std::set<std::string> topics = {
      "attack",    "attack-climb", "counter",   "me-attack", "me-attack-climb", "break-caught",
      "me-caught", "me-dropped",   "me-bridge", "summit",    "me-summit",       "sprint",
      "me-sprint", "flamme-rouge", "winner",    "me-wins",   "me-finish"};
  return topics.contains(topic);
}

}  // namespace

// Copies the moment's words and facts into the line and merges in the event's own. A line that
// waits in the queue therefore still describes the moment it was fired, whatever now_ has become.
void Engine::fire(const std::string& topic, Words words, Facts facts, ThreadPtr thread) {
  Pending line{.at = now_.time,
               .topic = topic,
               .urgency = isUrgent(topic) ? 1 : 2,
               .words = now_.words,
               .facts = now_.facts,
               .thread = std::move(thread),
               .maxWait = eventPatience};
  merge(line.words, std::move(words));
  merge(line.facts, std::move(facts));
  pending_.push_back(std::move(line));
}

// --- attacks ---

void Engine::watchAttacks() {
  // Once somebody has finished, open candidates are given up without a word.
  if (anyFinished()) candidates_.clear();
  // A change of mode can only be seen with a moment before this one. Whoever starts attacking in
  // the first minute, and is still at it in before_ when the minute is up, doesn't become a
  // candidate.
  if (anyFinished() || !before_ || now_.time < 60) return;
  const int mine = now_.clusterOf(me_);
  for (int rider = 0; rider < static_cast<int>(now_.states.size()); ++rider) {
    const auto position = now_.positionOf(rider);
    if (now_.modeOf(rider) != BotMode::attack || before_->modeOf(rider) == BotMode::attack || !position)
      continue;
    if (std::any_of(candidates_.begin(), candidates_.end(),
                    [&](const Candidate& c) { return c.rider == rider; }))
      continue;
    const int cluster = now_.clusterOf(rider);
    // Clusters count from the front, 0 first. Beyond the peloton's cluster only the user's own is
    // still watched.
    if (cluster != 0 && cluster > now_.pelotonCluster && cluster != mine)
      continue;  // far behind: nobody looks
    Candidate candidate{
        .rider = rider, .since = now_.time, .fromM = *position, .mates = {}, .withMe = cluster == mine};
    // The mates come from the moment before, because by now he may already be out of their
    // cluster.
    if (const int last = before_->clusterOf(rider); last >= 0) {
      candidate.mates = before_->clusters[static_cast<std::size_t>(last)];
      std::erase(candidate.mates, rider);
    }
    // A rider who was alone has nobody to attack.
    if (candidate.mates.empty()) continue;
    lastTryAt_ = now_.time;
    candidates_.push_back(std::move(candidate));
  }
}

// Returning true removes the candidate, returning false keeps him for the next call. Take one
// noted at 100 whose lead is still 2: at 110 he stays, and at 116 he stays only if his mode is
// still attack.
void Engine::judgeAttacks() {
  constexpr double enoughLead = 3, longest = 15, apart = 25, digsApart = 180;
  std::erase_if(candidates_, [&](const Candidate& candidate) {
    const bool onRoad = now_.positionOf(candidate.rider).has_value();
    const bool tries = now_.modeOf(candidate.rider) == BotMode::attack;
    if (!onRoad || (now_.time - candidate.since > longest && !tries)) {
      // A failed try is told as a dig only if he is back with his mates, 25 s after the last
      // attack and 180 s after the last dig.
      if (isBack(candidate.rider, candidate.mates) && now_.time - lastAttackAt_ >= apart &&
          now_.time - lastDigAt_ >= digsApart) {
        // A dig counts as an attack for the spacing as well: it silences attacks for 25 s, and one
        // announced within 60 s of it is a counter.
        lastAttackAt_ = lastDigAt_ = now_.time;
        fire("dig", riderWords(candidate.rider),
             {{"withMe", candidate.withMe}, {"riderAttacks", double(effortOf(candidate.rider).attacks)}});
      }
      return true;
    }
    // Who holds on to his group while others let go behind him doesn't attack.
    if (leadOver(candidate.mates, candidate.rider) < enoughLead || isBack(candidate.rider, candidate.mates))
      return false;
    // An attack that succeeds too soon after another is dropped for good, not put off.
    if (now_.time - lastAttackAt_ >= apart) announceAttack(candidate);
    return true;
  });
}

void Engine::announceAttack(const Candidate& candidate) {
  // Must be read before lastAttackAt_ is overwritten. As judgeAttacks keeps 25 s between attacks,
  // a counter comes 25 to 60 s after the last one.
  const bool counter = now_.time - lastAttackAt_ < 60;
  lastAttackAt_ = now_.time;
  const bool uphill = isTrue(now_.facts, "uphill");
  const bool late = numberOf(now_.facts, "togoM") < 3000;
  // The first match wins: an attack 40 s after another, uphill and with 2 km to go, is a counter.
  const std::string kind = counter ? "counter" : uphill ? "attack-climb" : late ? "late" : "attack";
  const ThreadPtr thread = openThread({.kind = kind,
                                       .subject = candidate.rider,
                                       .startTime = candidate.since,
                                       .leftBehind = candidate.mates});
  thread->startM = candidate.fromM;
  // He leaves the user behind only if both were in one cluster when he started and he is ahead
  // now. An empty myM compares as less than any position.
  const bool leavesMe = candidate.withMe && now_.myM < now_.positionOf(candidate.rider);
  // "late" lives on only as the thread's kind; the line itself uses the plain "attack" topic.
  fire(kind == "late" ? "attack" : kind, riderWords(candidate.rider),
       {{"withMe", leavesMe}, {"riderAttacks", double(effortOf(candidate.rider).attacks)}}, thread);
  opensTheClimb(candidate.rider);
}

// Credits the rider on each open climb thread that has no first attacker yet; a negative number
// means none. The user's own attack comes through here too.
void Engine::opensTheClimb(int rider) {
  for (const ThreadPtr& open : threads_) {
    if (!open->closed && open->kind == "climb-open" && open->firstAttacker < 0) open->firstAttacker = rider;
  }
  // Over the top, and not told yet: "Nobody dared."
  std::erase_if(pending_, [](const Pending& line) { return line.topic.ends_with("climb-open"); });
}

// --- the break ---

void Engine::watchBreak() {
  // Counted in calls, not by the clock, so it is ten seconds only at one call a second.
  constexpr int secondsWithout = 10;
  if (now_.breakaway) {
    noBreakS_ = 0;
    // Time and place are kept from the first sighting, not from the formation. A break seen at 300
    // forms at 320 at the earliest, but its thread starts at 300.
    if (breakSince_ < 0) {
      breakSince_ = now_.time;
      breakFromM_ = now_.leaderM.value_or(0);
    }
    if (breakOn_) {
      breakLasts();
    } else if (now_.time - breakSince_ >= 20 && now_.groups[1].gapFrontS >= 10) {
      breakForms(*now_.breakaway);
    }
  } else if (breakHoldsOff()) {
    // The break no longer shows in the groups, but one of its riders is still clear in front, so
    // the countdown starts over.
    noBreakS_ = 0;
  } else if (++noBreakS_ >= secondsWithout && breakSince_ >= 0) {
    // Also reached by a break that never formed; that one is only reset.
    breakIsOver();
  }
}

bool Engine::breakHoldsOff() const {
  if (!breakOn_ || now_.clusters.empty()) return false;
  const Riders& front = now_.clusters.front();
  const auto first =
      std::ranges::find_if(front, [&](int rider) { return contains(breakAtFormation_, rider); });
  // The test for the end must come first, as first is dereferenced after it.
  return first != front.end() && ridesApart(*first);
}

void Engine::breakLasts() {
  if (now_.peloton < 0 || now_.time - lastGapAt_ < 120 || now_.time - breakFormedAt_ < 30) return;
  const double gap = now_.pelotonGapS(), change = gap - announcedGap_;
  // The change is measured from the last gap told, so a slow drift adds up. After 100 s it takes
  // 30 s to be worth a line, and after 40 s it takes the minimum of 20 s.
  if (std::abs(change) < std::max(0.3 * announcedGap_, 20.0)) return;
  lastGapAt_ = now_.time;
  announcedGap_ = gap;
  fire(change > 0 ? "gap-up" : "gap-down", {{"gap", durationText(gap)}});
}

void Engine::breakForms(const Riders& riders) {
  breakOn_ = true;
  breakFormedAt_ = now_.time;
  breakAtFormation_ = riders;
  // The gap at formation is the baseline for the first gap-up or gap-down.
  announcedGap_ = now_.pelotonGapS();
  const bool withMe = contains(riders, me_);
  const bool alone = !withMe && riders.size() == 1;
  const ThreadPtr thread = openThread({.kind = withMe  ? "me-break"
                                               : alone ? "solo"
                                                       : "break",
                                       .subject = withMe  ? me_
                                                  : alone ? riders[0]
                                                          : -1,
                                       .startTime = breakSince_,
                                       .members = riders});
  fire(withMe ? "me-in-break" : "break-formed", breakWords(riders), {{"breakSize", double(riders.size())}},
       thread);
  // A move already under way, such as the attack that led to this break, goes on and keeps its own
  // start.
  if (withMe && !myMove_)
    myMove_ = {.kind = "break", .at = now_.myM.value_or(0), .climb = {}, .leftBehind = {}};
}

void Engine::breakIsOver() {
  if (breakOn_ && !anyFinished()) {
    // Read before endMyMove below, which takes the user out of breakAtFormation_.
    const bool mine = contains(breakAtFormation_, me_);
    // Distance the leader covered since the first sighting: from 12,000 m to 30,000 m the break
    // held for 18 km.
    const double held = now_.leaderM ? *now_.leaderM - breakFromM_ : 0;
    if (!breakAtFormation_.empty())  // the rider alone, and told already
      fire(mine ? "me-caught" : "break-caught", {{"held", distanceText(held, setup_.imperial)}});
    if (mine && now_.myM) endMyMove(*now_.myM, true);
    breakEnded_ = true;
  }
  // Runs for unannounced breaks and after a finish too, so that the next sighting starts from
  // nothing.
  breakSince_ = -1;
  breakOn_ = false;
  breakAtFormation_.clear();
}

// --- between the groups ---

// Somebody alone between the break and the peloton. Who was in front before has only lost touch.
void Engine::watchBridges() {
  int rider = -1;
  if (!anyFinished() && breakOn_) {
    // Only groups strictly between the front and the peloton are looked at, and the first match
    // ends the search. Without a peloton the loop doesn't run.
    for (int group = 1; group < now_.peloton && rider < 0; ++group) {
      const races::RaceGroup& record = now_.groups[static_cast<std::size_t>(group)];
      if (record.riderCount == 1 && record.frontRider != me_ && !bridged_.contains(record.frontRider) &&
          effortOf(record.frontRider).breakM == 0)
        rider = record.frontRider;
    }
  }
  // Any change of candidate, also to none, restarts the clock, so he must be alone in between for
  // 15 s without a break.
  if (rider != bridgeCandidate_) bridgeSince_ = now_.time;
  bridgeCandidate_ = rider;
  if (rider < 0 || now_.time - bridgeSince_ < 15) return;
  bridged_.insert(rider);
  bridgeCandidate_ = -1;
  fire("bridge", riderWords(rider), {},
       openThread({.kind = "bridge", .subject = rider, .startTime = now_.time}));
}

void Engine::watchFavourites() {
  constexpr double lostS = 8;
  if (anyFinished() || now_.pelotonCluster < 0) return;
  for (const int rider : favourites_) {
    const auto position = now_.positionOf(rider);
    const int cluster = now_.clusterOf(rider);
    if (!position || dropped_.contains(rider) || cluster <= now_.pelotonCluster ||
        cluster == now_.clusterOf(me_))
      continue;
    // Measured against the peloton, not the leader: with the peloton at 33 s, a favourite at 40 s
    // is not yet dropped, at 41 s he is.
    if (tracker_.gapAt(*position) - now_.pelotonGapS() < lostS) continue;
    // Each favourite is told as dropped once, even if he comes back and loses touch again.
    dropped_.insert(rider);
    fire("dropped", riderWords(rider), riderFacts(rider),
         openThread({.kind = "dropped", .subject = rider, .startTime = now_.time}));
  }
}

}  // namespace pv::commentary
