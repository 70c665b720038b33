#pragma once

namespace pv {

// Whose watts move the rider.
enum class PowerFrom {
  simulated,  // the rider has no sensor, or chose to do without
  trainer,
  powerMeter,
  awaited,  // a sensor of the rider's has not spoken yet in this ride
  lost,     // it has, and fell silent
};

constexpr bool isMeasured(PowerFrom from) {
  return from == PowerFrom::trainer || from == PowerFrom::powerMeter;
}
// Nobody knows what the rider does: what follows a plan waits.
constexpr bool isMissing(PowerFrom from) {
  return from == PowerFrom::awaited || from == PowerFrom::lost;
}

}  // namespace pv
