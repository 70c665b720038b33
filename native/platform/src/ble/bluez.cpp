#include "ble/bluez.h"

namespace platform::ble {
namespace {

constexpr int radioNotAvailable = 1;
constexpr Bluez::Seconds listTime{5};

bool isBelow(const std::string& path, const std::string& parent) {
  return path == parent || path.starts_with(parent + "/");
}

}  // namespace

Bluez::Bluez() : connection_(sdbus::createSystemBusConnection()) {
  root_ = sdbus::createProxy(*connection_, "org.bluez", "/");
  const std::string fromBluez = "type='signal',sender='org.bluez',interface='org.freedesktop.DBus.";
  connection_->addMatch(
      fromBluez + "Properties',member='PropertiesChanged'", [this](auto& signal) { onProperties(signal); },
      sdbus::floating_slot);
  connection_->addMatch(
      fromBluez + "ObjectManager'", [this](auto& signal) { onObjects(signal); }, sdbus::floating_slot);
  connection_->addMatch(
      "type='signal',sender='org.freedesktop.DBus',member='NameOwnerChanged',arg0='org.bluez'",
      [this](auto& signal) { onOwner(signal); }, sdbus::floating_slot);
  connection_->enterEventLoopAsync();
  askForObjects();
  Lock guard(lock);
  waitFor(guard, listTime, [this] { return listed_; });  // devices of the last ride can be opened at once
}

Bluez::~Bluez() {
  connection_->leaveEventLoop();
}

bool Bluez::waitFor(Lock& guard, Seconds longest, const std::function<bool()>& ready) {
  return changed_.wait_for(guard, longest, ready);
}

void Bluez::tell(const std::string& path, const char* interface, const char* method) {
  try {
    sdbus::createProxy(*connection_, "org.bluez", path)
        ->callMethod(method)
        .onInterface(interface)
        .dontExpectReply();
  } catch (const sdbus::Error&) {
    // Only said when a device is let go: a bus that is gone has let it go already.
  }
}

std::string Bluez::adapter() {
  const auto used = objects.find(adapter_);
  if (used != objects.end() && used->second.canScan()) return adapter_;
  adapter_.clear();
  for (const auto& [path, object] : objects) {
    if (object.interface != adapterInterface) continue;
    if (object.canScan()) return adapter_ = path;
    if (adapter_.empty()) adapter_ = path;
  }
  return adapter_;
}

void Bluez::askForObjects() {
  root_->callMethodAsync("GetManagedObjects")
      .onInterface("org.freedesktop.DBus.ObjectManager")
      .withTimeout(listTime)
      .uponReplyInvoke(
          [this](const sdbus::Error* error, const std::map<sdbus::ObjectPath, Interfaces>& found) {
            const std::lock_guard guard(lock);
            if (!error)
              for (const auto& [path, interfaces] : found) addObject(objects, path, interfaces);
            listed_ = true;
            wake();
          });
}

void Bluez::onObjects(sdbus::Message& signal) {
  sdbus::ObjectPath path;
  signal >> path;
  Calls calls;
  if (signal.getMemberName() == "InterfacesAdded") {
    Interfaces interfaces;
    signal >> interfaces;
    Lock guard(lock);
    addObject(objects, path, interfaces);
    if (interfaces.contains(deviceInterface) && heard && scan == ScanStatus::started)
      calls.push_back([call = heard, said = objects[path].advertisement] { call(said); });
    return finish(guard, calls);
  }
  std::vector<std::string> interfaces;
  signal >> interfaces;
  Lock guard(lock);
  const auto object = objects.find(path);
  if (object == objects.end()) return;
  for (const std::string& one : interfaces) {
    if (one != object->second.interface) continue;
    if (one == adapterInterface) endScan(path, calls);
    loseBelow(path, calls);
    std::erase_if(objects, [&](const auto& entry) { return isBelow(entry.first, path); });
    break;
  }
  finish(guard, calls);
}

void Bluez::onProperties(sdbus::Message& signal) {
  const std::string path = signal.getPath();
  std::string interface;
  Properties changed;
  signal >> interface >> changed;
  Calls calls;
  Lock guard(lock);
  const auto found = objects.find(path);
  if (found == objects.end() || found->second.interface != interface) return;
  BluezObject& object = found->second;
  const bool wasConnected = object.connected, wasPowered = object.powered;
  object.update(changed);
  if (wasPowered && !object.powered) endScan(path, calls);
  if (wasConnected && !object.connected) loseBelow(path, calls);
  const bool advertised =
      changed.contains("RSSI") || changed.contains("ServiceData") || changed.contains("ManufacturerData");
  if (interface == deviceInterface && advertised && heard && scan == ScanStatus::started)
    calls.push_back([call = heard, said = object.advertisement] { call(said); });
  // The same value again is news, too: every one is a measurement.
  if (const auto value = changed.find("Value"); value != changed.end())
    for (const auto& listener : listeners)
      if (const auto receiver = listener->received.find(path); receiver != listener->received.end())
        calls.push_back([call = receiver->second, bytes = valueOr(value->second, Bytes())] { call(bytes); });
  finish(guard, calls);
}

void Bluez::onOwner(sdbus::Message& signal) {
  std::string name, before, after;
  signal >> name >> before >> after;
  Calls calls;
  {
    Lock guard(lock);
    endScan(adapter_, calls);
    loseBelow("", calls);
    objects.clear();
    finish(guard, calls);
  }
  if (!after.empty()) askForObjects();
}

// On the bus's own thread, as the signals: a loss that is told next stays a loss.
void Bluez::onDone(const std::string& path, std::string_view method) {
  if (method != "Connect") return;
  // The signal that should say so comes late, or never.
  if (const auto device = objects.find(path); device != objects.end()) device->second.connected = true;
}

void Bluez::loseBelow(const std::string& path, Calls& calls) {
  for (const auto& listener : listeners)
    if (isBelow(listener->path, path) && std::exchange(listener->established, false))
      calls.push_back(listener->lost);
}

void Bluez::endScan(const std::string& adapter, Calls& calls) {
  if (scan != ScanStatus::started || adapter != adapter_) return;
  scan = ScanStatus::aborted;
  if (stopped) calls.push_back([call = stopped] { call(radioNotAvailable); });
}

void Bluez::finish(Lock& guard, const Calls& calls) {
  wake();
  guard.unlock();
  for (const auto& call : calls)
    if (call) call();
}

}  // namespace platform::ble
