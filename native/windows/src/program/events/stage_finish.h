#pragma once
#include <map>
#include <optional>
#include <string>

#include "pv/tours/stage_result.h"

// A tour's stage while it is ridden, and how it ends. In lists of riders the simulated ones come first, the
// rider last.
namespace pvw {

struct App;
struct RaceRide;

// Follows the stages of tours from now on: who passes which check when, and the result at the finish, which
// goes to the communities. Once at start-up.
void trackTourStages(App& app);
// The commentators have spoken of the rider's finish: what they know of the rider's moves belongs to what is
// remembered of the stage.
void rememberMoves(RaceRide& ride);
// Back on the start page after a stage: the tour opens, with the standings and the next stage.
void showTourAfterStage(App& app);

// Places along a race of raceM metres as places along the stage's plan, whose road was measured another way.
struct StageScale {
  double startM = 0;  // of the race's start line along the route
  double factor = 1;

  StageScale(double planM, double raceM, double startsAtM);
  std::optional<double> place(std::optional<double> routeM) const;
};

// What the rider reads at the finish.
struct StageLines {
  std::string stage, time, jerseys;
};
struct StageOutcome {
  int stage = 0;  // from 0
  const pv::tours::StageResult& result;
  const std::map<std::string, std::string>& leaders;  // of each classification after it
  const std::map<std::string, std::string>& names;    // of riders, by id
};
StageLines stageLines(const StageOutcome& outcome);

}  // namespace pvw
