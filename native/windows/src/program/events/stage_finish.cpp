#include "program/events/stage_finish.h"

#include <algorithm>
#include <cmath>

#include "platform/clock.h"
#include "program/app.h"
#include "pv/base/format.h"
#include "pv/base/ordinal.h"
#include "pv/races/bots.h"
#include "pv/races/groups.h"
#include "pv/tours/stage_scoring.h"
#include "pv/tours/standings.h"
#include "social/tours.h"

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

StageRider ownResult(const StageResult& result) {
  const auto mine = std::ranges::find(result.riders, pv::tours::riderId, &StageRider::id);
  if (mine != result.riders.end()) return *mine;
  StageRider none;
  none.id = pv::tours::riderId;
  return none;
}

double gapToWinner(const StageResult& result, const StageRider& mine) {
  const StageRider* winner = winnerOf(result);
  const double time = mine.timeS.value_or(0);
  return winner ? std::max(0.0, time - winner->timeS.value_or(time)) : 0;
}

// --- the stage that is ridden ---

struct Stage {
  App& app;
  RaceRide& ride;
  pv::races::RaceBots& race;
  const TourStageJoin& join;
  StageScale scale;

  // routeM: the rider's own place; none before their start in a time trial.
  void step(double clock, const std::vector<std::optional<double>>& others,
            std::optional<double> planM) const {
    Times places;
    for (const auto& routeM : others) places.push_back(scale.place(routeM));
    places.push_back(planM);
    ride.tracker->step(clock, places);
  }
};

std::optional<Stage> currentStage(App& app) {
  RaceRide& ride = app.raceRide;
  pv::races::RaceBots* race = app.company.bots.get();
  if (!ride.stage || !race) return {};
  if (!ride.tracker)
    ride.tracker = std::make_unique<pv::tours::StageTracker>(ride.stage->plan,
                                                             static_cast<int>(race->personas().size()) + 1);
  const StageScale scale(ride.stage->plan.totalDistance, race->sim().finishDistance, race->startOffsetM());
  return Stage{app, ride, *race, *ride.stage, scale};
}

void trackStage(App& app, double clock) {
  const std::optional<Stage> stage = currentStage(app);
  if (!stage || stage->ride.stageDone) return;
  const bool started = !stage->join.plan.timeTrial || clock >= stage->ride.riderStartOffset;
  stage->step(clock, stage->race.positions(),
              started ? stage->scale.place(stage->race.onRoute(app.rideState.distanceM)) : std::nullopt);
}

// When the others will come to the line. On the screen they are still on their way: a copy of the race rides to
// its end.
Times letFieldFinish(const Stage& stage, double clock) {
  constexpr double longestWait = 14400;
  const double lineM = stage.join.plan.totalDistance;
  pv::races::RaceBots rest = stage.race;
  stage.step(clock, rest.positions(), lineM);
  rest.runToEnd(clock + longestWait, [&](double now, const std::vector<std::optional<double>>& positions) {
    if (now > clock) stage.step(now, positions, lineM);
  });
  Times times = rest.finishTimes();
  times.push_back(clock - stage.ride.riderStartOffset);
  return times;
}

std::vector<std::string> fieldIds(const pv::races::RaceBots& race) {
  std::vector<std::string> ids;
  for (const pv::races::Persona* rider : race.personas()) ids.push_back(rider->id);
  ids.emplace_back(pv::tours::riderId);
  return ids;
}

std::map<std::string, std::string> leadersAfter(const Stage& stage, const StageResult& result) {
  std::vector<StageResult> all = stage.join.earlier;
  all.push_back(result);
  const pv::tours::TourStandings standings = computeStandings(all);
  std::map<std::string, std::string> leaders;
  for (const std::string& kind : pv::races::jerseyKinds())
    if (const std::vector<std::string> ids = boardIds(standings, kind); !ids.empty())
      leaders[kind] = ids.front();
  return leaders;
}

