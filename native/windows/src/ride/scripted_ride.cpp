#include "ride/scripted_ride.h"

#include <utility>

#include "pv/ride/ride_step.h"

namespace pvw {
namespace {
constexpr double frame = 0.05;  // seconds
}

ScriptedRide::ScriptedRide(Setup setup)
    : rides(setup.folder),
      setup_(std::move(setup)),
      radio_(std::make_shared<platform::ble::ScriptedRadio>(setup_.radio)),
      sensors({radio_, [radio = radio_] { return radio->seconds(); }}) {
  session.recording = true;
  session.sensors = &sensors;
  session.saver.store = &rides;
  session.saver.hub = &hub;
  sensors.start("");
}

void ScriptedRide::wait(double seconds) {
  for (const double end = radio_->seconds() + seconds; radio_->seconds() < end - frame / 2;) {
    radio_->advance(frame);
    sensors.step();
  }
}

void ScriptedRide::pairSensors() {
  sensors.scan(true);
  wait(1);
  for (const DeviceView& device : sensors.devices()) sensors.connect(device.id);
  wait(3);
}

void ScriptedRide::begin() {
  ride.totalMassKg = setup_.massKg;
  session.begin(makeRideRoad(setup_.id, setup_.title, setup_.document, setup_.line), {}, ride, now());
}

void ScriptedRide::pass(double seconds) {
  for (const double end = radio_->seconds() + seconds; radio_->seconds() < end - frame / 2;) {
    wait(frame);
    const auto sheet = session.readSensors(ride, setup_.line, now());
    if (sheet == RideSession::SensorSheet::open) ++sensorSheets;
    if (sheet != RideSession::SensorSheet::leave) sensorSheetOpen = sheet == RideSession::SensorSheet::open;
    pv::advanceRide(ride, setup_.line, frame);
    session.afterStep(ride, frame, now());
  }
}

}  // namespace pvw
