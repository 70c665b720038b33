#include "pv/ride/start_ramp.h"

namespace pv {

namespace {
constexpr float top = 1.1f;
constexpr float edge = 0.4f;  // the house stands level up to here
constexpr float run = startRampEnd - edge;
}  // namespace

float startRampHeight(float distance) {
  if (distance <= edge) return top;
  if (distance >= startRampEnd) return 0;
  return (1 - (distance - edge) / run) * top;
}

float startRampGrade(float distance) {
  return distance > edge && distance < startRampEnd ? -top / run * 100 : 0;
}

}  // namespace pv
