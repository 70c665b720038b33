/*
 * Follows riders' positions through a stage and records when they pass its checks and how long
 * they ride ahead of the largest group. step is called with advancing times; it compares the new
 * positions with the previous ones, fills passed_ and, outside time trials, lets countFront add to
 * frontS_. The remaining functions rank those times or make them relative to a start. All lists
 * are indexed by rider number, and an empty value means no position or no time.
 */
#include "pv/tours/stage_tracker.h"

#include <algorithm>
#include <cmath>

namespace pv::tours {
namespace {

constexpr double groupGapM = 20;

// The riders with a value, the least first; equal ones by their number.
template <typename Less>
std::vector<int> ridersInOrder(const Times& values, Less less) {
  std::vector<int> riders;
  for (std::size_t i = 0; i < values.size(); ++i) {
    if (values[i]) riders.push_back(static_cast<int>(i));
  }
  std::stable_sort(riders.begin(), riders.end(), [&](int a, int b) {
    return less(*values[static_cast<std::size_t>(a)], *values[static_cast<std::size_t>(b)]);
  });
  return riders;
}

}  // namespace

// Halves go up, also below zero: 1.25 gives 1.3 and -0.25 gives -0.2.
double roundTenth(double x) {
  return std::floor(x * 10 + 0.5) / 10;
}

// frontS_ and lastPositions_ take their size from riderCount_, so it must be declared before them.
StageTracker::StageTracker(StagePlan plan, int riderCount)
    : plan_(std::move(plan)),
      riderCount_(std::max(0, riderCount)),
      frontS_(static_cast<std::size_t>(riderCount_)),
      lastPositions_(static_cast<std::size_t>(riderCount_)) {
  // This order is relied on elsewhere: scoreStage counts from the front, and timeCheckTimes takes
  // the time checks from the end.
  if (plan_.sprintAt) checks_.push_back(*plan_.sprintAt);
  for (const KomPoint& kom : plan_.koms) checks_.push_back(kom.summitDistance);
  checks_.insert(checks_.end(), plan_.timeChecks.begin(), plan_.timeChecks.end());
  passed_.assign(checks_.size(), Times(static_cast<std::size_t>(riderCount_)));
}

void StageTracker::step(double now, const Times& given) {
  Times positions = given;
  // Riders missing at the end get no position, and surplus ones are dropped.
  positions.resize(static_cast<std::size_t>(riderCount_));
  // The first call has nothing to compare with and just stores its positions.
  if (lastTime_) {
    const double seconds = now - *lastTime_;
    for (std::size_t check = 0; check < checks_.size(); ++check) {
      for (std::size_t rider = 0; rider < positions.size(); ++rider) {
        const auto from = lastPositions_[rider], to = positions[rider];
        auto& time = passed_[check][rider];
        // The first crossing stands. Both positions are needed, with the check after the old one
        // and no further than the new one, which also keeps the divisor below above zero.
        if (time || !from || !to || *from >= checks_[check] || *to < checks_[check]) continue;
        // Assumes even speed between the steps: from 990 m at 100 s to 1010 m at 102 s, a check at
        // 1000 m is passed at 101 s.
        time = *lastTime_ + (checks_[check] - *from) / (*to - *from) * seconds;
      }
    }
    // Credits the interval by the positions at its start, so it has to run before they are
    // replaced.
    if (!plan_.timeTrial) countFront(seconds);
  }
  lastTime_ = now;
  lastPositions_ = std::move(positions);
}

void StageTracker::countFront(double seconds) {
  // With the first one home it ends: else those who ride for longer would be the bolder ones.
  const auto home = [&](const auto& position) { return position && *position >= plan_.totalDistance; };
  if (std::ranges::any_of(lastPositions_, home)) return;
  // Front to back. A group goes on while neighbours are at most 20 m apart, however long it gets.
  const std::vector<int> order = ridersInOrder(lastPositions_, std::greater<>());
  std::size_t begin = 0, largestBegin = 0, largest = 0;
  for (std::size_t i = 1; i <= order.size(); ++i) {
    const auto at = [&](std::size_t k) { return *lastPositions_[static_cast<std::size_t>(order[k])]; };
    // The round with i equal to the size closes the last group, without reading past the end.
    if (i < order.size() && at(i - 1) - at(i) <= groupGapM) continue;
    // Of equally large groups the one furthest ahead stays, so those in it earn nothing.
    if (i - begin > largest) {
      largest = i - begin;
      largestBegin = begin;
    }
    begin = i;
  }
  if (largest < 2) return;
  // With riders at 1000, 900, 890 and 880 m, the largest group starts at 900 and the first rider
  // alone gets the seconds.
  for (std::size_t i = 0; i < largestBegin; ++i) frontS_[static_cast<std::size_t>(order[i])] += seconds;
}

std::vector<int> StageTracker::crossingOrder(std::size_t check) const {
  return check < passed_.size() ? ridersInOrder(passed_[check], std::less<>()) : std::vector<int>();
}

// Works on a copy, so passed_ keeps times on the common clock. A rider without a start offset is
// taken to start at 0.
std::vector<Times> StageTracker::timeCheckTimes(const std::vector<double>& startOffsets) const {
  std::vector<Times> checks(passed_.end() - static_cast<std::ptrdiff_t>(plan_.timeChecks.size()),
                            passed_.end());
  for (Times& times : checks) {
    for (std::size_t rider = 0; rider < times.size(); ++rider) {
      const double start = rider < startOffsets.size() ? startOffsets[rider] : 0;
      if (times[rider]) times[rider] = roundTenth(*times[rider] - start);
    }
  }
  return checks;
}

std::optional<Fastest> fastestAt(const Times& times) {
  const std::vector<int> order = ridersInOrder(times, std::less<>());
  if (order.empty()) return {};
  return Fastest{.rider = order[0], .time = *times[static_cast<std::size_t>(order[0])]};
}

// Equal times get different places, the lower rider number first.
std::optional<CheckPlace> placeAt(const Times& times, int rider) {
  const std::vector<int> order = ridersInOrder(times, std::less<>());
  const auto mine = std::find(order.begin(), order.end(), rider);
  if (mine == order.end()) return {};
  CheckPlace result{.place = static_cast<int>(mine - order.begin()) + 1,
                    .timed = static_cast<int>(order.size()),
                    .bestOther = {},
                    .gapS = 0};
  if (order.size() < 2) return result;
  // A leader is compared with the second, others with the leader. With times of 60 and 62.5 the
  // gaps are -2.5 and 2.5.
  result.bestOther = order[mine == order.begin() ? 1 : 0];
  result.gapS = roundTenth(*times[static_cast<std::size_t>(rider)] -
                           *times[static_cast<std::size_t>(*result.bestOther)]);
  return result;
}

}  // namespace pv::tours
