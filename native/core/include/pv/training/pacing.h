#pragma once
#include <map>
#include <string>
#include <string_view>

#include "pv/base/json.h"
#include "pv/training/pace_plan.h"

// What a rider has chosen for pacing: pacing.json.
namespace pv {

enum class PaceMode {
  Goal,    // a finish time was given
  Effort,  // a share of the FTP
};

inline constexpr double mostExactPower = 2000;  // watts

// One road.
struct RoadPacing {
  PaceMode mode = PaceMode::Goal;
  double goal = 0;  // seconds; 0: the rider has set none, and suggestedGoal holds
  double effortPercent = 80;
  bool coach = false;
  ExactPowers exact = {};
};

struct Pacing {
  double cda = 0.32, crr = 0.004;
  bool fitted = false;                      // measured from a ride
  std::string fitName;                      // its file
  std::map<std::string, RoadPacing> roads;  // by id

  Json toJson() const;
  static Pacing fromJson(const Json& document);  // what breaks its rule reads as the default
};

double suggestedGoal(const CourseProfile& profile, const PaceRider& rider);  // seconds

// The plan that the rider's choices ask for, before any exact powers.
PacePlan basePlanFor(const RoadPacing& pacing, const CourseProfile& profile, const PaceRider& rider);

// "+8 % 320 W  ·  +7 % 300 W": the exact powers of one class of slope, the steepest first.
std::string exactPowersText(const ExactPowers& exact, int gradientClass);

// One page for race day, to be read in a browser and printed.
struct RacePlanPage {
  std::string_view roadName;
  PaceRider rider;
  bool measured = false;  // drag and rolling resistance
  bool imperial = false;
};
std::string racePlanHtml(const PacePlan& plan, const RacePlanPage& page);

}  // namespace pv
