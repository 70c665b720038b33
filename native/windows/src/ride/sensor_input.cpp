#include "ride/sensor_input.h"

#include <algorithm>

#include "pv/ride/ride.h"
#include "sensors/sensor_view.h"

namespace pvw {
namespace {

constexpr double longestWait = 20;  // seconds from the ride's start

bool givesPower(const DeviceView& device) {
  return device.kinds.find("trainer") != std::string::npos || device.kinds.find("power") != std::string::npos;
}

bool isComing(const DeviceView& device) {
  return device.wanted && givesPower(device) &&
         (device.status == "connecting" || device.status == "connected");
}

}  // namespace

void SensorInput::begin(const pv::Ride& ride, double now) {
  *this = {};
  ownPowerW_ = ride.powerW;
  awaitUntil_ = now + longestWait;
}

void SensorInput::useSimulated() {
  awaitUntil_ = 0;
}

SensorInput::Source SensorInput::sourceOf(const SensorRoles& roles, const std::vector<DeviceView>& devices,
                                          double now) const {
  if (roles.hasPower) return Source::sensor;
  if (roles.powerLost) return Source::lost;
  const bool coming = mayWait(now) && std::any_of(devices.begin(), devices.end(), isComing);
  return coming ? Source::awaited : Source::simulated;
}

void SensorInput::apply(const SensorRoles& roles, const std::vector<DeviceView>& devices, double now,
                        pv::Ride& ride) {
  const Source before = source_;
  source_ = sourceOf(roles, devices, now);
  if (source_ == Source::sensor) {
    ride.powerW = static_cast<float>(roles.power);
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

  cadenceSeen_ |= roles.hasCadence && roles.cadence > 0;
  cadence_ = roles.hasCadence && cadenceSeen_ ? std::optional(roles.cadence) : std::nullopt;
  heartRate_ = roles.hasHeartRate ? std::optional(roles.heartRate) : std::nullopt;
  ride.hasSensorCadence = cadence_.has_value();
  ride.sensorCadenceRpm = static_cast<float>(cadence_.value_or(0));
}

pv::PowerFrom SensorInput::powerFrom() const {
  if (source_ == Source::simulated) return pv::PowerFrom::simulated;
  return source_ == Source::sensor ? pv::PowerFrom::sensor : pv::PowerFrom::nowhere;
}

}  // namespace pvw
