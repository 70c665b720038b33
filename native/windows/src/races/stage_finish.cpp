#include "races/stage_finish.h"

#include <algorithm>

#include "pv/base/format.h"
#include "pv/base/ordinal.h"
#include "pv/races/bots.h"
#include "pv/races/groups.h"
#include "pv/tours/stage_scoring.h"
#include "pv/tours/standings.h"

namespace pvw {
namespace {

using pv::tours::StageResult;
using pv::tours::StageRider;
using pv::tours::Times;

std::string_view jerseyName(std::string_view kind) {
  constexpr std::pair<std::string_view, std::string_view> names[] = {
      {"gc", "Yellow"}, {"points", "Green"}, {"kom", "Polka dot"}, {"combative", "Red"}};
  for (const auto& [id, name] : names)
    if (id == kind) return name;
  return kind;
}

std::string nameOf(const StageOutcome& outcome, const std::string& id) {
  const auto name = outcome.names.find(id);
  return name == outcome.names.end() ? id : name->second;
}

// None when nobody finished.
const StageRider* winnerOf(const StageResult& result) {
  const auto winner = std::ranges::find(result.riders, 1, &StageRider::place);
  return winner == result.riders.end() ? nullptr : &*winner;
}

double gapToWinner(const StageResult& result, const StageRider& mine) {
  const StageRider* winner = winnerOf(result);
  const double time = mine.timeS.value_or(0);
  return winner ? std::max(0.0, time - winner->timeS.value_or(time)) : 0;
}

}  // namespace

StageScale::StageScale(double planM, double raceM, double startsAtM)
    : startM(startsAtM), factor(raceM > 0 ? planM / raceM : 1) {}

std::optional<double> StageScale::place(std::optional<double> routeM) const {
  if (!routeM) return {};
  return std::max(*routeM - startM, 0.0) * factor;
}

StageScoring::StageScoring(const pv::tours::StagePlan& plan, const pv::races::RaceBots& race)
    : tracker_(plan, static_cast<int>(race.personas().size()) + 1),
      scale_(plan.totalDistance, race.sim().finishDistance, race.startOffsetM()) {}

void StageScoring::track(double clock, const Times& others, std::optional<double> planM) {
  Times places;
  for (const auto& routeM : others) places.push_back(scale_.place(routeM));
  places.push_back(planM);
  tracker_.step(clock, places);
}

void StageScoring::step(const pv::races::RaceBots& race, double clock, std::optional<double> riderM) {
  track(clock, race.positions(), scale_.place(riderM));
}

StageResult StageScoring::finish(const pv::races::RaceBots& race, double clock, double riderTimeS) {
  constexpr double longestWait = 14400;
  const double lineM = tracker_.plan().totalDistance;
  pv::races::RaceBots rest = race;
  track(clock, rest.positions(), lineM);
  rest.runToEnd(clock + longestWait, [&](double now, const Times& positions) {
    if (now > clock) track(now, positions, lineM);
  });
  Times times = rest.finishTimes();
  times.push_back(riderTimeS);
  return scoreStage(tracker_, fieldIds(race.personas()), times);
}

std::vector<std::string> fieldIds(const std::vector<const pv::races::Persona*>& field) {
  std::vector<std::string> ids;
  for (const pv::races::Persona* rider : field) ids.push_back(rider->id);
  ids.emplace_back(pv::tours::riderId);
  return ids;
}

StageRider ownResult(const StageResult& result) {
  const auto mine = std::ranges::find(result.riders, pv::tours::riderId, &StageRider::id);
  if (mine != result.riders.end()) return *mine;
  StageRider none;
  none.id = pv::tours::riderId;
  return none;
}

std::map<std::string, std::string> leadersAfter(const std::vector<StageResult>& stages) {
  const pv::tours::TourStandings standings = computeStandings(stages);
  std::map<std::string, std::string> leaders;
  for (const std::string& kind : pv::races::jerseyKinds())
    if (const std::vector<std::string> ids = boardIds(standings, kind); !ids.empty())
      leaders[kind] = ids.front();
  return leaders;
}

StageLines stageLines(const StageOutcome& outcome) {
  const StageRider mine = ownResult(outcome.result);
  StageLines lines;
  lines.stage =
      "Stage " + std::to_string(outcome.stage + 1) + " · " +
      (mine.place < 1 ? "finished"
                      : pv::ordinalText(mine.place) + " of " + std::to_string(outcome.result.riders.size()));

  const double gap = gapToWinner(outcome.result, mine);
  const StageRider* winner = winnerOf(outcome.result);
  lines.time = pv::clockTextRounded(mine.timeS.value_or(0)) + "  ·  ";
  if (gap >= 0.5 && winner)
    lines.time += "+" + pv::clockTextRounded(gap) + " on " + nameOf(outcome, winner->id);
  else
    lines.time += mine.place == 1 ? "stage winner" : "same time";
  if (outcome.result.combative)
    lines.time += "  ·  most combative: " + nameOf(outcome, *outcome.result.combative);

  for (const std::string& kind : pv::races::jerseyKinds()) {
    const auto leader = outcome.leaders.find(kind);
    if (leader == outcome.leaders.end()) continue;
    if (!lines.jerseys.empty()) lines.jerseys += "  ·  ";
    lines.jerseys += std::string(jerseyName(kind)) + ": " + nameOf(outcome, leader->second);
  }
  return lines;
}

pv::commentary::TourHistoryStage historyOf(const StageOutcome& outcome) {
  const StageRider mine = ownResult(outcome.result);
  pv::commentary::TourHistoryStage history;
  history.stage = outcome.stage;
  history.place = mine.place;
  history.of = static_cast<int>(outcome.result.riders.size());
  history.gapS = gapToWinner(outcome.result, mine);
  history.timeS = mine.timeS.value_or(0);
  for (const std::string& kind : pv::races::jerseyKinds())
    if (const auto leader = outcome.leaders.find(kind);
        leader != outcome.leaders.end() && leader->second == pv::tours::riderId)
      history.jerseys.push_back(kind);
  if (const StageRider* winner = winnerOf(outcome.result)) history.winner = nameOf(outcome, winner->id);
  return history;
}

}  // namespace pvw
