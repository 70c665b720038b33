/*
 * Gathers the facts that decide which lines fit a story and the words that fill their gaps.
 * threadFacts() and threadWords() both start from the present state of the race and add the
 * subject, the climb, the first attacker and the break. The two sides use the same helpers, so a
 * condition and the sentence it allows speak of the same chaser, sitter and gap rate. What isn't
 * known is mostly left out, which keeps lines that need it from being chosen.
 */
#include <algorithm>
#include <cmath>

#include "pv/commentary/engine.h"
#include "pv/commentary/words.h"

// What may be said when the commentary comes back to a story.
namespace pv::commentary {
namespace {

constexpr double secondsPerKm = 6;  // what a break needs for each kilometre to go, by the rule of thumb

// Rounds halves upwards, also below zero: 2.5 becomes 3 and -2.5 becomes -2.
double nearest(double x) {
  return std::floor(x + 0.5);
}

}  // namespace

// Built afresh at each call, so an answer given some seconds after its question rests on the race
// as it is then.
Facts Engine::threadFacts(const Thread& thread) const {
  Facts facts = now_.facts;
  facts["mech"] = thread.kind;
  if (thread.subject >= 0) {
    merge(facts, riderFacts(thread.subject));
    const Effort effort = effortOf(thread.subject);
    const Effort* last = lastEffort(thread.subject);
    facts["subjHardS"] = effort.hardS;
    facts["subjAttacks"] = double(effort.attacks);
    facts["subjTodayBig"] = effort.isBig();
    facts["subjLastBig"] = last && last->isBig();
  }
  facts["missingKind"] = thread.missingKind;
  facts["maxLeadS"] = nearest(thread.maxLeadS);
  if (thread.firstAttacker >= 0) {
    facts["topSize"] = now_.clusters.empty() ? 0.0 : double(now_.clusters[0].size());
    facts["topGapS"] = now_.groups.size() < 2 ? 0.0 : nearest(now_.groups[1].gapFrontS);
  }
  if (!thread.members.empty()) facts["setSize"] = double(thread.members.size());
  if (thread.climb >= 0) merge(facts, climbFacts(thread.climb));
  // The index counts from 0: with four climbs only climb 3 is the last. A thread without a climb
  // gets false.
  facts["lastClimb"] = thread.climb >= 0 && thread.climb + 1 == static_cast<int>(climbs_.size());
  addBreakFacts(thread, facts);
  facts["sprinters"] = double(countOf("sprinter"));
  facts["climbers"] = double(countOf("climber"));
  facts["frontSize"] = now_.clusters.empty() ? 0.0 : double(now_.clusters[0].size());
  return facts;
}

// Adds nothing unless the break counts, and this test must come before leaderM is read.
void Engine::addBreakFacts(const Thread& thread, Facts& facts) const {
  if (!now_.breakCounts()) return;
  const double gap = now_.pelotonGapS(), toGo = setup_.route.lengthM - *now_.leaderM;
  const Riders chasing = chasers();
  const Effort* chaserLast = chasing.empty() ? nullptr : lastEffort(chasing[0]);
  const std::optional<double> rate = gapRatePerKm(thread);
  // Positive means the break has more than it needs. With 20 km to go it needs 120 seconds, so a
  // gap of 150 gives +30 and a gap of 100 gives -20.
  facts["ruleMargin"] = nearest(gap - toGo / 1000 * secondsPerKm);
  facts["chaseSize"] = double(now_.groups[static_cast<std::size_t>(now_.peloton)].riderCount);
  facts["breakPct"] = nearest(breakPower().percentOfFtp);
  facts["chasers"] = double(chasing.size());
  facts["chaserLastBig"] = chaserLast && chaserLast->isBig();
  // Half a second per kilometre either way counts as flat, so noise in the gaps isn't told as a
  // trend.
  facts["gapTrend"] = !rate ? "unknown" : *rate > 0.5 ? "up" : *rate < -0.5 ? "down" : "flat";
  // Would the gap run out before the finish? At 60 seconds and -3 seconds per km it lasts 20 km,
  // so this is true with 25 km to go and false with 15.
  facts["catchBefore"] = rate && *rate < -0.5 && toGo > gap / -*rate * 1000;
  facts["sitter"] = findSitter() >= 0;
}

Words Engine::threadWords(const Thread& thread) const {
  Words words = now_.words;
  if (thread.subject >= 0) addSubjectWords(thread, words);
  if (thread.missingRider >= 0) words["missing"] = races::surname(nameOf(thread.missingRider));
  // A story that began without a gap has nothing to compare with, so the word stays away.
  if (thread.startGap > 0) words["gapThen"] = durationText(thread.startGap);
  words["since"] = durationText(now_.time - thread.startTime);
  if (!thread.members.empty()) {
    const Words members = breakWords(thread.members);
    // breakWords() must supply "size" here, since at() throws without it; the names are optional.
    words["size"] = members.at("size");
    if (const auto names = members.find("riders"); names != members.end()) words["riders"] = names->second;
  }
  if (thread.climb >= 0) merge(words, climbWords(thread.climb));
  if (thread.firstAttacker >= 0) {
    words["attacker"] = races::surname(nameOf(thread.firstAttacker));
    if (!now_.clusters.empty()) words["topSize"] = numberWord(static_cast<int>(now_.clusters[0].size()));
    if (now_.groups.size() >= 2) words["topGap"] = durationText(now_.groups[1].gapFrontS);
  }
  addBreakWords(thread, words);
  if (leaderTrail_.size() >= 2) {
    const double seconds = leaderTrail_.back().first - leaderTrail_.front().first;
    const double metres = leaderTrail_.back().second - leaderTrail_.front().second;
    // The average over the whole trail, asked for only from 20 seconds on and with progress made:
    // 300 metres in 25 seconds give 12 metres per second.
    if (seconds >= 20 && metres > 0) words["speed"] = speedText(metres / seconds, setup_.imperial);
  }
  if (!now_.clusters.empty()) {
    words["sprinters"] = numberWord(countOf("sprinter"));
    words["climbers"] = numberWord(countOf("climber"));
  }
  return words;
}

void Engine::addSubjectWords(const Thread& thread, Words& words) const {
  merge(words, riderWords(thread.subject));
  const auto add = [&](const char* name, const std::string& text) {
    if (!text.empty()) words[name] = text;
  };
  add("subjToday", effortText(effortOf(thread.subject), setup_.imperial));
  if (const Effort* last = lastEffort(thread.subject)) add("subjLast", effortText(*last, setup_.imperial));
  const auto position = now_.positionOf(thread.subject);
  // The words below measure from his place on the road. Without one, only those about the rider
  // and his efforts remain.
  if (!position) return;
  if (const double lead = leadOver(thread.leftBehind, thread.subject); lead >= 1)
    words["lead"] = durationText(lead);
  // Leads under a second and rides under 100 metres are left out as not worth a sentence.
  if (thread.maxLeadS >= 1) words["maxLead"] = durationText(thread.maxLeadS);
  if (thread.startM >= 0 && *position - thread.startM >= 100)
    words["went"] = distanceText(*position - thread.startM, setup_.imperial);
  if (now_.peloton >= 0 && thread.kind.ends_with("dropped")) {
    // His own gap minus that of the peloton, which is the time lost to the bunch and not to the
    // leader.
    words["loss"] = durationText(tracker_.gapAt(*position) - now_.pelotonGapS());
  }
}

void Engine::addBreakWords(const Thread& thread, Words& words) const {
  if (!now_.breakCounts()) return;
  const bool imperial = setup_.imperial;
  const double gap = now_.pelotonGapS(), toGo = setup_.route.lengthM - *now_.leaderM;
  words["gap"] = durationText(gap);
  words["rule"] = durationText(toGo / 1000 * secondsPerKm);
  // The rule turned round: a gap of 150 seconds is enough for 25 km.
  words["ruleKm"] = distanceText(gap / secondsPerKm * 1000, imperial);
  words["togoHead"] = distanceText(toGo, imperial);
  if (const GroupPower power = breakPower(); power.riders > 0) {
    words["breakWkg"] = oneDecimal(std::max(0.0, power.wkg)) + " watts per kilo";
    words["breakPct"] = std::to_string(static_cast<int>(nearest(power.percentOfFtp))) + " percent";
  }
  if (const Riders chasing = chasers(); !chasing.empty()) {
    words["chaser"] = races::surname(nameOf(chasing[0]));
    const Effort* last = lastEffort(chasing[0]);
    if (last) words["chaserLast"] = effortText(*last, imperial);
  }
  if (const std::optional<double> rate = gapRatePerKm(thread)) {
    words["gapRate"] = rateText(*rate, imperial);
    // Given even if the point lies beyond the finish; the fact catchBefore tells the two cases
    // apart. The limit of -0.5 is the same as there and keeps the division away from zero.
    if (*rate < -0.5) words["catchIn"] = distanceText(gap / -*rate * 1000, imperial);
  }
  if (const int sitter = findSitter(); sitter >= 0) words["sitter"] = races::surname(nameOf(sitter));
}

// Seconds of gap won per kilometre ridden by the leader, negative when the chase gains: from 100
// to 94 seconds over 2 km is -3. Under 45 seconds or 200 metres of history there is no rate, as
// tiny changes would look huge.
std::optional<double> Engine::gapRatePerKm(const Thread& thread) const {
  if (thread.gaps.size() < 2) return {};
  const Thread::Gap &first = thread.gaps.front(), &last = thread.gaps.back();
  if (last.time - first.time < 45 || last.leaderM - first.leaderM < 200) return {};
  return (last.gapS - first.gapS) / ((last.leaderM - first.leaderM) / 1000);
}

// Somebody in the break who never works while others do.
int Engine::findSitter() const {
  // With fewer than three riders there can't be two who work and one who doesn't.
  if (!now_.breakaway || now_.breakaway->size() < 3) return -1;
  int sitter = -1, working = 0;
  for (const int rider : *now_.breakaway) {
    if (rider == me_) continue;
    const int turns = counters_[static_cast<std::size_t>(rider)].turns;
    if (turns == 0 && sitter < 0) sitter = rider;
    // A rider with a single turn counts neither as working nor as sitting. The first one without
    // turns is named, and only if two others have at least two each.
    working += turns > 1;
  }
  return working >= 2 ? sitter : -1;
}

// Averages over the riders with usable data only, so one without a weight or a power reading
// doesn't pull the mean down. Callers check riders, which is 0 when nobody qualified.
Engine::GroupPower Engine::breakPower() const {
  GroupPower power;
  for (const int rider : now_.breakaway.value_or(Riders{})) {
    const RiderInfo* info = infoOf(rider);
    const double watts = counters_[static_cast<std::size_t>(rider)].watts;
    if (!info || info->wkg() <= 0 || watts < 0) continue;
    ++power.riders;
    power.wkg += watts / info->kg;
    power.percentOfFtp += watts / info->ftp * 100;
  }
  if (power.riders > 0) {
    power.wkg /= power.riders;
    power.percentOfFtp /= power.riders;
  }
  return power;
}

// Bots surging in the peloton's cluster, without me_. Callers name the first of them, so the order
// within the cluster decides who that is.
Engine::Riders Engine::chasers() const {
  Riders chasing;
  if (now_.pelotonCluster < 0) return chasing;
  for (const int rider : now_.clusters[static_cast<std::size_t>(now_.pelotonCluster)]) {
    if (rider != me_ && now_.modeOf(rider) == races::BotMode::surge) chasing.push_back(rider);
  }
  return chasing;
}

int Engine::countOf(const char* archetype) const {
  if (now_.clusters.empty()) return 0;
  const auto is = [&](int rider) {
    const RiderInfo* info = infoOf(rider);
    return info && info->archetype == archetype;
  };
  return static_cast<int>(std::count_if(now_.clusters[0].begin(), now_.clusters[0].end(), is));
}

}  // namespace pv::commentary
