#include "sensors/trainer_and_sensors.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "platform/clock.h"
#include "pv/base/file.h"

namespace pvw {
namespace {

constexpr double searchSeconds = 20, listSeconds = 0.25;

std::string radioNote(const std::string& radio) {
  if (radio == "off") return "Bluetooth is off. Turn it on in the system settings.";
  return radio == "unsupported" ? "This PC has no Bluetooth radio." : "";
}

void append(std::string& text, const std::string& more, const char* between) {
  if (!text.empty() && !more.empty()) text += between;
  text += more;
}

}  // namespace

TrainerAndSensors::TrainerAndSensors() : now_(platform::nowSeconds) {}

TrainerAndSensors::TrainerAndSensors(Sensors::ByHand hand)
    : byHand_(true), now_(hand.now), bluetooth_(std::move(hand)) {}

void TrainerAndSensors::step() {
  bluetooth_.step();
  list();
}

void TrainerAndSensors::start(const std::string& folder) {
  const auto remembered = [&](const char* name) { return folder.empty() ? "" : pv::joinPath(folder, name); };
  bluetooth_.start(remembered("sensors.json"));
  if (!byHand_) ant_.start(remembered("ant-sensors.json"));
  list();
}

void TrainerAndSensors::askToStop() {
  bluetooth_.flatten();
  bluetooth_.askToStop();
  ant_.askToStop();
}

bool TrainerAndSensors::joinUntil(double nowSeconds) {
  const bool ended = bluetooth_.joinUntil(nowSeconds);
  return ant_.joinUntil(nowSeconds) && ended;
}

void TrainerAndSensors::update() {
  if (listedAt_ < 0 || now_() - listedAt_ >= listSeconds) list();
}

void TrainerAndSensors::list() {
  listedAt_ = now_();
  devices_ = bluetooth_.devices();
  std::ranges::move(ant_.devices(), std::back_inserter(devices_));
  status_ = radioNote(bluetooth_.radioState());
  append(status_, ant_.problemMessage(), " ");
  connected_.clear();
  for (const DeviceView& device : devices_)
    if (device.status == "connected") append(connected_, device.name.empty() ? "Unnamed device" : device.name, ", ");
  if (connected_.empty()) connected_ = hasTrainer() ? "Trainer · connecting…" : "None connected";
}

void TrainerAndSensors::search() {
  bluetooth_.scan(true);
  ant_.searchAgain(true);
  searchUntil_ = now_() + searchSeconds;
  listedAt_ = -1;
}

void TrainerAndSensors::use(const std::string& id) {
  const auto device = std::ranges::find(devices_, id, &DeviceView::id);
  if (isAntId(id))
    ant_.connect(id);
  else if (device != devices_.end() && device->status == "connected")
    bluetooth_.setPrimary(id);
  else
    bluetooth_.connect(id);
  listedAt_ = -1;
}

void TrainerAndSensors::forget(const std::string& id) {
  isAntId(id) ? ant_.disconnect(id) : bluetooth_.disconnect(id);
  listedAt_ = -1;
}

void TrainerAndSensors::useSimulated() {
  bluetooth_.useSimulated();
  ant_.dismissPowerLoss();
}

void TrainerAndSensors::averagePower(bool average) {
  averagePower_ = average;
  bluetooth_.setPowerMode(average);
}

// Bluetooth comes first: ANT+ gives what it lacks.
SensorRoles TrainerAndSensors::read() {
  SensorRoles roles = bluetooth_.roles();
  steeredByBluetooth_ = !roles.control.empty();
  const bool fromBluetooth = roles.powerW.has_value();
  roles.mergeFrom(ant_.reading());
  if (fromBluetooth || !roles.powerW) {
    antPower_.samples.clear();
  } else {
    antPower_.push(now_(), *roles.powerW);
    roles.powerW = antPower_.value(now_(), averagePower_).value_or(*roles.powerW);
  }
  return roles;
}

void TrainerAndSensors::setGrade(double grade, double massKg) {
  bluetooth_.setGrade(grade, massKg);
  if (!steeredByBluetooth_) ant_.setGrade(grade, massKg);
}

void TrainerAndSensors::flatten() {
  bluetooth_.flatten();
  ant_.flatten();
}

bool TrainerAndSensors::slopeIgnored() const {
  return !steeredByBluetooth_ && ant_.slopeStatus() < 0;
}

bool TrainerAndSensors::hasTrainer() const {
  return std::ranges::any_of(devices_, [](const DeviceView& device) {
    return device.wanted && givesPower(device) && device.status != "found";
  });
}

bool TrainerAndSensors::powerIsComing() const {
  return std::ranges::any_of(devices_, [](const DeviceView& device) {
    return device.wanted && givesPower(device) && (device.status == "connecting" || device.status == "connected");
  });
}

bool TrainerAndSensors::searching() const {
  return now_() < searchUntil_;
}

std::vector<std::string> TrainerAndSensors::takeEvents() {
  std::vector<std::string> events = bluetooth_.takeEvents();
  std::ranges::move(ant_.takeEvents(), std::back_inserter(events));
  return events;
}

}  // namespace pvw
