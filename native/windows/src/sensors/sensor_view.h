#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "pv/sensors/primary_choice.h"

// What the ride and the screens read of trainer and sensors.
namespace pvw {

class TrainerAndSensors;

// The rider's current figures and where they come from. Empty is what nobody measures.
struct SensorRoles {
  std::optional<double> powerW, cadenceRpm, heartRateBpm;
  bool powerLost = false;  // a sensor drove the ride and fell silent
  pv::PowerSource powerSource = pv::PowerSource::none;
  std::string control;  // the protocol that steers the trainer: "FTMS", "Wahoo", "FE-C", "none"; or empty

  // Takes from other what is missing here.
  void mergeFrom(const SensorRoles& other);
};

enum class LinkStatus { found, connecting, connected, lost };
const char* statusName(LinkStatus status);  // for the console

// A row of the list of sensors.
struct DeviceView {
  std::string id = {};  // 12 hexadecimal digits, or "ant:TYPE:NUMBER"
  std::string name = {};
  std::string kinds = {};  // words: "trainer power hr cadence"
  LinkStatus status = LinkStatus::found;
  std::string control = {};  // a line about the link; empty unless connected
  int rssi = 0;
  std::string use = {};   // the device's role in words, empty unless connected
  bool idle = false;      // connected, but the ride takes power or heart rate from another one
  bool wanted = false;    // the rider's own: connected again by itself at every start
  bool reachable = true;  // false for an ANT+ device without a stick: nobody waits for it
};

bool isAntId(const std::string& id);
std::string nameOf(const DeviceView& device);  // for the rider, also of one that doesn't say it
bool isTrainer(const DeviceView& device);
bool givesPower(const DeviceView& device);  // a trainer or a power meter
bool givesHeartRate(const DeviceView& device);

// What screens see of trainer and sensors in this frame. Only their owner can make one.
struct SensorsView {
  explicit SensorsView(const TrainerAndSensors& owner);

  const std::span<const DeviceView> devices;  // Bluetooth first
  const bool hasTrainer;                      // or a power meter: rides will be saved
  const bool searching;                       // for the rider, who asked for it
  const bool averagePower;                    // power is shown and recorded as an average of three seconds
  const std::string_view status;              // radio switched off, and the like
  const std::string_view connected;           // the devices' names; "None connected"
};

}  // namespace pvw