void report(const Stage& stage, const StageResult& result, const std::vector<std::string>& ids) {
  reportTourStage(stage.app.socialScreens,
                  {.tourId = stage.join.tourId,
                   .stage = stage.join.stage,
                   .category = stage.join.category,
                   .rider = ownResult(result),
                   .field = result,
                   .checks = {.positions = stage.join.plan.timeChecks,
                              .riderIds = ids,
                              .times = stage.ride.tracker->timeCheckTimes(stage.ride.startOffsets)}});
}

void remember(const Stage& stage, const StageOutcome& outcome) {
  const StageRider mine = ownResult(outcome.result);
  const StageRider* winner = winnerOf(outcome.result);
  pv::commentary::TourHistoryStage history;
  history.tour = stage.join.tourId;
  history.stage = stage.join.stage;
  history.world = stage.join.world;
  history.place = mine.place;
  history.of = static_cast<int>(outcome.result.riders.size());
  history.gapS = gapToWinner(outcome.result, mine);
  history.timeS = mine.timeS.value_or(0);
  for (const std::string& kind : pv::races::jerseyKinds())
    if (const auto leader = outcome.leaders.find(kind);
        leader != outcome.leaders.end() && leader->second == pv::tours::riderId)
      history.jerseys.push_back(kind);
  if (winner) history.winner = nameOf(outcome, winner->id);
  history.at = static_cast<double>(platform::nowMs()) / 1000;
  stage.ride.commentary.appendTourHistory(std::move(history));
}

void finishStage(App& app) {
  const std::optional<Stage> stage = currentStage(app);
  if (!stage) return;
  const Times times = letFieldFinish(*stage, stage->ride.finishedAt);
  const std::vector<std::string> ids = fieldIds(stage->race);
  const StageResult result = scoreStage(*stage->ride.tracker, ids, times);
  report(*stage, result, ids);

  std::map<std::string, std::string> names = {{pv::tours::riderId, "You"}};
  for (const pv::races::Persona* rider : stage->race.personas()) names[rider->id] = rider->name;
  const std::map<std::string, std::string> leaders = leadersAfter(*stage, result);
  const StageOutcome outcome{stage->join.stage, result, leaders, names};
  if (const int place = ownResult(result).place; place > 0) stage->ride.finish->place = place;
  const StageLines lines = stageLines(outcome);
  stage->ride.result = RideBanner{.title = lines.stage, .detail = lines.time, .note = lines.jerseys};
  remember(*stage, outcome);
  app.log.event("tour-stage", pv::Json::object()
                                  .set("tour", stage->join.tourId)
                                  .set("stage", stage->join.stage)
                                  .set("place", ownResult(result).place)
                                  .set("s", std::round(times.back().value_or(0))));
}

}  // namespace

StageScale::StageScale(double planM, double raceM, double startsAtM)
    : startM(startsAtM), factor(raceM > 0 ? planM / raceM : 1) {}

std::optional<double> StageScale::place(std::optional<double> routeM) const {
  if (!routeM) return {};
  return std::max(*routeM - startM, 0.0) * factor;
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

void rememberMoves(RaceRide& ride) {
  std::vector<pv::commentary::TourHistoryStage> stages = ride.commentary.tourHistory();
  const auto stage = std::ranges::find_if(stages, [&](const pv::commentary::TourHistoryStage& past) {
    return past.tour == ride.stage->tourId && past.stage == ride.stage->stage;
  });
  if (stage == stages.end()) return;
  stage->moves = ride.commentary.engine()->moves();
  stage->efforts = ride.commentary.engine()->efforts();
  ride.commentary.appendTourHistory(std::move(*stage));
}

void showTourAfterStage(App& app) {
  const RaceRide& ride = app.raceRide;
  if (!ride.stage || !ride.stageDone || !app.run.uiOn || app.run.quitRequested) return;
  app.socialScreens.handleAction(app.ui, {.kind = Action::Tour, .text = "open", .text2 = ride.stage->tourId});
  app.ui.openSheet(Sheet::TourDetail);
}

void trackTourStages(App& app) {
  app.raceRide.trackStage = [&app](double clock) { trackStage(app, clock); };
  app.raceRide.finishStage = [&app] { finishStage(app); };
}

}  // namespace pvw
