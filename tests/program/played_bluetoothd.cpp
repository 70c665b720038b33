#include "played_bluetoothd.h"

#include <sdbus-c++/sdbus-c++.h>
#include <signal.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <thread>

#include "platform/clock.h"
#include "platform/scripted_radio.h"
#include "pv/base/text.h"

namespace {

namespace ble = platform::ble;
using Properties = std::map<std::string, sdbus::Variant>;

constexpr const char* builtIn = "/org/bluez/hci0";  // switched off
constexpr const char* stick = "/org/bluez/hci1";

struct Bus {
  Bus() {
    std::FILE* pipe = popen("dbus-daemon --session --fork --print-address=1 --print-pid=1", "r");
    if (!pipe) return;
    char line[512] = "";
    if (std::fgets(line, sizeof line, pipe)) address = pv::trimText(line);
    if (std::fgets(line, sizeof line, pipe)) pid = std::atoi(line);
    pclose(pipe);
    setenv("DBUS_SYSTEM_BUS_ADDRESS", address.c_str(), 1);
  }
  ~Bus() {
    unsetenv("DBUS_SYSTEM_BUS_ADDRESS");
    if (pid > 0) kill(pid, SIGTERM);
  }
  std::string address;
  int pid = 0;
};

std::string longText(const ble::Uuid& uuid) {
  std::string text = pv::toHex(uuid.data(), uuid.size());
  for (const std::size_t at : {8, 13, 18, 23}) text.insert(at, "-");
  return text;
}

std::vector<std::string> flagsOf(int properties) {
  std::vector<std::string> flags;
  if (properties & ble::writeWithoutResponse) flags.push_back("write-without-response");
  if (properties & ble::writeWithResponse) flags.push_back("write");
  if (properties & ble::notify) flags.push_back("notify");
  if (properties & ble::indicate) flags.push_back("indicate");
  return flags;
}

template <typename T>
void constant(sdbus::IObject& object, const char* interface, const char* name, T value) {
  object.registerProperty(name).onInterface(interface).withGetter([value] { return value; });
}

template <typename Function>
void method(sdbus::IObject& object, const char* interface, const char* name, Function function) {
  object.registerMethod(name).onInterface(interface).implementedAs(function);
}

}  // namespace

struct PlayedBluetoothd::Daemon {
  static constexpr const char* deviceInterface = "org.bluez.Device1";
  static constexpr const char* valueInterface = "org.bluez.GattCharacteristic1";

  struct Remote {
    std::unique_ptr<sdbus::IObject> object;
    std::vector<std::unique_ptr<sdbus::IObject>> gatt;  // stays when the link goes, as in a cache
    std::shared_ptr<ble::Device> device;
    ble::Advertisement said;
    bool connected = false, resolved = false;
    bool told = false;  // in this scan
  };

  Bus bus;
  std::unique_ptr<sdbus::IConnection> connection = sdbus::createSystemBusConnection();
  std::unique_ptr<sdbus::IObject> root, unused, adapter;
  std::map<std::uint64_t, Remote> remotes;
  bool powered = true;
  std::atomic<bool> switchedOff = false;
  std::atomic<int> links = 0;
  ble::ScriptedRadio air;
  std::jthread player;  // last: it alone uses all the others

  explicit Daemon(const pv::Json& script) : air(script) {
    root = sdbus::createObject(*connection, "/");
    root->addObjectManager();
    unused = sdbus::createObject(*connection, builtIn);
    constant(*unused, "org.bluez.Adapter1", "Powered", false);
    unused->finishRegistration();
    adapter = sdbus::createObject(*connection, stick);
    method(*adapter, "org.bluez.Adapter1", "SetDiscoveryFilter", [](const Properties&) {});
    method(*adapter, "org.bluez.Adapter1", "StartDiscovery", [this] {
      for (auto& [address, remote] : remotes) remote.told = false;
      air.startScan();
    });
    method(*adapter, "org.bluez.Adapter1", "StopDiscovery", [this] { air.stopScan(); });
    adapter->registerProperty("Powered").onInterface("org.bluez.Adapter1").withGetter([this] {
      return powered;
    });
    adapter->finishRegistration();
    air.listen([this](const ble::Advertisement& said) { show(said); }, {});
    connection->requestName("org.bluez");
    player = std::jthread([this](const std::stop_token& stop) { play(stop); });
  }

