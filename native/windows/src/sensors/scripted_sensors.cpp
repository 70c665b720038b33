#include "sensors/scripted_sensors.h"

#include <algorithm>
#include <vector>

namespace pvw {

ScriptedSensors::ScriptedSensors(const pv::Json& script)
    : radio_(std::make_shared<platform::ble::ScriptedRadio>(script)),
      sensors(Sensors::ByHand{radio_, [radio = radio_] { return radio->seconds(); }}) {
  sensors.start("");
}

void ScriptedSensors::pass(double seconds) {
  constexpr double step = 0.05;
  for (const double end = radio_->seconds() + seconds; radio_->seconds() < end - step / 2;) {
    radio_->advance(step);
    sensors.step();
  }
}

void ScriptedSensors::findAndUse(std::size_t most) {
  sensors.search();
  pass(1);
  const std::vector<DeviceView> found = sensors.devices();
  for (std::size_t i = 0; i < std::min(most, found.size()); ++i) {
    sensors.use(found[i].id);
    pass(0.2);  // the first one to answer is the one ridden with
  }
  pass(3);
}

}  // namespace pvw
