#include "ride/sensor_input.h"

#include "pv/ride/ride.h"
#include "sensors/sensor_view.h"

namespace pvw {
namespace {

constexpr double longestWait = 20;  // seconds from the ride's start

}  // namespace

void SensorInput::begin(const pv::Ride& ride, double now) {
  *this = {};
  ownPowerW_ = ride.powerW;
  awaitUntil_ = now + longestWait;
}

void SensorInput::useSimulated() {
  awaitUntil_ = 0;
}

SensorInput::Source SensorInput::sourceOf(const SensorRoles& roles, bool powerIsComing, double now) const {
  if (roles.powerW) return Source::sensor;
  if (roles.powerLost) return Source::lost;
  return powerIsComing && now < awaitUntil_ ? Source::awaited : Source::simulated;
}

void SensorInput::apply(const SensorRoles& roles, bool powerIsComing, double now, pv::Ride& ride) {
  const Source before = source_;
  source_ = sourceOf(roles, powerIsComing, now);
  if (source_ == Source::sensor) {
    ride.powerW = static_cast<float>(*roles.powerW);
    awaitUntil_ = 0;
  } else if (source_ != Source::simulated) {
    ride.powerW = 0;
  } else if (before != Source::simulated) {
    ride.powerW = ownPowerW_;
  }
  if (source_ == Source::simulated)
    ownPowerW_ = ride.powerW;
  else if (source_ != Source::awaited)
    powerKind_ = roles.powerSource;

  cadenceSeen_ |= roles.cadenceRpm.value_or(0) > 0;
  cadence_ = cadenceSeen_ ? roles.cadenceRpm : std::nullopt;
  heartRate_ = roles.heartRateBpm;
  ride.hasSensorCadence = cadence_.has_value();
  ride.sensorCadenceRpm = static_cast<float>(cadence_.value_or(0));
}

pv::PowerFrom SensorInput::powerFrom() const {
  if (source_ == Source::simulated) return pv::PowerFrom::simulated;
  return source_ == Source::sensor ? pv::PowerFrom::sensor : pv::PowerFrom::nowhere;
}

}  // namespace pvw