  // Bus and radio take turns on one thread, so that neither waits for the other.
  void play(const std::stop_token& stop) {
    for (double before = platform::nowSeconds(); !stop.stop_requested();) {
      while (connection->processPendingRequest()) {
      }
      const double now = platform::nowSeconds();
      air.advance(now - std::exchange(before, now));
      if (switchedOff && std::exchange(powered, false))
        adapter->emitPropertiesChangedSignal("org.bluez.Adapter1", {"Powered"});
      for (auto& [address, remote] : remotes)
        if (remote.connected && !std::exchange(remote.resolved, true))
          remote.object->emitPropertiesChangedSignal(deviceInterface, {"ServicesResolved"});
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
  }

  void show(const ble::Advertisement& said) {
    Remote& remote = remotes[said.address];
    remote.said = said;
    if (std::exchange(remote.told, true)) return;
    if (remote.object) return remote.object->emitPropertiesChangedSignal(deviceInterface, {"RSSI"});
    const std::string address = pv::formatString("%012llX", static_cast<unsigned long long>(said.address));
    std::string colons = address;
    for (const std::size_t at : {10, 8, 6, 4, 2}) colons.insert(at, ":");
    remote.object = sdbus::createObject(*connection, std::string(stick) + "/dev_" + address);
    sdbus::IObject& object = *remote.object;
    std::vector<std::string> services;
    for (const ble::Uuid& one : said.services) services.push_back(longText(one));
    constant(object, deviceInterface, "Address", colons);
    constant(object, deviceInterface, "AddressType", std::string("random"));
    constant(object, deviceInterface, "Name", said.name);
    constant(object, deviceInterface, "RSSI", static_cast<std::int16_t>(said.rssi));
    constant(object, deviceInterface, "UUIDs", services);
    object.registerProperty("Connected").onInterface(deviceInterface).withGetter([&remote] {
      return remote.connected;
    });
    object.registerProperty("ServicesResolved").onInterface(deviceInterface).withGetter([&remote] {
      return remote.resolved;
    });
    object.registerMethod("Connect").onInterface(deviceInterface).implementedAs([this, &remote] {
      connect(remote);
    });
    object.registerMethod("Disconnect").onInterface(deviceInterface).implementedAs([this, &remote] {
      if (remote.device) remote.device->close();
      lose(remote);
    });
    object.finishRegistration();
    object.emitInterfacesAddedSignal();
  }

  void connect(Remote& remote) {
    remote.device = air.open(remote.said.address, 1, [this, &remote] { lose(remote); });
    std::vector<ble::Service> services;
    if (remote.device->services(services) != ble::Status::success)
      throw sdbus::Error("org.bluez.Error.Failed", "le-connection-abort-by-local");
    if (remote.gatt.empty())
      for (const ble::Service& service : services) addService(remote, service);
    remote.connected = true;  // no signal says so: the answer must do
    ++links;
  }

  void lose(Remote& remote) {
    if (std::exchange(remote.connected, false)) --links;
    remote.resolved = false;
    remote.object->emitPropertiesChangedSignal(deviceInterface, {"Connected", "ServicesResolved"});
  }

  void addService(Remote& remote, const ble::Service& service) {
    const std::string path =
        remote.object->getObjectPath() + pv::formatString("/service%04x", service.handle);
    auto object = sdbus::createObject(*connection, path);
    constant(*object, "org.bluez.GattService1", "UUID", longText(service.uuid));
    object->finishRegistration();
    object->emitInterfacesAddedSignal();
    remote.gatt.push_back(std::move(object));
    std::vector<ble::Characteristic> characteristics;
    remote.device->characteristics(service, characteristics);
    for (const ble::Characteristic& one : characteristics)
      addCharacteristic(remote, path + "/char" + pv::toLower(ble::uuidText(one.uuid).substr(0, 8)), one);
  }

  void addCharacteristic(Remote& remote, const std::string& path, const ble::Characteristic& one) {
    auto object = sdbus::createObject(*connection, path);
    const auto value = std::make_shared<ble::Bytes>();
    constant(*object, valueInterface, "UUID", longText(one.uuid));
    constant(*object, valueInterface, "Flags", flagsOf(one.properties));
    object->registerProperty("Value").onInterface(valueInterface).withGetter([value] { return *value; });
    object->registerMethod("StopNotify").onInterface(valueInterface).implementedAs([] {});
    object->registerMethod("StartNotify")
        .onInterface(valueInterface)
        .implementedAs([this, &remote, one, value, raw = object.get()] {
          remote.device->subscribe(one, [value, raw](const ble::Bytes& bytes) {
            *value = bytes;
            raw->emitPropertiesChangedSignal(valueInterface, {"Value"});
          });
        });
    object->registerMethod("WriteValue")
        .onInterface(valueInterface)
        .implementedAs([&remote, one](const ble::Bytes& bytes, const Properties& options) {
          const auto result =
              remote.device->write(one, bytes, options.at("type").get<std::string>() == "request");
          if (result.status == ble::Status::success) return;
          throw sdbus::Error("org.bluez.Error.Failed",
                             pv::formatString("Operation failed with ATT error: 0x%02x",
                                              static_cast<unsigned>(result.protocolError)));
        });
    object->finishRegistration();
    object->emitInterfacesAddedSignal();
    remote.gatt.push_back(std::move(object));
  }
};

PlayedBluetoothd::PlayedBluetoothd(const pv::Json& script) : daemon_(std::make_unique<Daemon>(script)) {}

PlayedBluetoothd::~PlayedBluetoothd() = default;

bool PlayedBluetoothd::holdsADevice() const {
  return daemon_->links > 0;
}

void PlayedBluetoothd::switchOff() {
  daemon_->switchedOff = true;
}
