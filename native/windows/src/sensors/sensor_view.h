#pragma once
#include <string>

// What the ride and the screens read of the sensor services: plain copies.
namespace pvw {

// The rider's current figures and where they come from.
struct SensorRoles {
  bool hasPower = false;
  bool hasCadence = false;
  bool hasHeartRate = false;
  bool powerLost = false;   // a sensor drove the ride and fell silent
  double power = 0;         // watts, 0 unless hasPower
  double cadence = 0;       // rpm
  double heartRate = 0;     // bpm
  std::string powerSource;  // "trainer", "power meter" or empty
  std::string control;      // the protocol that steers the trainer: "FTMS", "Wahoo", "FE-C", "none"; or empty

  // Takes from other what is missing here.
  void mergeFrom(const SensorRoles& other);
};

// A row of the list of sensors.
struct DeviceView {
  std::string id = {};  // 12 hexadecimal digits, or "ant:TYPE:NUMBER"
  std::string name = {};
  std::string kinds = {};    // words: "trainer power hr cadence"
  std::string status = {};   // "found", "connecting", "connected" or "lost"
  std::string control = {};  // a line about the link; empty unless connected
  int rssi = 0;
  std::string use = {};  // the device's role in words, empty unless connected
  bool inUse = false;
  bool canUse = false;  // connected, and may be made the primary one
  bool wanted = false;  // the rider's own: connected again by itself at every start
};

bool isAntId(const std::string& id);

}  // namespace pvw
