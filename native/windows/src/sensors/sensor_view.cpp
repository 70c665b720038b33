#include "sensors/sensor_view.h"

#include "sensors/trainer_and_sensors.h"

namespace pvw {

void SensorRoles::mergeFrom(const SensorRoles& other) {
  if (!powerW && other.powerW) {
    powerW = other.powerW;
    powerSource = other.powerSource;
    powerLost = false;
  } else if (!powerW && !powerLost && other.powerLost) {
    powerLost = true;
    powerSource = other.powerSource;
  }
  if (!cadenceRpm) cadenceRpm = other.cadenceRpm;
  if (!heartRateBpm) heartRateBpm = other.heartRateBpm;
  if (control.empty()) control = other.control;
}

const char* statusName(LinkStatus status) {
  constexpr const char* names[] = {"found", "connecting", "connected", "lost"};
  return names[static_cast<int>(status)];
}

bool isAntId(const std::string& id) {
  return id.starts_with("ant:");
}

std::string nameOf(const DeviceView& device) {
  return device.name.empty() ? "Unnamed device" : device.name;
}

bool isTrainer(const DeviceView& device) {
  return device.kinds.find("trainer") != std::string::npos;
}

bool givesPower(const DeviceView& device) {
  return isTrainer(device) || device.kinds.find("power") != std::string::npos;
}

bool givesHeartRate(const DeviceView& device) {
  return device.kinds.find("hr") != std::string::npos;
}

SensorsView::SensorsView(const TrainerAndSensors& owner)
    : devices(owner.devices()),
      hasTrainer(owner.hasTrainer()),
      searching(owner.searching()),
      averagePower(owner.averagesPower()),
      status(owner.status()),
      connected(owner.connectedNames()) {}

}  // namespace pvw
