/*
 * Keeps a worker thread that looks for an ANT+ stick, opens it and carries bytes between it and
 * the device manager, while the public methods read or change the manager's state from other
 * threads. One mutex guards that state and is released while the stick is read or written, so
 * callers do not wait for the hardware. Changes to the pairing set a flag and wake the thread,
 * which alone writes the remembered file. On stopping, a flat road is asked for first, and the
 * thread goes on for up to a second to send it.
 */
#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <condition_variable>
#include <cstdio>
#include <mutex>

#include "platform/clock.h"
#include "platform/process.h"
#include "pv/base/text.h"
#include "pv/sensors/ant/device_manager.h"
#include "sensors/ant_sensors.h"
#include "sensors/ant_stick.h"
#include "toolbox/rider_file.h"
#include "toolbox/thread.h"

namespace pvw {
namespace {

using platform::nowSeconds;

constexpr int readMs = 40, lastReadMs = 100;
constexpr double searchSeconds = 3, lostSeconds = 2, dataSeconds = 10;
constexpr double listedSeconds = 30;  // a device that nobody paired is shown so long after it was heard
// Taken from the manager's default settings, which managerConfig leaves as they are here, so the
// screens and the manager share one limit for old values.
const double freshSeconds = pv::ant::DeviceManager::Config().staleSeconds;
constexpr double flattenSeconds = 1;  // the end of the program waits so long for the trainer

// Two digits make one byte, so "a5" becomes 165. An empty or malformed text leaves the key as it
// was. The checks of length and digits come first because std::stoi would throw on a text without
// digits and stop early at a stray letter.
void readNetworkKey(const std::string& text, std::array<std::uint8_t, 8>& key) {
  if (text.empty()) return;
  if (text.size() != 2 * key.size() ||
      text.find_first_not_of("0123456789abcdefABCDEF") != std::string::npos) {
    std::fprintf(stderr, "error: PELVANTIR_ANT_KEY: 16 hexadecimal digits are wanted\n");
    return;
  }
  for (std::size_t i = 0; i < key.size(); ++i)
    key[i] = static_cast<std::uint8_t>(std::stoi(text.substr(2 * i, 2), nullptr, 16));
}

pv::ant::DeviceManager::Config managerConfig() {
  pv::ant::DeviceManager::Config config;
  readNetworkKey(platform::environment("PELVANTIR_ANT_KEY").value_or(""), config.networkKey);
  return config;
}

pv::Json stickObject(const char* event, const antusb::StickInfo& stick) {
  pv::Json object = pv::Json::object().set("event", event);
  return object.set("model", antusb::stickModelName(stick.productId)).set("name", stick.name);
}

std::string driverName(const antusb::StickInfo& stick) {
  return stick.service.empty() ? "none" : stick.service;
}

// Whether this list of sticks is another than the last.
std::string signatureOf(const std::vector<antusb::StickInfo>& sticks) {
  std::string signature;
  // The driver and its problem code are part of it, so a stick whose driver changes counts as a
  // new list although it stayed plugged in.
  for (const antusb::StickInfo& stick : sticks)
    signature += stick.instanceId + "/" + stick.service + "/" + std::to_string(stick.problem) + "/" +
                 stick.portName + ";";
  return signature;
}

// Only a paired device gets past found. It is connected while its last message is fresh; after
// that, a lastSeen above -1e8 means that it was heard once and is lost, and a lower one that it is
// still awaited.
LinkStatus statusOf(const pv::ant::DeviceManager::Device& device, double now) {
  if (!device.connected) return LinkStatus::found;
  if (device.seen && now - device.lastSeen <= freshSeconds) return LinkStatus::connected;
  return device.lastSeen > -1e8 ? LinkStatus::lost : LinkStatus::connecting;
}

// Values older than freshSeconds are left out, so a sensor gone silent shows no stale number. A
// fresh power of 212.4 and a cadence of 90 give "ANT+ · 212 W · 90 rpm".
std::string liveLine(const pv::ant::DeviceManager::Device& device, double now) {
  std::string line = "ANT+";
  const auto add = [&](const std::optional<double>& value, double time, const char* unit) {
    if (value && now - time <= freshSeconds) line += pv::formatString(" · %.0f %s", *value, unit);
  };
  add(device.power, device.powerTime, "W");
  add(device.cadence, device.cadenceTime, "rpm");
  add(device.heartRate, device.heartRateTime, "bpm");
  if (device.type != pv::ant::fitnessTrainer) return line;
  line += " · Control: FE-C";
  // Failed and rejected commands are shown as one number, and the counts appear only after the
  // first outcome.
  const int unanswered = device.controlFailed + device.controlRejected;
  if (device.controlOk + unanswered > 0)
    line += pv::formatString(" · slope taken %d, not answered %d", device.controlOk, unanswered);
  return line;
}

}  // namespace

struct AntSensors::Impl {
  using Lock = std::lock_guard<std::mutex>;

