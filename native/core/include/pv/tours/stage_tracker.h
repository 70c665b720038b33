#pragma once
#include <optional>
#include <vector>

#include "pv/tours/stage_plan.h"

// Who passed which check when, and who rode in front. Riders are numbers in the field: the simulated ones
// first, the rider last. Times in seconds.
namespace pv::tours {

using Times = std::vector<std::optional<double>>;  // one for each rider

// For one stage, from its first second to its last.
class StageTracker {
 public:
  StageTracker(StagePlan plan, int riderCount);

  // In every update of the ride and once more at the end. Metres for each rider; none: not on the road.
  void step(double now, const Times& positions);

  const StagePlan& plan() const { return plan_; }
  int riderCount() const { return riderCount_; }
  double frontS(int rider) const {
    return frontS_[static_cast<std::size_t>(rider)];
  }  // ahead of the largest group

  // The sprint, if there is one, then the summits; or the time checks.
  std::vector<int> crossingOrder(std::size_t check) const;
  // At the time checks, from each rider's own start; missing starts count as 0.
  std::vector<Times> timeCheckTimes(const std::vector<double>& startOffsets) const;

 private:
  void countFront(double seconds);

  StagePlan plan_;
  int riderCount_;
  std::vector<double> frontS_, checks_;
  std::vector<Times> passed_;  // for each check
  std::optional<double> lastTime_;
  Times lastPositions_;
};

double roundTenth(double x);

struct Fastest {
  int rider = -1;
  double time = 0;
};
std::optional<Fastest> fastestAt(const Times& times);

// How a rider stands among those who have a time.
struct CheckPlace {
  int place = 1, timed = 1;
  std::optional<int> bestOther;
  double gapS = 0;  // to the best other; negative for the fastest
};
std::optional<CheckPlace> placeAt(const Times& times, int rider);

}  // namespace pv::tours
