/*
 * Moves a pacing rider along a plan: start sets the clock to the plan's time at the given
 * distance, and step advances it once the real rider moves.
 */
#include "pv/training/pace_coach.h"

#include <algorithm>
#include <utility>

namespace pv {

void PaceCoach::start(PacePlan plan, double startDistance) {
  stop();
  if (!plan.valid) return;
  plan_ = std::move(plan);
  riderDistance_ = std::clamp(startDistance, 0.0, plan_.length);
  clock_ = plan_.timeAt(riderDistance_);
}

void PaceCoach::step(const Moment& now) {
  constexpr double standing = 0.5;  // m/s
  if (!active()) return;
  // Falling back by over half the course counts as a new lap.
  if (now.distance < riderDistance_ - plan_.length / 2) clock_ = 0;
  moving_ |= now.speedMps > standing;
  if (moving_ && !now.paused) clock_ += now.seconds;
  riderDistance_ = now.distance;
  gradient_ = now.gradient;
}

double PaceCoach::speedMps() const {
  return moving_ ? plan_.distanceAt(clock_ + 1) - distance() : 0;
}

}  // namespace pv
