/*
 * Moves each open story on and decides how it ends. followThreads() sends every thread to the
 * follower for its kind, which closes it silently, leaves it open or calls resolve() with an
 * outcome. resolve() closes the thread and, if listeners know the story, queues a last line that
 * Engine::sayPending() speaks later. Breaks can also get follow-up remarks on the way through
 * checkBreak(). Once there is a winner, followToTheLine() takes over for all kinds.
 */
#include <algorithm>
#include <set>

#include "pv/commentary/engine.h"
#include "pv/commentary/words.h"

// How each story goes on and ends. Times are seconds.
namespace pv::commentary {
namespace {

// Seconds that an ending may wait for its turn before speak() throws it away as stale.
constexpr double endingPatience = 25;

bool contains(const std::vector<int>& riders, int rider) {
  return std::find(riders.begin(), riders.end(), rider) != riders.end();
}

bool isAttack(const std::string& kind) {
  return kind == "attack" || kind == "late" || kind == "attack-climb" || kind == "counter";
}

// Told to the end even when nobody asked.
bool alwaysEnds(const std::string& kind) {
  static const std::set<std::string> kinds = {"attack", "counter", "late",      "attack-climb",
                                              "bridge", "dropped", "climb-open"};
  return kinds.contains(kind);
}

}  // namespace

// The line holds no thread, so speaking it doesn't touch saidAt and can't make a story look
// freshly told. Urgency 2 makes it wait for the normal pause and lets an answer that is due go
// first.
void Engine::queue(const std::string& topic, Words words, Facts facts) {
  pending_.push_back({.at = now_.time,
                      .topic = topic,
                      .urgency = 2,
                      .words = std::move(words),
                      .facts = std::move(facts),
                      .thread = nullptr,
                      .maxWait = endingPatience});
}

// Closes the thread in any case; an empty outcome is the way to end it without a word. A story
// that was never told gets no ending, and one told but not answered gets one only if alwaysEnds()
// lists its kind.
void Engine::resolve(Thread& thread, const std::string& outcome, Words words) {
  thread.closed = true;
  const bool answered = thread.answerAt >= 0;
  if (outcome.empty() || thread.saidAt < 0 || (!answered && !alwaysEnds(thread.kind))) return;
  Words all = threadWords(thread);
  merge(all, std::move(words));
  Facts facts = threadFacts(thread);
  facts["outcome"] = outcome;
  facts["doubted"] = thread.lastMargin < 0;
  // An ending after an answer ("f.") can refer back to what was said; the other ("r.") just
  // reports.
  queue((answered ? "f." : "r.") + thread.kind, std::move(all), std::move(facts));
}

void Engine::followThreads() {
  for (const ThreadPtr& pointer : threads_) {
    Thread& thread = *pointer;
    if (thread.closed) continue;
    if (now_.breakCounts()) {
      // Keeps about 90 seconds of gaps for gapRatePerKm(), but never trims below two entries, as a
      // rate needs both a start and an end.
      thread.gaps.push_back({now_.time, *now_.leaderM, now_.pelotonGapS()});
      while (thread.gaps.size() > 2 && now_.time - thread.gaps.front().time > 90) thread.gaps.pop_front();
    }
    // The order of these branches matters. A win is handled even for the thread that awaits its
    // answer, and attacks are caught before the climb test, so an attack that carries a climb is
    // still followed as an attack.
    if (winner_ >= 0) {
      followToTheLine(thread);
    } else if (anyFinished()) {
      thread.closed = true;
    } else if (pointer == awaiting_) {
      continue;  // its answer comes first
    } else if (thread.kind == "finale") {
      thread.members = breakAtFormation_;  // none once it is caught
    } else if (isAttack(thread.kind) || thread.kind == "me-attack") {
      followAttack(thread);
    } else if (thread.kind == "break" || thread.kind == "solo" || thread.kind == "me-break") {
      followBreak(thread);
    } else if (thread.kind == "bridge") {
      followBridge(thread);
    } else if (thread.kind.ends_with("dropped")) {
      followDropped(thread);
    } else if (thread.climb >= 0) {
      followClimb(thread);
    }
  }
  // Closed threads go only after the loop, because erasing inside it would invalidate the
  // iteration.
  std::erase_if(threads_, [](const ThreadPtr& thread) { return thread->closed; });
}

// The race was won in this second.
void Engine::followToTheLine(Thread& thread) {
  const bool fromTheBreak = contains(thread.members, winner_);
  if (thread.kind == "finale") {
    const RiderInfo* info = infoOf(winner_);
    const std::string archetype = info ? info->archetype : "";
    const bool known = archetype == "sprinter" || archetype == "climber";
    // An empty outcome when the winner is me_ closes the finale without a line here. The break
    // goes before the archetype, so a sprinter who wins from the break counts as "break".
    resolve(thread,
            winner_ == me_ ? ""
            : fromTheBreak ? "break"
            : known        ? archetype
                           : "other",
            riderWords(winner_));
  } else if (thread.kind == "gc") {
    resolve(thread, thread.subject == gcCandidate_ ? "held" : "lost");
  } else if (thread.kind == "break" || thread.kind == "solo") {
    resolve(thread, fromTheBreak ? "held" : "", riderWords(winner_));
  } else {
    resolve(thread, isAttack(thread.kind) && winner_ == thread.subject ? "won" : "");
  }
}

void Engine::followAttack(Thread& thread) {
  const double lasted = now_.time - thread.startTime;
  if (!now_.positionOf(thread.subject)) {
    thread.closed = true;
    return;
  }
  // The largest lead has to be kept as it happens; later it can only be told from here, once the
  // lead has shrunk.
  thread.maxLeadS = std::max(thread.maxLeadS, leadOver(thread.leftBehind, thread.subject));
  // Nobody is clear of the rider who is in the break with him, nor by a break that he was in before.
  const bool withMe = thread.subject != me_ && contains(breakAtFormation_, me_);
  // The break must have formed during this attack and hold the attacker. The 20 seconds keep a
  // brief gap from being called clear.
  if (breakOn_ && breakFormedAt_ >= thread.startTime && contains(breakAtFormation_, thread.subject) &&
      !withMe && lasted >= 20)
    return resolve(thread, "clear");
  // Under 8 seconds he may simply not have got away yet. From 15 seconds on the duration is worth
  // telling; an attack of 10 seconds is "caught" without one.
  if (lasted >= 8 && isBack(thread.subject, thread.leftBehind))
    return resolve(thread, "caught", lasted >= 15 ? Words{{"lasted", durationText(lasted)}} : Words{});
  if (lasted > 600) thread.closed = true;
}

void Engine::followBreak(Thread& thread) {
  // A me-break also ends when me_ is no longer among the riders of the break, even if the others
  // stay away.
  if (breakEnded_ || (thread.kind == "me-break" && !contains(breakAtFormation_, me_)))
    return resolve(thread, "caught", {{"heldTime", durationText(now_.time - thread.startTime)}});
  // No break, yet none reported as ended: there is no outcome to tell, so the story just stops.
  if (!breakOn_) {
    thread.closed = true;
  } else if (thread.kind != "me-break" && thread.answerAt >= 0 && thread.checks < 2 &&
             now_.time - thread.answerAt >= 60 && now_.time - thread.lastCheckAt >= 150 &&
             now_.peloton >= 0) {
    checkBreak(thread);
  }
}

// Has what was said about its chances changed?
void Engine::checkBreak(Thread& thread) {
  Facts facts = threadFacts(thread);
  const double margin = numberOf(facts, "ruleMargin");
  std::string check;
  if (thread.lastMargin >= 0 && margin < -15) {
    check = "closing";
  } else if (thread.lastMargin < 0 && margin > 15) {
    // A turn of the margin goes first; chase and sitter are told once per thread at most.
    check = "opening";
  } else if (!thread.chaseSaid && numberOf(facts, "chasers") >= 2 && facts["gapTrend"] == Value("down")) {
    thread.chaseSaid = true;
    check = "chase";
  } else if (!thread.sitterSaid && isTrue(facts, "sitter")) {
    thread.sitterSaid = true;
    check = "sitter";
  }
  if (check.empty()) return;
  ++thread.checks;
  thread.lastCheckAt = now_.time;
  // The new margin becomes the reference even after a chase or sitter remark, so the next turn is
  // measured from here.
  thread.lastMargin = margin;
  facts["check"] = check;
  queue("c." + thread.kind, threadWords(thread), std::move(facts));
}

void Engine::followBridge(Thread& thread) {
  const double since = now_.time - thread.startTime;
  const int cluster = now_.clusterOf(thread.subject);
  const Words words = {{"lasted", durationText(since + 15)}};  // it was under way before anybody said so
  if (cluster < 0 || !breakOn_) {
    thread.closed = true;
  } else if (cluster == 0) {
    // Cluster 0 is the head of the race, so the bridge is complete.
    resolve(thread, "made", words);
  } else if (now_.pelotonCluster >= 0 && cluster >= now_.pelotonCluster && !ridesApart(thread.subject)) {
    resolve(thread, "failed", words);
  } else if (since > 300) {
    thread.closed = true;
  }
}

void Engine::followDropped(Thread& thread) {
  const auto position = now_.positionOf(thread.subject);
  if (!position || now_.peloton < 0) {
    thread.closed = true;
    return;
  }
  const double since = now_.time - thread.startTime;
  if (now_.clusterOf(thread.subject) > now_.pelotonCluster) {
    const double loss = tracker_.gapAt(*position) - now_.pelotonGapS();
    // Being behind the peloton isn't enough: below 45 seconds, or 60 for the other kinds, he may
    // still return, and the thread stays open.
    if (loss >= (thread.kind == "dropped" ? 45 : 60)) resolve(thread, "gone", {{"loss", durationText(loss)}});
  } else if (since < 30 && thread.questionAt < 0) {
    thread.closed = true;  // a short fright that nobody needs to hear of
  } else if (!ridesApart(thread.subject)) {
    resolve(thread, "back", {{"lasted", durationText(since)}});
  }
}

void Engine::followClimb(Thread& thread) {
  if (thread.kind == "climb" && !breakOn_) {  // caught: the next one had another gap at the bottom
    thread.closed = true;
    return;
  }
  // Nothing is judged until the leader has passed the top of the climb.
  if (!now_.leaderM || *now_.leaderM < climbs_[static_cast<std::size_t>(thread.climb)].endM) return;
  if (thread.kind == "climb-open") {
    if (thread.firstAttacker != me_ && now_.clusterOf(thread.firstAttacker) == 0)
      return resolve(thread, "moved", riderWords(thread.firstAttacker));
    // Who tried in vain isn't told, nor who was away before the climb or left behind on it.
    const bool tried = std::max(lastAttackAt_, lastTryAt_) >= thread.startTime || thread.firstAttacker == me_;
    if (!tried && now_.clusters.size() == 1) return resolve(thread, "quiet");
    thread.closed = true;
    return;
  }
  if (!now_.breakaway || now_.peloton < 0) {
    thread.closed = true;
    return;
  }
  // A change under 8 seconds either way counts as held: from 60 seconds at the bottom, 70 at the
  // top is "gained" and 65 is "held".
  const double gap = now_.pelotonGapS(), change = gap - thread.startGap;
  resolve(thread,
          change <= -8  ? "lost"
          : change >= 8 ? "gained"
                        : "held",
          {{"delta", durationText(change)}, {"gap", durationText(gap)}});
}

}  // namespace pv::commentary
