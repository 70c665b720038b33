#pragma once
#include "pv/training/pace_plan.h"

namespace pv {

// A second rider who rides a road's plan to the second. It leaves when the rider first moves.
class PaceCoach {
 public:
  // At the plan's time for the place where the ride begins. An invalid plan has no coach.
  void start(PacePlan plan, double startDistance);
  void stop() { *this = {}; }

  struct Moment {
    double seconds = 0;                               // since the last step
    double distance = 0, gradient = 0, speedMps = 0;  // the rider's
    bool paused = false;
  };
  void step(const Moment& now);  // a rider who is back at the start begins anew with the coach

  bool active() const { return plan_.valid; }
  bool hasLeft() const { return moving_; }
  bool finished() const { return clock_ >= plan_.totalTime; }
  double timeLeft() const { return plan_.totalTime - clock_; }
  bool onRoad() const { return active() && !finished(); }
  double distance() const { return plan_.distanceAt(clock_); }
  double speedMps() const;

  const PacePlan& plan() const { return plan_; }
  // Above 0 the rider is ahead.
  double timeGap() const { return plan_.timeAt(riderDistance_) - clock_; }
  double gradient() const { return gradient_; }  // under the rider

 private:
  PacePlan plan_;
  double clock_ = 0;  // the plan's
  double riderDistance_ = 0, gradient_ = 0;
  bool moving_ = false;
};

}  // namespace pv
