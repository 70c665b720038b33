#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "sensors/sensor_view.h"

namespace platform::ble {
class Radio;
}

namespace pvw {

// The rider's Bluetooth trainer, power meter, heart-rate strap and cadence sensor. App owns one. Every
// operation answers at once: whatever waits for a device runs on threads of the service, and files are
// written there.
class Sensors {
 public:
  Sensors();  // on the system's radio, opened by start

  // For tests and scripted rides: no thread, no waiting. The caller moves the time that now answers (seconds,
  // never going back) and calls step after it.
  struct ByHand {
    std::shared_ptr<platform::ble::Radio> radio;
    std::function<double()> now;
  };
  explicit Sensors(ByHand hand);
  void step();

  ~Sensors();
  Sensors(const Sensors&) = delete;

  void start(const std::string& rememberedFile);  // with an empty name nothing is remembered
  // What waits is sent first (a flat road), then every link is closed.
  void stop();
  void askToStop();                   // returns at once
  bool joinUntil(double nowSeconds);  // whether all had ended by then, on the clock of platform/clock.h

  // --- the rider's choices; ids are those of devices ---
  void scan();  // 20 s from the last call
  void connect(const std::string& id);
  void disconnect(const std::string& id);  // also forgets it
  void setPrimary(const std::string& id);  // prefers it for what it measures
  void useSimulated();                     // until the next value of a power sensor
  void setPowerMode(bool average);         // over 3 s, or as it comes

  // --- the ride ---
  SensorRoles roles() const;
  void setGrade(double grade, double massKg);  // 0.05 is 5 %; mass of rider and bicycle
  void flatten();                              // a flat road at once, when a ride ends

  // --- the screens and the log ---
  std::vector<DeviceView> devices() const;
  std::string radioState() const;         // "unknown", "on", "off" or "unsupported"
  std::vector<std::string> takeEvents();  // "NAME {…}", oldest first; at most 500 wait

 private:
  struct Impl;
  std::shared_ptr<Impl> impl_;
};

}  // namespace pvw
