#pragma once
#include <cstddef>
#include <memory>

#include "platform/scripted_radio.h"
#include "sensors/trainer_and_sensors.h"

namespace pvw {

// Trainer and sensors on a radio that plays a script, both moved by hand: for scripted rides, pictures and tests.
class ScriptedSensors {
 public:
  explicit ScriptedSensors(const pv::Json& script);

  void pass(double seconds);
  void findAndUse(std::size_t most);  // as the rider does before the first metre; the others are only found
  double seconds() const { return radio_->seconds(); }

 private:
  std::shared_ptr<platform::ble::ScriptedRadio> radio_;

 public:
  TrainerAndSensors sensors;
};

}  // namespace pvw