  // Guards all down to events. Never held while the stick is written or read.
  mutable std::mutex lock;
  pv::ant::DeviceManager manager{managerConfig()};
  std::string rememberedPath, problemMessage;
  First first;
  // Set under the lock by whoever changes the choices; saveRemembered clears it on the worker
  // thread.
  bool rememberDirty = false;
  bool stickOpen = false;
  bool stopRequested = false;
  double stopDeadline = 0;

  pv::EventQueue events{500};
  std::condition_variable wake;
  Thread worker;

  void run();
  std::unique_ptr<antusb::Transport> search(std::string& signature, std::string& lastMessage);
  bool serve(antusb::Transport& stick, double& nextData);
  bool writeOutgoing(antusb::Transport& stick);
  void say(const pv::Json& object) { events.push("sensor-ant", object); }
  void drainEvents() {
    for (std::string& line : manager.takeEvents()) events.pushLine(std::move(line));
  }
  void loadRemembered();
  void saveRemembered();
  void changePairing(const std::string& id, bool (pv::ant::DeviceManager::*change)(const std::string&));
};

// Each turn saves what has changed, checks for the stop, then either looks for a stick or serves
// the open one. A served stick needs no pause, as its read already waits up to readMs.
void AntSensors::Impl::run() {
  std::unique_ptr<antusb::Transport> stick;
  std::string signature, lastMessage;
  double nextData = 0;
  for (;;) {
    saveRemembered();
    const double now = nowSeconds();
    {
      const Lock guard(lock);
      // After a stop request the loop goes on only while a stick is open, the manager is still
      // flattening and the deadline is ahead. Asked at 50.0 s, it ends by the first check from
      // 51.0 s on; without a stick it ends at once.
      const bool flattening = stick && now < stopDeadline && manager.flattening(now);
      if (stopRequested && !flattening) break;
    }
    double pause = 0;
    if (!stick) {
      stick = search(signature, lastMessage);
      nextData = now + dataSeconds;
      if (!stick) pause = searchSeconds;
    } else if (!serve(*stick, nextData)) {
      {
        const Lock guard(lock);
        // The error text has to be fetched before the stick is reset below.
        say(pv::Json::object().set("event", "stick-lost").set("error", stick->lastError()));
        manager.stop();
        stickOpen = false;
      }
      stick.reset();
      // With the signature empty, the next search reports the sticks it finds again, even if they
      // are the same ones.
      signature.clear();
      pause = lostSeconds;
    }
    if (pause == 0) continue;
    std::unique_lock guard(lock);
    // A stop or a changed choice ends the pause early, and the next turn takes care of either.
    wake.wait_for(guard, std::chrono::duration<double>(pause),
                  [this] { return stopRequested || rememberDirty; });
  }
  // The loop is left before its turn to write, so messages may still wait in the manager.
  if (stick && writeOutgoing(*stick)) {
    std::array<std::uint8_t, 64> rest;
    [[maybe_unused]] const int ignored = stick->read(rest, lastReadMs);  // so that the last message gets out
  }
  const Lock guard(lock);
  manager.stop();
}

// Gives an open stick or null. Listing and opening come before the lock is taken, so other threads
// can go on reading meanwhile.
std::unique_ptr<antusb::Transport> AntSensors::Impl::search(std::string& signature,
                                                            std::string& lastMessage) {
  const auto sticks = antusb::listSticks(platform::listUsbDevices());
  // The exchange stores the new signature and returns the old one, so the sticks are logged when
  // the list changes and not at each search.
  if (std::exchange(signature, signatureOf(sticks)) != signature) {
    if (sticks.empty()) say(pv::Json::object().set("event", "no-stick"));
    for (const antusb::StickInfo& stick : sticks) {
      pv::Json found = pv::Json::object().set("event", "stick-found").set("name", stick.name);
      found.set("model", antusb::stickModelName(stick.productId));
      found.set("usb", pv::formatString("%04X:%04X", stick.vendorId, stick.productId));
      found.set("driver", driverName(stick)).set("problem", stick.problem);
      say(found.set("port", stick.portName).set("instance", stick.instanceId));
    }
  }
  antusb::OpenResult opened = antusb::openStick(sticks);
  const Lock guard(lock);
  problemMessage = opened.message;
  stickOpen = opened.transport != nullptr;
  if (opened.transport) {
    pv::Json object = pv::Json::object().set("event", "stick-opened");
    object.set("model", antusb::stickModelName(opened.productId)).set("driver", opened.transport->kind);
    say(object.set("path", opened.transport->describe).set("detail", opened.detail));
    // The manager starts afresh with the new stick, under the lock and before the first call of
    // serve.
    manager.reset(nowSeconds());
    drainEvents();
  } else if (!opened.message.empty() && opened.message != lastMessage) {
    pv::Json object = stickObject("driver-problem", sticks.front());
    object.set("driver", driverName(sticks.front())).set("problem", sticks.front().problem);
    say(object.set("message", opened.message).set("detail", opened.detail));
  }
  lastMessage = opened.message;
  // The move is spelled out because a member of a local object is not moved by a plain return.
  return std::move(opened.transport);
}

// One turn with an open stick. False when it is gone.
bool AntSensors::Impl::serve(antusb::Transport& stick, double& nextData) {
  {
    const Lock guard(lock);
    const double now = nowSeconds();
    manager.tick(now);
    // The first of these comes about ten seconds after the search that found the stick, then one
    // every ten seconds.
    if (nextData <= now) {
      manager.emitData(now);
      nextData = now + dataSeconds;
    }
    drainEvents();
  }
  if (!writeOutgoing(stick)) return false;
  std::array<std::uint8_t, 64> buffer;
  const int count = stick.read(buffer, readMs);
  // Zero bytes mean that nothing came within readMs and the stick is still there; a negative count
  // means that it is gone.
  if (count <= 0) return count == 0;
  const Lock guard(lock);
  manager.feed(std::span(buffer).first(static_cast<std::size_t>(count)), nowSeconds());
  return true;
}

// Messages are taken under the lock and written without it. The first failed write ends the
// sending, and the messages after it are dropped; serve then reports the stick as gone.
bool AntSensors::Impl::writeOutgoing(antusb::Transport& stick) {
  std::vector<pv::Bytes> messages;
  {
    const Lock guard(lock);
    messages = manager.takeOutgoing();
  }
  return std::all_of(messages.begin(), messages.end(),
                     [&](const pv::Bytes& message) { return stick.write(message); });
}

// The caller holds the lock; taking it here again would block, as std::mutex is not recursive.
void AntSensors::Impl::loadRemembered() {
  if (rememberedPath.empty()) return;
  std::vector<std::string> ids;
  const pv::Json file = readRiderFileAt(rememberedPath);
  for (const pv::Json& device : file["devices"].items()) ids.push_back(pv::jsonStringOr(device["id"], ""));
  manager.restorePaired(ids);
  first = {pv::jsonStringOr(file["primary"], ""), pv::jsonStringOr(file["primaryHr"], "")};
}

void AntSensors::Impl::saveRemembered() {
  pv::Json list = pv::Json::array();
  pv::Json file = pv::Json::object().set("format", "pelvantir-ant-sensors/1");
  {
    const Lock guard(lock);
    // The flag is cleared before the file is written, so a change made during the writing sets it
    // again and is saved on the next turn.
    if (!std::exchange(rememberDirty, false) || rememberedPath.empty()) return;
    for (const std::string& id : manager.pairedIds()) list.push(pv::Json::object().set("id", id));
    if (!first.power.empty()) file.set("primary", first.power);
    if (!first.heartRate.empty()) file.set("primaryHr", first.heartRate);
  }
  file.set("devices", list);
  // Written after the lock is released, so a slow disk does not hold up the callers.
  if (!writeRiderFileAt(rememberedPath, file.dump(2)))
    say(pv::Json::object().set("event", "remember-error").set("file", rememberedPath));
}

void AntSensors::Impl::changePairing(const std::string& id,
                                     bool (pv::ant::DeviceManager::*change)(const std::string&)) {
  {
    const Lock guard(lock);
    // Only a change that the manager reports as made causes the file to be written.
    if ((manager.*change)(id)) rememberDirty = true;
    drainEvents();
  }
  // Without this, a change made during a search pause could wait up to three seconds to be saved.
  wake.notify_all();
}

// --- the handle ---

AntSensors::AntSensors() : impl_(std::make_unique<Impl>()) {}
AntSensors::~AntSensors() {
  stop();
}

void AntSensors::start(const std::string& rememberedFile) {
  // A second start while the thread is there changes nothing. Below, the choices are loaded before
  // the thread starts, so its first turn already knows the paired devices.
  if (impl_->worker.started()) return;
  {
    const Impl::Lock guard(impl_->lock);
    impl_->rememberedPath = rememberedFile;
    impl_->stopRequested = false;
    impl_->loadRemembered();
    impl_->say(pv::Json::object().set("event", "start").set("remembered", impl_->manager.pairedIds().size()));
  }
  if (!impl_->worker.start([this] { impl_->run(); }))
    impl_->say(pv::Json::object().set("event", "no-thread"));
}

void AntSensors::stop() {
  askToStop();
  // A million seconds is over eleven days, in effect a wait without limit.
  joinUntil(nowSeconds() + 1e6);
}

void AntSensors::askToStop() {
  {
    const Impl::Lock guard(impl_->lock);
    // Only the first request counts, so a later stop, such as that of the destructor, does not
    // push the deadline back.
    if (std::exchange(impl_->stopRequested, true)) return;
    impl_->stopDeadline = nowSeconds() + flattenSeconds;
    impl_->manager.flatten(nowSeconds());
  }
  impl_->wake.notify_all();
}

bool AntSensors::joinUntil(double nowSeconds) {
  return impl_->worker.joinUntil(nowSeconds);
}

void AntSensors::connect(const std::string& id) {
  impl_->changePairing(id, &pv::ant::DeviceManager::connect);
}
void AntSensors::disconnect(const std::string& id) {
  impl_->changePairing(id, &pv::ant::DeviceManager::disconnect);
}

void AntSensors::setFirst(const First& first) {
  {
    const Impl::Lock guard(impl_->lock);
    impl_->first = first;
    impl_->rememberDirty = true;
  }
  impl_->wake.notify_all();
}
AntSensors::First AntSensors::first() const {
  const Impl::Lock guard(impl_->lock);
  return impl_->first;
}

void AntSensors::searchAgain() {
  const Impl::Lock guard(impl_->lock);
  impl_->manager.searchAgain(nowSeconds());
}

void AntSensors::dismissPowerLoss() {
  const Impl::Lock guard(impl_->lock);
  impl_->manager.dismissPowerLoss();
}

SensorRoles AntSensors::reading() const {
  const Impl::Lock guard(impl_->lock);
  const pv::ant::AntReading reading = impl_->manager.snapshot(nowSeconds());
  // A role is filled only where the manager has a value; the others keep their defaults, so a
  // missing value is not taken for a zero.
  SensorRoles roles;
  if (reading.hasPower) roles.powerW = reading.power;
  if (reading.hasCadence) roles.cadenceRpm = reading.cadence;
  if (reading.hasHeartRate) roles.heartRateBpm = reading.heartRate;
  roles.powerLost = reading.powerStale;
  roles.powerSource = reading.powerSource;
  if (reading.trainerPresent) roles.control = "FE-C";
  return roles;
}

void AntSensors::setGrade(double grade, double massKg) {
  // An infinite or undefined number would otherwise reach the trainer's commands. The manager
  // takes per cent: 0.05 is passed on as 5.
  if (!std::isfinite(grade) || !std::isfinite(massKg)) return;
  const Impl::Lock guard(impl_->lock);
  impl_->manager.setGrade(grade * 100, massKg, nowSeconds());
}

void AntSensors::flatten() {
  const Impl::Lock guard(impl_->lock);
  impl_->manager.flatten(nowSeconds());
}

// Looks at paired trainers only. One accepted command is enough for 1, whatever failed besides.
// Without any, 4 failed and 2 rejected make 6, which is above the patience of 5 and gives -1; with
// 5 the answer stays open.
int AntSensors::slopeStatus() const {
  constexpr int patience = 5;
  const Impl::Lock guard(impl_->lock);
  for (const auto& [id, device] : impl_->manager.devices()) {
    if (!device.connected || device.type != pv::ant::fitnessTrainer) continue;
    if (device.controlOk > 0) return 1;
    if (device.controlFailed + device.controlRejected > patience) return -1;
  }
  return 0;
}

std::vector<DeviceView> AntSensors::devices() const {
  const Impl::Lock guard(impl_->lock);
  const double now = nowSeconds();
  std::vector<DeviceView> rows;
  for (const auto& [id, device] : impl_->manager.devices()) {
    // Paired devices are listed even when silent; others leave the list 30 seconds after they were
    // last heard.
    if (!device.connected && !(device.seen && now - device.lastSeen <= listedSeconds)) continue;
    DeviceView row;
    row.id = id;
    row.name = std::string(pv::ant::deviceName(device.type)) + " " + std::to_string(device.number);
    row.kinds = std::string("ANT+ · ") + pv::ant::deviceMeasures(device.type);
    row.status = statusOf(device, now);
    if (row.status == LinkStatus::connected) row.control = liveLine(device, now);
    row.wanted = device.connected;
    // The same for all rows: it tells whether a stick is open, not whether this device answers.
    row.reachable = impl_->stickOpen;
    rows.push_back(std::move(row));
  }
  return rows;
}

std::string AntSensors::problemMessage() const {
  const Impl::Lock guard(impl_->lock);
  return impl_->problemMessage;
}

std::vector<std::string> AntSensors::takeEvents() {
  {
    const Impl::Lock guard(impl_->lock);
    // Moves the manager's own events into the queue first, so that the caller gets them now and
    // not after the thread's next turn.
    impl_->drainEvents();
  }
  return impl_->events.take();
}

}  // namespace pvw
