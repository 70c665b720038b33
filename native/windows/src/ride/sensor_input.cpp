/*
 * Decides in each frame whether measured watts, none or the ride's own move it. The own power is
 * kept aside while a sensor has the word, so that it can come back later.
 */
#include "ride/sensor_input.h"

#include "pv/ride/ride.h"
#include "sensors/sensor_view.h"

namespace pvw {

using pv::PowerFrom;

void SensorInput::begin(const pv::Ride& ride) {
  *this = {};
  ownPowerW_ = ride.powerW;
}

void SensorInput::useSimulated() {
  waits_ = false;
}

double SensorInput::missingFor(double now) const {
  return pv::isMissing(powerFrom_) ? now - missingSince_ : 0;
}

PowerFrom SensorInput::sourceOf(const SensorRoles& roles, bool powerMayCome) const {
  if (roles.powerW) return roles.powerSource == pv::PowerSource::trainer ? PowerFrom::trainer : PowerFrom::powerMeter;
  // What a sensor was to the last ride is nothing to this one.
  if (roles.powerLost && heard_) return PowerFrom::lost;
  return powerMayCome && waits_ ? PowerFrom::awaited : PowerFrom::simulated;
}

void SensorInput::apply(const SensorRoles& roles, bool powerMayCome, double now, pv::Ride& ride) {
  const PowerFrom before = powerFrom_;
  powerFrom_ = sourceOf(roles, powerMayCome);
  if (pv::isMeasured(powerFrom_)) {
    ride.powerW = static_cast<float>(*roles.powerW);
    heard_ = waits_ = true;
  } else if (pv::isMissing(powerFrom_)) {
    ride.powerW = 0;
    // Set just on the turn to missing, so the seconds don't begin again when one missing state
    // follows another.
    if (!pv::isMissing(before)) missingSince_ = now;
  } else {
    // Own 150, then measured 220, then simulated again: 150 returns. While it stays simulated, the
    // ride's value is taken over instead, so changes made elsewhere are kept.
    if (before != PowerFrom::simulated) ride.powerW = ownPowerW_;
    ownPowerW_ = ride.powerW;
  }

  cadenceSeen_ |= roles.cadenceRpm.value_or(0) > 0;
  cadence_ = cadenceSeen_ ? roles.cadenceRpm : std::nullopt;
  heartRate_ = roles.heartRateBpm;
  ride.hasSensorCadence = cadence_.has_value();
  ride.sensorCadenceRpm = static_cast<float>(cadence_.value_or(0));
}

}  // namespace pvw
