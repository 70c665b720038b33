#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "pv/commentary/memory.h"
#include "pv/tours/stage_result.h"
#include "pv/tours/stage_tracker.h"

namespace pv::races {
class RaceBots;
struct Persona;
}  // namespace pv::races

// A tour's stage while it is ridden, and how it ends. In lists of riders the simulated ones come first, the
// rider last.
namespace pvw {

// Places along a race of raceM metres as places along the stage's plan, whose road was measured another way.
struct StageScale {
  double startM = 0;  // of the race's start line along the route
  double factor = 1;

  StageScale(double planM, double raceM, double startsAtM);
  std::optional<double> place(std::optional<double> routeM) const;
};

// Who passes which check when, and the result at the finish.
class StageScoring {
 public:
  StageScoring(const pv::tours::StagePlan& plan, const pv::races::RaceBots& race);

  // Once for each second of the race. riderM: along its route; none before the rider's own start.
  void step(const pv::races::RaceBots& race, double clock, std::optional<double> riderM);
  // The rider is at the line by this clock, after so many seconds. The others are still on their way: a copy
  // of the race rides to its end.
  pv::tours::StageResult finish(const pv::races::RaceBots& race, double clock, double riderTimeS);

  const pv::tours::StageTracker& tracker() const { return tracker_; }

 private:
  void track(double clock, const std::vector<std::optional<double>>& others, std::optional<double> planM);

  pv::tours::StageTracker tracker_;
  StageScale scale_;
};

std::vector<std::string> fieldIds(const std::vector<const pv::races::Persona*>& field);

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

// The rider's own row; one without a time when there is none.
pv::tours::StageRider ownResult(const pv::tours::StageResult& result);
// Who leads which classification behind the last of these stages.
std::map<std::string, std::string> leadersAfter(const std::vector<pv::tours::StageResult>& stages);
// Of the stage, for the commentators of later ones.
pv::commentary::TourHistoryStage historyOf(const StageOutcome& outcome);

}  // namespace pvw
