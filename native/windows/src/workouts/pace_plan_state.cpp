/*
 * Keeps how the rider paces each road and works out the plan of the selected one. open() reads the
 * settings, selectRoad() builds the profile, and from there updateGoalRange() and recomputePlan()
 * fill what the sheets show. followRider() runs both again when the rider or the numbers behind
 * the plan have changed. Estimates and the coach build a course of their own from the road they
 * are given, so they leave the selected plan alone.
 */
#include "workouts/pace_plan_state.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "pv/base/file.h"
#include "pv/base/text.h"
#include "toolbox/rider_file.h"

namespace pvw {

void PacePlanState::open(const std::string& folder) {
  folder_ = folder;
  readPacing();
}

void PacePlanState::readPacing() {
  keptOf_ = rider_.lastId();
  path_ = pv::joinPath(folder_, ownRiderFile("pacing.json", keptOf_));
  kept = pv::Pacing::fromJson(readRiderFileAt(path_));
  status.clear();
}

void PacePlanState::savePacing() const {
  if (!folder_.empty()) keepRiderFileAt(path_, kept.toJson().dump(2));
}

void PacePlanState::followRider() {
  const bool another = !folder_.empty() && keptOf_ != rider_.lastId();
  // Must come before paceRider(), which takes drag and rolling resistance from kept.
  if (another) readPacing();
  const pv::PaceRider now = paceRider();
  // The exchange stands first so that the new numbers are stored in any case. Another rider with
  // equal numbers still needs a new plan, as his pacing differs.
  const bool same = std::exchange(plannedFor_, now) == now && !another;
  if (same || !profile.usable()) return;
  updateGoalRange();
  recomputePlan();
}

void PacePlanState::selectRoad(const PaceRoad& chosen) {
  road = chosen.id;
  roadName = chosen.name;
  status.clear();
  sheetStatus.clear();
  profile = pv::buildCourseProfile(chosen.elevations, chosen.lengthM);
  histogram_ = pv::gradientHistogram(profile);
  updateGoalRange();
  recomputePlan();
}

const pv::RoadPacing& PacePlanState::pacing() const {
  // Only looks: a road without settings gets the defaults and no entry in kept, so viewing it adds
  // nothing to the file.
  static const pv::RoadPacing none;
  const auto found = kept.roads.find(road);
  return found == kept.roads.end() ? none : found->second;
}

void PacePlanState::updateGoalRange() {
  constexpr double easiest = 0.4, hardest = 1.3;
  powerMin = easiest * rider_.ftpW();
  powerMax = hardest * rider_.ftpW();
  fastestGoal = slowestGoal = 0;
  if (!profile.usable()) return;
  // Rounded inwards to 5 s, the step of "time-set", so both ends stay within reach: 3601.2 becomes
  // 3605, and 7203.9 becomes 7200.
  fastestGoal = std::ceil(pv::planAtEffort(profile, paceRider(), hardest).totalTime / 5) * 5;
  slowestGoal = std::floor(pv::planAtEffort(profile, paceRider(), easiest).totalTime / 5) * 5;
  // On a short road the rounded ends can meet or cross; a minute between them keeps setTime()
  // working.
  slowestGoal = std::max(slowestGoal, fastestGoal + 60);
}

void PacePlanState::recomputePlan() {
  const pv::RoadPacing& now = pacing();
  basePlan = pv::basePlanFor(now, profile, paceRider());
  plan = now.exact.empty() ? basePlan : pv::applyExactPowers(basePlan, now.exact, profile, paceRider());

  const bool byEffort = now.mode == pv::PaceMode::Effort;
  // In effort mode the time follows from the plan; otherwise it is the goal, and the power
  // follows.
  shownTime = byEffort && basePlan.valid ? basePlan.totalTime : basePlan.goal;
  shownPower =
      byEffort || !basePlan.valid ? now.effortPercent / 100 * rider_.ftpW() : basePlan.normalisedPower;

  // Rows run from mostPercent downwards, and setExact() finds its row by that order.
  int percent = pv::mostPercent;
  for (GradientRow& row : gradientRows) {
    const auto exact = now.exact.find(percent);
    const auto metres = histogram_.find(percent);
    row.percent = percent;
    row.exact = exact != now.exact.end();
    row.power = row.exact ? exact->second
                : basePlan.valid
                    ? basePlan.classPower[static_cast<std::size_t>(pv::gradientClassOf(percent / 100.0))]
                    : 0;
    row.distance = metres == histogram_.end() ? 0 : metres->second;
    --percent;
  }
}

// --- pages and rides ---

bool PacePlanState::coachOn(const std::string& id) const {
  const auto found = kept.roads.find(id);
  return found != kept.roads.end() && found->second.coach;
}

double PacePlanState::coachGoal(const std::string& id) const {
  const auto found = kept.roads.find(id);
  // A goal may still be stored after a change to effort, so the mode decides.
  return found != kept.roads.end() && found->second.mode == pv::PaceMode::Goal ? found->second.goal : 0;
}

double PacePlanState::estimateRoadTime(const PaceRoad& asked) const {
  if (asked.elevations.size() < 2 || asked.lengthM <= 0) return 0;
  const double heights = std::accumulate(asked.elevations.begin(), asked.elevations.end(), 0.0);
  // One result is kept, under everything it depends on; the sum of the heights stands for the
  // whole list. Changes below the printed digits, such as an FTP of 250.04 for 250.00, keep the
  // old estimate.
  const std::string key = pv::formatString("%s|%.1f|%.2f|%.4f|%.5f|%.0f|%zu|%.1f", asked.id.c_str(),
                                           rider_.ftpW(), rider_.systemKg(), kept.cda, kept.crr,
                                           asked.lengthM, asked.elevations.size(), heights);
  if (key == estimateKey_) return estimate_;
  estimateKey_ = key;
  const pv::CourseProfile course = pv::buildCourseProfile(asked.elevations, asked.lengthM);
  estimate_ = pv::timeAtSteadyPower(course, paceRider(), estimateShare * rider_.ftpW());
  return estimate_;
}

bool PacePlanState::startCoach(const PaceRoad& ridden, double startDistance) {
  // Stops first, so that a road without a coach doesn't keep the one of the ride before.
  coach.stop();
  if (!coachOn(ridden.id)) return false;
  const pv::RoadPacing& wanted = kept.roads[ridden.id];
  const pv::CourseProfile course = pv::buildCourseProfile(ridden.elevations, ridden.lengthM);
  const pv::PacePlan base = pv::basePlanFor(wanted, course, paceRider());
  coach.start(pv::applyExactPowers(base, wanted.exact, course, paceRider()), startDistance);
  return coach.active();
}

}  // namespace pvw
