/*
 * Works out the facts that conditions test and the words that fill the gaps in a text. raceFacts
 * computes from the moment, the setup and the route, with helpers for the tour and the road adding
 * to the same Facts. raceWords reads most of its numbers back from now_.facts, so those must be
 * stored there before it runs. Many words, such as the gap or the climb's name, are set only when
 * there is something to tell.
 */
#include <algorithm>
#include <cmath>

#include "pv/commentary/engine.h"
#include "pv/commentary/words.h"

// What may be said of the race as a whole.
namespace pv::commentary {
namespace {

// Picks the nearest start beyond the given point, whatever the order of the list. A climb that
// starts exactly there is not next. The result points into the list, which addRoadWords uses to
// get an index.
const Climb* nextClimb(const std::vector<Climb>& climbs, double from) {
  const Climb* next = nullptr;
  for (const Climb& climb : climbs) {
    if (climb.startM > from && (!next || climb.startM < next->startM)) next = &climb;
  }
  return next;
}

// How the rider rides: in front, in the bunch, alone.
std::string placeInTheRace(const races::RaceGroup& group, bool first) {
  // The order matters: a lone leader is "alone" even when his group is a break, while a lone rider
  // in a chase group is still "chase".
  const bool alone = group.riderCount == 1;
  if (alone && first) return "alone";
  if (group.kind == "break" || group.kind == "head") return "front";
  if (group.kind == "chase" || group.kind == "peloton") return group.kind;
  return alone ? "alone" : "behind";
}

const char* phaseAt(double share) {
  // In a 60 km race the phases change at 15, 36 and 54 km.
  return share < 0.25 ? "early" : share < 0.6 ? "mid" : share < 0.9 ? "late" : "final";
}

}  // namespace

Facts Engine::raceFacts() const {
  const double length = setup_.route.lengthM;
  // Measured at the user while he has a position, else at the leader, else at the start.
  const double at = now_.myM ? *now_.myM : now_.leaderM.value_or(0);
  Facts facts;
  facts["phase"] = phaseAt(length > 0 ? at / length : 0);
  facts["imperial"] = setup_.imperial;
  addTourFacts(facts);
  // Tags of the place become facts of their own; one that shares its name with a fact set further
  // down is overwritten.
  for (const std::string& tag : placeTags_) facts[tag] = true;
  facts["finished"] = anyFinished();
  const bool hasBreak = !anyFinished() && now_.groups.size() >= 2 && now_.groups[0].kind == "break";
  facts["hasBreak"] = hasBreak;
  // Size and gap are set to 0 without a break, not left out, because a condition on a missing fact
  // never holds.
  facts["breakSize"] = hasBreak ? double(now_.groups[0].riderCount) : 0.0;
  facts["gapS"] = hasBreak ? now_.pelotonGapS() : 0.0;
  const races::RaceGroup* mine =
      now_.myGroup < 0 ? nullptr : &now_.groups[static_cast<std::size_t>(now_.myGroup)];
  facts["meGroup"] = mine ? placeInTheRace(*mine, now_.myGroup == 0) : "none";
  facts["meSize"] = mine ? double(mine->riderCount) : 0.0;
  facts["groups"] = double(now_.groups.size());
  addRoadFacts(facts, at);
  facts["togoM"] = length - at;
  facts["named"] = setup_.myName.has_value();
  return facts;
}

void Engine::addTourFacts(Facts& facts) const {
  const std::optional<TourContext>& tour = setup_.tour;
  facts["tour"] = tour.has_value();
  facts["stage"] = tour ? double(tour->stage) : 0.0;
  facts["lastStage"] = tour && tour->stages == tour->stage;
  facts["firstStage"] = tour && tour->stage == 1;
  facts["hasHistory"] = !setup_.tourHistory.empty();
  const TourHistoryStage* last = setup_.tourHistory.empty() ? nullptr : &setup_.tourHistory.back();
  // History counts stages from 0, the tour from 1. On stage 5 the stage before has number 3, which
  // is 5 - 2. If the newest entry is any other stage, there is no last stage to speak of.
  if (!tour || (last && last->stage != tour->stage - 2)) last = nullptr;
  facts["hasLastStage"] = last != nullptr;
  facts["lastPlace"] = last ? double(last->place) : 0.0;
  facts["lastMoves"] = last ? double(last->moves.size()) : 0.0;
  facts["toursRidden"] = double(setup_.toursRidden);
  facts["gcPlace"] = tour ? double(tour->gcPlace) : 0.0;
  facts["meLeads"] = tour && tour->gcPlace == 1;
  // The leaders map a jersey to the index of the rider who holds it.
  const auto isMine = [&](const auto& jersey) { return jersey.second == me_; };
  facts["meJersey"] = tour && std::any_of(tour->leaders.begin(), tour->leaders.end(), isMine);
  const auto leader = tour ? tour->leaders.find("gc") : races::JerseyHolders::const_iterator();
  // Without a tour the iterator is only a default one, and the check in front keeps it from being
  // compared.
  facts["wearsYellow"] = tour && leader != tour->leaders.end() && leader->second == me_;
}

void Engine::addRoadFacts(Facts& facts, double at) const {
  const RouteInfo& route = setup_.route;
  facts["onClimb"] = false;
  for (const Climb& climb : climbs_) {
    // The top itself is no longer on the climb: the end is excluded, the start included.
    if (at < climb.startM || at >= climb.endM) continue;
    facts["onClimb"] = true;
    // If climbs overlap, the later one in the list wins, and without a name it must not keep the
    // name of the one before.
    facts.erase("climbName");
    if (climb.name) facts["climbName"] = *climb.name;
    facts["climbLeftM"] = climb.endM - at;
    facts["climbCat"] = climb.category.value_or("");
  }
  // A climb may begin with a kilometre that hardly rises.
  const auto slopeAt = [&](double x) { return (route.heightAt(x + 100) - route.heightAt(x - 100)) / 2; };
  // slopeAt takes the rise over 200 m and halves it, which gives per cent: 8 m of rise is 4.
  facts["uphill"] = isTrue(facts, "onClimb") && slopeAt(at) >= 2;
  const Climb* next = nextClimb(climbs_, at);
  facts["climbAhead"] = next && next->startM - at < 12000;
  facts["climbs"] = double(climbs_.size());
  // Relies on the last climb in the list being the last on the road; it may end up to 300 m before
  // the line.
  facts["summitFinish"] = !climbs_.empty() && route.lengthM - climbs_.back().endM <= 300;

  const double far = std::min(at + 1000, route.lengthM);
  // The stretch is cut off at the finish, and at the line itself it has no length, hence the check
  // before dividing.
  const double grade = far > at ? (route.heightAt(far) - route.heightAt(at)) / (far - at) * 100 : 0;
  // Rounded to a tenth for telling: 4.26 becomes 4.3. The choice of roadAhead below uses the
  // unrounded grade, so 2.97 reads as 3.0 but isn't "up".
  facts["aheadGrade"] = std::floor(grade * 10 + 0.5) / 10;
  bool flat = true;  // up and down again is not
  for (double x = at; x <= far; x += 100) flat &= std::abs(slopeAt(x)) < 2;
  facts["roadAhead"] = grade >= 3 ? "up" : grade <= -3 ? "down" : flat ? "flat" : "rolling";
  facts["cobbled"] = !route.cobbles.empty();
  // A sector he is riding on counts as well, since only its end has to lie ahead.
  facts["cobblesAhead"] = std::any_of(route.cobbles.begin(), route.cobbles.end(), [&](const auto& sector) {
    return sector.second > at && sector.first - at < 5000;
  });
}

Words Engine::raceWords() const {
  const Facts& facts = now_.facts;
  const auto countWord = [&](const char* fact) {
    return numberWord(static_cast<int>(numberOf(facts, fact)));
  };
  Words words;
  // Set first, because the winner below and lastWinner in addTourWords read it back.
  words["me"] = setup_.myName ? races::surname(*setup_.myName) : "our rider";
  words["togo"] = distanceText(numberOf(facts, "togoM"), setup_.imperial);
  if (anyFinished()) {
    // finishOrder_ may only be indexed once somebody has finished.
    words["winner"] = finishOrder_[0] == me_ ? words["me"] : races::surname(nameOf(finishOrder_[0]));
    words["finished"] = numberWord(static_cast<int>(finishOrder_.size()));
  }
  if (isTrue(facts, "hasBreak")) {
    words["gap"] = durationText(numberOf(facts, "gapS"));
    words["size"] = countWord("breakSize");
  }
  if (now_.peloton >= 0)
    words["pelotonSize"] = numberWord(now_.groups[static_cast<std::size_t>(now_.peloton)].riderCount);
  if (now_.myGroup >= 0) words["meSize"] = countWord("meSize");
  words["region"] = region_;
  words["event"] = event_;
  words["world"] = setup_.world;
  addTourWords(words);
  addRoadWords(words);
  return words;
}

void Engine::addTourWords(Words& words) const {
  if (setup_.tour) {
    const TourContext& tour = *setup_.tour;
    words["tour"] = tour.name;
    words["stage"] = numberWord(tour.stage);
    words["stageOrd"] = ordinal(tour.stage);
    words["stages"] = numberWord(tour.stages);
    // Stages still to come after this one: on stage 18 of 21 that is 3.
    words["left"] = numberWord(tour.stages - tour.stage);
    if (tour.leader) words["leader"] = *tour.leader;
    if (tour.gcPlace > 0) words["gcPlace"] = ordinal(tour.gcPlace);
    if (tour.gcGapS > 0) words["gcGap"] = durationText(tour.gcGapS);
  }
  if (setup_.toursRidden >= 1) words["toursRidden"] = numberWord(setup_.toursRidden);
  const std::vector<TourHistoryStage>& history = setup_.tourHistory;
  if (history.empty()) return;
  words["stagesRidden"] = numberWord(static_cast<int>(history.size()));
  // The fact has already checked that the newest entry is the stage just before this one, so
  // history.back() can be used here.
  if (isTrue(now_.facts, "hasLastStage")) {
    const TourHistoryStage& last = history.back();
    words["lastPlace"] = ordinal(last.place);
    words["lastWinner"] = last.place == 1 ? words["me"] : last.winner.value_or("");
    if (last.gapS > 0) words["lastGap"] = durationText(last.gapS);
    if (!last.moves.empty()) {
      // The first move that isn't a drop is preferred; if he was only dropped, that is what gets
      // told.
      const auto good = std::find_if(last.moves.begin(), last.moves.end(),
                                     [](const Move& move) { return move.kind != "dropped"; });
      words["lastMove"] = moveText(good == last.moves.end() ? last.moves[0] : *good, setup_.imperial);
    }
  }
  const TourHistoryStage* best = nullptr;
  for (const TourHistoryStage& stage : history) {
    // A place of 0 doesn't count as a result. Of equal places the earlier stage is kept.
    if (stage.place > 0 && (!best || stage.place < best->place)) best = &stage;
  }
  if (!best) return;
  words["bestPlace"] = ordinal(best->place);
  // Stages in the history start at 0, so number 3 is spoken of as the fourth.
  words["bestStage"] = numberWord(best->stage + 1);
}

void Engine::addRoadWords(Words& words) const {
  const Facts& facts = now_.facts;
  if (isTrue(facts, "onClimb")) {
    words["climbLeft"] = distanceText(numberOf(facts, "climbLeftM"), setup_.imperial);
    if (const auto name = facts.find("climbName"); name != facts.end())
      words["climb"] = std::get<std::string>(name->second);
  }
  // Without a position of his own, the way to the next climb is measured from the start.
  const double from = now_.myM.value_or(0);
  if (const Climb* next = nextClimb(climbs_, from)) {
    words["nextIn"] = distanceText(next->startM - from, setup_.imperial);
    // nextClimb returned a pointer into climbs_, so the difference is the climb's index.
    const Words climb = climbWords(static_cast<int>(next - climbs_.data()));
    // The next climb's words get names of their own, as "climb" already means the one being
    // ridden.
    const std::pair<const char*, const char*> names[] = {{"length", "nextLength"},
                                                         {"grade", "nextGrade"},
                                                         {"climb", "nextClimb"},
                                                         {"category", "nextCategory"}};
    for (const auto& [word, nextWord] : names) {
      // What climbWords leaves out, such as a missing name, stays out here too.
      if (const auto found = climb.find(word); found != climb.end()) words[nextWord] = found->second;
    }
  }
  words["aheadGrade"] = percentText(numberOf(facts, "aheadGrade"));
  words["climbCount"] = numberWord(static_cast<int>(climbs_.size()));
}

}  // namespace pv::commentary
