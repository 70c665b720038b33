/*
 * Turns a tracked stage and its finish times into places, times, points and the combative rider.
 * scoreStage sorts the riders once, scores the finish, adds sprint and mountain points from the
 * tracker's crossings, and then emits riders in finishing order. It reads the crossings by index,
 * so it must count checks in the same order as StageTracker: the sprint first, then the mountain
 * points. Rider numbers index all the lists.
 */
#include "pv/tours/stage_scoring.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace pv::tours {
namespace {

constexpr std::size_t scoredPlaces = 15;
using Points = std::array<int, scoredPlaces>;
constexpr Points flatFinish = {50, 30, 20, 18, 16, 14, 12, 10, 8, 7, 6, 5, 4, 3, 2};
constexpr Points hillyFinish = {30, 25, 22, 19, 17, 15, 13, 11, 9, 7, 6, 5, 4, 3, 2};
constexpr Points otherPoints = {20, 17, 15, 13, 11, 10, 9, 8,
                                7,  6,  5,  4,  3,  2,  1};  // mountains, time trials, sprints
constexpr std::array bonuses = {10, 6, 4};                   // seconds
constexpr double sameTimeS = 3, leastFrontS = 30;

// A kind not named here gets the hilly table.
const Points& finishPoints(const std::string& kind) {
  if (kind == "flat") return flatFinish;
  return kind == "mountain" || kind == "tt" ? otherPoints : hillyFinish;
}

// Places past the end of the table score 0, so callers can pass any number of riders.
int pointsFor(std::size_t place, std::span<const int> points) {  // from 0
  return place < points.size() ? points[place] : 0;
}

}  // namespace

// The tables are static because the returned span only points at them. An unknown category gives
// an empty span, by which scoringClimbs drops such climbs.
std::span<const int> mountainPoints(std::string_view category) {
  static constexpr int highest[] = {20, 15, 12, 10, 8, 6, 4, 2};
  static constexpr int first[] = {10, 8, 6, 4, 2, 1};
  static constexpr int second[] = {5, 3, 2, 1};
  static constexpr int third[] = {2, 1};
  static constexpr int fourth[] = {1};
  if (category == "HC") return highest;
  if (category == "Cat 1") return first;
  if (category == "Cat 2") return second;
  if (category == "Cat 3") return third;
  return category == "Cat 4" ? std::span<const int>(fourth) : std::span<const int>();
}

StageResult scoreStage(const StageTracker& tracker, const std::vector<std::string>& riderIds,
                       const Times& finishTimes) {
  const StagePlan& plan = tracker.plan();
  const auto count = static_cast<std::size_t>(tracker.riderCount());
  const auto timeOf = [&](std::size_t rider) { return *finishTimes[rider]; };
  // A missing time or one of 0 or less means not finished. It must be asked before timeOf, which
  // reads the time unchecked.
  const auto finished = [&](std::size_t rider) {
    return rider < finishTimes.size() && finishTimes[rider] && timeOf(rider) > 0;
  };

  std::vector<std::size_t> order(count);
  std::iota(order.begin(), order.end(), 0);
  // Finishers come first by time, the rest after them. Equal riders keep the order of their
  // numbers, yet still get different places.
  std::stable_sort(order.begin(), order.end(), [&](std::size_t a, std::size_t b) {
    if (!finished(a) || !finished(b)) return finished(a) && !finished(b);
    return timeOf(a) < timeOf(b);
  });

  std::vector<StageRider> riders(count);
  double groupTime = 0, timeBefore = 0;
  for (std::size_t place = 0; place < count && finished(order[place]); ++place) {
    const double time = timeOf(order[place]);
    // Who finishes in one long line has the time of its first rider.
    if (plan.timeTrial || place == 0 || time - timeBefore >= sameTimeS) groupTime = time;
    timeBefore = time;
    StageRider& rider = riders[order[place]];
    rider.timeS = roundTenth(time);
    rider.gcTimeS = roundTenth(groupTime);
    rider.place = static_cast<int>(place) + 1;
    rider.points = pointsFor(place, finishPoints(plan.racedKind));
    if (!plan.timeTrial) rider.bonusS = pointsFor(place, bonuses);
  }
  std::size_t check = 0;
  if (plan.sprintAt) {
    // Advancing check here moves past the sprint. Without a sprint in the plan, the first mountain
    // point has index 0.
    const std::vector<int> crossed = tracker.crossingOrder(check++);
    for (std::size_t place = 0; place < crossed.size(); ++place) {
      // Added to the finish points. A rider who crossed here but didn't finish keeps these.
      riders[static_cast<std::size_t>(crossed[place])].points += pointsFor(place, otherPoints);
    }
  }
  for (const KomPoint& kom : plan.koms) {
    // A summit finish in the two highest categories pays double: 40 instead of 20 for the first in
    // "HC".
    const int factor = kom.summitFinish && (kom.category == "HC" || kom.category == "Cat 1") ? 2 : 1;
    const std::vector<int> crossed = tracker.crossingOrder(check++);
    for (std::size_t place = 0; place < crossed.size(); ++place) {
      riders[static_cast<std::size_t>(crossed[place])].kom +=
          factor * pointsFor(place, mountainPoints(kom.category));
    }
  }

  StageResult result{.kind = plan.racedKind, .riders = {}, .combative = {}};
  double longest = leastFrontS;
  for (const std::size_t i : order) {
    StageRider& rider = riders[i];
    const double front = tracker.frontS(static_cast<int>(i));
    rider.id = i < riderIds.size() ? riderIds[i] : "";
    rider.frontS = roundTenth(front);
    // The winner is excluded, and at least 30 s in front are needed. A later rider must have
    // strictly more, so a tie goes to the better placed. Unrounded seconds are compared.
    if (!plan.timeTrial && rider.place != 1 && front >= longest && (!result.combative || front > longest)) {
      longest = front;
      result.combative = rider.id;
    }
    result.riders.push_back(std::move(rider));
  }
  return result;
}

}  // namespace pv::tours
