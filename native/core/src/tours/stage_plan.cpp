/*
 * Decides where a stage is contested: from a road summary it picks the sprint, the mountain points
 * and the time checks. scoringClimbs filters and sorts the climbs first, since both the sprint
 * search and the time checks depend on them. A time trial gets time checks alone; another stage
 * gets mountain points and perhaps a sprint, but no time checks.
 */
#include "pv/tours/stage_plan.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "pv/tours/stage_scoring.h"

namespace pv::tours {
namespace {

constexpr double gridM = 50;

// Where the road is flattest in the middle of the stage, away from climbs.
std::optional<double> findSprint(const Summary& road, const std::vector<Climb>& climbs) {
  constexpr double shortestStage = 8000, awayFromClimbs = 200, runUp = 500;
  if (road.totalDistance < shortestStage) return {};
  std::optional<double> sprint;
  double leastRise = 0;
  for (double at = std::ceil(0.35 * road.totalDistance / gridM) * gridM; at <= 0.75 * road.totalDistance;
       at += gridM) {
    const auto near = [&](const Climb& climb) {
      return climb.startDistance - awayFromClimbs <= at && at <= climb.summitDistance + awayFromClimbs;
    };
    if (std::any_of(climbs.begin(), climbs.end(), near)) continue;
    // Compares the two ends of the last 500 m, so a bump between them doesn't count.
    const double rise = std::abs(elevationAt(road, at) - elevationAt(road, at - runUp));
    // An equal rise doesn't replace the earlier point.
    if (sprint && rise >= leastRise) continue;
    sprint = at;
    leastRise = rise;
  }
  return sprint;
}

// At even distances, or on a summit nearby.
std::vector<double> placeTimeChecks(double length, const std::vector<Climb>& climbs) {
  constexpr double apart = 500;
  std::vector<double> checks;
  if (length < 2000) return checks;
  const int parts = length < 6000 ? 2 : 3;
  for (int i = 1; i < parts; ++i) {
    const double target = length * i / parts;
    double at = std::floor(target / gridM + 0.5) * gridM;
    double nearest = 0.1 * length;
    bool onSummit = false;
    for (const Climb& climb : climbs) {
      const double away = std::abs(climb.summitDistance - target);
      // A summit exactly a tenth of the length away still counts. Of two equally near, the one
      // listed first stays.
      if (away > nearest || (onSummit && away == nearest)) continue;
      nearest = away;
      onSummit = true;
      at = climb.summitDistance;
    }
    if (at > length - apart) at = std::floor((length - apart) / gridM) * gridM;
    if (at >= apart && (checks.empty() || at - checks.back() >= apart)) checks.push_back(at);
  }
  return checks;
}

}  // namespace

// Keeps climbs whose summit lies after the start and no later than the finish, and whose category
// has points in mountainPoints. The name settles equal summits, so the order of the plan is fixed.
std::vector<Climb> scoringClimbs(const Summary& road) {
  std::vector<Climb> climbs;
  for (const Climb& climb : road.climbs) {
    const bool onRoad = climb.summitDistance > 0 && climb.summitDistance <= road.totalDistance;
    if (onRoad && !mountainPoints(climb.category).empty()) climbs.push_back(climb);
  }
  std::stable_sort(climbs.begin(), climbs.end(), [](const Climb& a, const Climb& b) {
    return std::tie(a.summitDistance, a.name) < std::tie(b.summitDistance, b.name);
  });
  return climbs;
}

StagePlan planStage(const Summary& road, Raced raced) {
  StagePlan plan;
  plan.totalDistance = road.totalDistance;
  plan.elevationGain = road.elevationGain;
  plan.kind = stageKind(road.totalDistance, road.elevationGain);
  plan.timeTrial = raced == Raced::TimeTrial;
  // racedKind selects the points table later, while kind still tells what the road is like.
  plan.racedKind = plan.timeTrial ? "tt" : plan.kind;
  const std::vector<Climb> climbs = scoringClimbs(road);
  if (plan.timeTrial) {
    plan.timeChecks = placeTimeChecks(road.totalDistance, climbs);
    return plan;
  }
  plan.sprintAt = findSprint(road, climbs);
  for (const Climb& climb : climbs) {
    plan.koms.push_back({.summitDistance = climb.summitDistance,
                         .category = climb.category,
                         .name = climb.name,
                         .summitFinish = road.totalDistance - climb.summitDistance <= 300});
  }
  return plan;
}

}  // namespace pv::tours
