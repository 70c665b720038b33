#include "sensors/sensor_view.h"

namespace pvw {

void SensorRoles::mergeFrom(const SensorRoles& other) {
  if (!hasPower && other.hasPower) {
    hasPower = true;
    power = other.power;
    powerSource = other.powerSource;
    powerLost = false;
  } else if (!hasPower && !powerLost && other.powerLost) {
    powerLost = true;
    powerSource = other.powerSource;
  }
  if (!hasCadence && other.hasCadence) {
    hasCadence = true;
    cadence = other.cadence;
  }
  if (!hasHeartRate && other.hasHeartRate) {
    hasHeartRate = true;
    heartRate = other.heartRate;
  }
  if (control.empty()) control = other.control;
}

bool isAntId(const std::string& id) {
  return id.starts_with("ant:");
}

}  // namespace pvw
