#pragma once
#include <optional>
#include <string>
#include <vector>

#include "pv/races/groups.h"
#include "pv/tours/stage_plan.h"
#include "ride/ride_hud.h"

namespace pvw {

class TimeChecks;

// One second of a race. Metres from its start line; the simulated riders come first, the rider last.
struct RaceMoment {
  double clock = 0;                // of the race, seconds
  pv::races::Positions positions;  // none: not on the road yet, or any more
  double riderM = 0;               // also beyond the finish
  double lengthM = 0;              // of the race
};

// What the ride screen says about a race: how far it still is, who rides together, and where the rider is. Texts
// change once a second and stay in between.
class RaceHud {
 public:
  struct Setup {
    std::vector<std::string> names;  // of the simulated riders
    std::string myName;              // "" for "You"
    std::optional<pv::tours::StagePlan> plan;
    double routeM = 0;                 // of the road as it is ridden; the plan's is a little different
    pv::races::JerseyHolders jerseys;  // in a tour
    pv::races::GcTimes gcTimes;        // empty without one
    bool timeTrial = false;
  };
  explicit RaceHud(Setup setup);

  // checks: of a time trial, else null.
  void update(const RaceMoment& moment, const TimeChecks* checks, bool imperial);
  void show(HudRace& hud) const;
  bool shown = false;  // there is something to say; cleared at the finish

 private:
  void writeMark(double planM, bool imperial);
  void writeGroups(const RaceMoment& moment);
  void writeRows(const std::vector<pv::races::RaceGroup>& groups,
                 const std::vector<pv::races::GroupLabel>& labels);
  void writeVirtualGc(const pv::races::VirtualGc& gc);
  void writePosition(const std::vector<pv::races::RaceGroup>& groups);
  int rider() const { return static_cast<int>(setup_.names.size()) - 1; }
  const std::string& nameOf(int index) const { return setup_.names[static_cast<std::size_t>(index)]; }
  std::string labelOf(const pv::races::RaceGroup& group) const;

  Setup setup_;
  std::vector<std::string> displayNames_;  // with the rider's own
  double scale_ = 1;                       // metres of the plan for one of the road
  pv::races::GapTracker gaps_;
  std::string toGo_, mark_, virtualGc_, position_;
  std::vector<std::string> checkLines_;
  std::vector<RaceRow> rows_;
};

}  // namespace pvw
