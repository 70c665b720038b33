#pragma once
#include <array>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "platform/dialogs.h"
#include "pv/training/pace_coach.h"
#include "pv/training/pacing.h"
#include "rider/rider.h"

namespace pvw {

struct Click;

// A road as the pages and the ride know it.
struct PaceRoad {
  std::string id, name;
  std::span<const float> elevations;  // evenly spaced from start to finish
  double lengthM = 0;
};

// The rider's own power at a whole percent, or the plan's.
struct GradientRow {
  int percent = 0;
  bool exact = false;
  double power = 0;
  double distance = 0;  // metres of the road
};

// How the rider wants to pace roads, the plan of the road whose sheet is open, and the coach of the ride. The
// program has one. Main thread.
class PacePlanState {
 public:
  explicit PacePlanState(const Rider& whose) : rider_(whose) {}

  platform::DialogOwner dialogs;

  // Reads pacing.json there and writes it after every change. Without a folder nothing is kept.
  void open(const std::string& folder);
  void followRider();  // once a frame: the plan is for the rider's numbers
  std::vector<Click> clicks();

  // --- the sheet's road ---
  void selectRoad(const PaceRoad& road);
  const pv::RoadPacing& pacing() const;

  // --- any road, for its page ---
  bool coachOn(const std::string& road) const;
  double coachGoal(const std::string& road) const;      // seconds; 0 when the rider has set none
  static constexpr double estimateShare = 0.75;         // of the FTP
  double estimateRoadTime(const PaceRoad& road) const;  // at a steady effort; 0 without a profile

  // --- the ride ---
  bool startCoach(const PaceRoad& road, double startDistance);  // false: the rider wants none here
  pv::PaceCoach coach;

  // --- what the sheets show ---
  pv::Pacing kept;
  std::string road, roadName;
  pv::CourseProfile profile;
  std::string insteadOfProfile;             // what stands there while it can't be used
  pv::PacePlan plan, basePlan;              // with and without the rider's exact powers
  double shownTime = 0, shownPower = 0;     // one was set by the rider, the other follows
  double fastestGoal = 0, slowestGoal = 0;  // seconds
  double powerMin = 0, powerMax = 0;        // watts
  std::array<GradientRow, pv::mostPercent - pv::leastPercent + 1> gradientRows;  // the steepest climb first
  std::string status;       // about drag and rolling resistance
  std::string sheetStatus;  // about the race-day sheet

 private:
  pv::PaceRider paceRider() const { return {rider_.ftpW(), rider_.systemKg(), kept.crr, kept.cda}; }
  void updateGoalRange();
  void recomputePlan();
  void readPacing();
  void savePacing() const;
  enum class Then { Nothing, Recompute, Save, Both };
  Then setDrag(double& value, double typed, double perUnit, double low, double high);
  Then useStandardDrag();
  bool setTime(pv::RoadPacing& pacing, double seconds) const;  // false: this road has no range of times
  void setPower(pv::RoadPacing& pacing, double watts) const;
  Then setExact(int percent, double step);
  Then fitFromRide();
  void writeRacePlanSheet();

  const Rider& rider_;
  std::string folder_;
  std::string keptOf_, path_;        // each rider of this PC has his own
  pv::PaceRider plannedFor_;         // with these numbers
  std::map<int, double> histogram_;  // of the sheet's road
  // Of the last road that was asked for.
  mutable std::string estimateKey_;
  mutable double estimate_ = 0;
};

}  // namespace pvw
