#pragma once
#include <memory>
#include <string>
#include <vector>

#include "sensors/sensor_view.h"

namespace pvw {

// The rider's ANT+ devices behind a USB stick, beside those of Sensors. App owns one. Every operation answers
// at once; a thread of the service looks for the stick and speaks with it.
class AntSensors {
 public:
  AntSensors();
  ~AntSensors();
  AntSensors(const AntSensors&) = delete;

  void start(const std::string& rememberedFile);
  void stop();                        // the trainer is told a flat road first
  void askToStop();                   // returns at once
  bool joinUntil(double nowSeconds);  // whether it had ended by then, on the clock of platform/clock.h

  // --- the rider's choices; ids are those of devices, and begin with "ant:" ---
  void connect(const std::string& id);
  void disconnect(const std::string& id);  // also forgets it
  // Whether the ride takes power, or the heart rate, from here although Bluetooth has it too. Remembered.
  struct First {
    std::string power, heartRate;  // ids; "": Bluetooth comes first
  };
  void setFirst(const First& first);
  First first() const;
  void searchAgain();       // also for a new device, where the old one is silent
  void dismissPowerLoss();  // the ride goes on without the power sensor that fell silent

  // --- the ride ---
  SensorRoles reading() const;
  void setGrade(double grade, double massKg);  // 0.05 is 5 %; mass of rider and bicycle
  void flatten();                              // a flat road at once, when a ride ends
  int slopeStatus() const;                     // 1 the trainer takes it, -1 it does not, 0 unknown

  // --- the screens and the log ---
  std::vector<DeviceView> devices() const;
  std::string problemMessage()
      const;  // why no stick could be opened; empty when one is open or none is there
  std::vector<std::string> takeEvents();  // as those of Sensors

 private:
  struct Impl;
  std::unique_ptr<Impl> impl_;
};

}  // namespace pvw
