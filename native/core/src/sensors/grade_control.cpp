#include "pv/sensors/grade_control.h"

#include <cmath>

namespace pv {

void GradeControl::setTarget(double grade, Urgency urgency) {
  target = grade;
  hasTarget = true;
  if (urgency == Urgency::atOnce) force = true;
}

std::optional<double> GradeControl::next(double now) {
  if (busy || !hasTarget) return std::nullopt;
  const double change = std::abs(target - lastSent) + 1e-9, passed = now - lastSendTime;
  const bool due = force || !everSent || (change >= minChange && passed >= minInterval) ||
                   (change >= slowChange && passed >= slowInterval) || (retry && passed >= minInterval);
  if (!due) return std::nullopt;
  lastSent = target;
  lastSendTime = now;
  busy = everSent = true;
  force = false;
  return target;
}

void GradeControl::done(bool sent) {
  busy = false;
  retry = !sent;
}

void GradeControl::restart() {
  everSent = false;
  lastSendTime = -1e18;
}

}  // namespace pv
