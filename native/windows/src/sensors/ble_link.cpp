#include <system_error>

#include "pv/base/text.h"
#include "sensors/ble_service.h"

namespace pvw {

namespace ble = platform::ble;

namespace {

const ble::Uuid& longUuid(int which) {
  static const ble::Uuid uuids[] = {
      ble::parseUuid("A026E005-0A7D-4AB3-97FA-F1500F9FEB8B"),
      ble::parseUuid("6E40FEC2-B5A3-F393-E0A9-E50E24DCCA9E"),
      ble::parseUuid("6E40FEC3-B5A3-F393-E0A9-E50E24DCCA9E"),
  };
  return uuids[which];
}

// A characteristic that carries measurements, if its service is the one that it belongs to.
bool measures(unsigned kind, const ble::Uuid& characteristic) {
  switch (ble::shortNumber(characteristic)) {
    case 0x2AD2:
      return kind == kind::trainer;
    case 0x2A63:
      return kind == kind::power;
    case 0x2A37:
      return kind == kind::heartRate;
    case 0x2A5B:
      return kind == kind::cadence;
    default:
      return false;
  }
}

}  // namespace

void Sensors::Impl::startConnect(BleDevice& device) {
  if (device.attemptRunning || device.session.link || stopping || !radio) return;
  device.attemptRunning = true;
  ++device.generation;
  device.attemptStart = now();
  if (device.status != LinkStatus::lost) device.status = LinkStatus::connecting;
  const auto attempt = [this, address = device.address, generation = device.generation,
                        type = device.addressType] {
    connectThread(address, generation, type);
    const Lock guard(lock);
    if (BleDevice* tried = findDevice(address)) tried->attemptRunning = false;
  };
  if (byHand) return post(attempt);
  if (device.attempt.joinable()) device.attempt.join();  // it has ended: attemptRunning was its last act
  try {
    device.attempt = std::thread(attempt);
  } catch (const std::system_error&) {
    device.attemptRunning = false;  // tried again when the device is heard again
  }
}

void Sensors::Impl::connectThread(std::uint64_t address, int generation, int addressType) {
  const auto link = std::make_shared<BleLink>();
  std::string error;
  try {
    error = buildLink(*link, address, generation, addressType);
    if (error.empty()) {
      bool late = true;
      {
        const Lock guard(lock);
        if (BleDevice* device = current(address, generation)) {
          late = false;
          device->opening = nullptr;
          device->session.link = link;
          device->session.hasFtms = link->ftmsControl.has_value();
          device->session.hasWahoo = link->wahooControl.has_value();
          device->session.hasFec = link->fecWrite.has_value();
          choosePrimary();
        }
      }
      if (late) return link->device->close();
      post([this] { saveRemembered(); });
      selectControl(address, generation);
      if (!link->device->connected()) onDisconnected(address, generation);
      return;
    }
  } catch (const ble::Error& failure) {
    error = hresultText(failure);
  } catch (const std::exception& failure) {
    error = failure.what();
  }
  bool complete = false;
  {
    const Lock guard(lock);
    const BleDevice* device = findDevice(address);
    complete = device && device->session.link == link;
  }
  if (complete) return onDisconnected(address, generation);
  if (link->device) link->device->close();
  onConnectFailed(address, generation, error);
}

// Opens the device and learns what it has. Answers what went wrong.
std::string Sensors::Impl::buildLink(BleLink& link, std::uint64_t address, int generation, int addressType) {
  std::shared_ptr<ble::Radio> opener;
  {
    const Lock guard(lock);
    opener = radio;
  }
  if (!opener) return "the radio was closed";
  const std::weak_ptr<Impl> weak = weak_from_this();
  const auto lost = [weak, address, generation] {
    if (const auto self = weak.lock())
      self->post([raw = self.get(), address, generation] { raw->onDisconnected(address, generation); });
  };
  if (addressType >= 0) {
    try {
      link.device = opener->open(address, addressType, lost);
    } catch (const ble::Error&) {
      // The type may be wrong: some devices change it.
    }
  }
  if (!link.device) link.device = opener->open(address, -1, lost);
  if (!link.device) {
    const Lock guard(lock);
    if (BleDevice* device = current(address, generation)) device->attemptStart = never;  // it was no attempt
    return "not heard yet (the system has no record of this address until it advertises)";
  }
  {
    const Lock guard(lock);
    BleDevice* device = current(address, generation);
    if (!device) return "no longer wanted";
    device->opening = link.device;
  }

  std::vector<ble::Service> services;
  const ble::Status status = link.device->services(services);
  if (status != ble::Status::success) return std::string("services: ") + statusText(status);
  const std::string name = link.device->name();
  {
    const Lock guard(lock);
    if (BleDevice* device = current(address, generation)) {
      device->status = LinkStatus::connected;
      device->everConnected = true;
      device->lastError.clear();
      if (!name.empty()) device->name = name;
      device->connectOrder = ++connections;
      pushEvent("sensor-connected", pv::Json::object().set("name", device->name).set("id", device->id));
    }
  }
  for (const ble::Service& service : services) {
    const std::string log = readService(link, service, address, generation);
    const Lock guard(lock);
    BleDevice* device = current(address, generation);
    if (!device) return "no longer wanted";
    device->kinds |= serviceKind(service.uuid);
    pushEvent("sensor-gatt", pv::Json::object().set("name", device->name).set("service", log));
  }
  return "";
}

// Subscribes to what counts. Answers a line such as "180D[2A37:10,2A38:2]".
std::string Sensors::Impl::readService(BleLink& link, const ble::Service& service, std::uint64_t address,
                                       int generation) {
  const unsigned kind = serviceKind(service.uuid);
  std::string log = ble::uuidText(service.uuid) + "[";
  try {
    std::vector<ble::Characteristic> characteristics;
    const ble::Status status = link.device->characteristics(service, characteristics);
    if (status != ble::Status::success) log += statusText(status);
    for (const ble::Characteristic& one : characteristics) {
      if (&one != &characteristics.front()) log += ",";
      log += ble::uuidText(one.uuid) + pv::formatString(":%x", static_cast<unsigned>(one.properties));
      const bool ftms = ble::shortNumber(one.uuid) == 0x2AD9, wahoo = one.uuid == longUuid(0);
      if (ftms) link.ftmsControl = one;
      if (wahoo) link.wahooControl = one;
      if (one.uuid == longUuid(2)) link.fecWrite = one;
      if (ftms || wahoo || one.uuid == longUuid(1) || measures(kind, one.uuid))
        subscribe(link, one, address, generation);
    }
  } catch (const ble::Error& error) {
    log += hresultText(error);
  }
  return log + "]";
}

void Sensors::Impl::subscribe(BleLink& link, const ble::Characteristic& characteristic, std::uint64_t address,
                              int generation) {
  if (!(characteristic.properties & (ble::notify | ble::indicate))) return;
  const std::weak_ptr<Impl> weak = weak_from_this();
  std::string error;
  try {
    const ble::Status status = link.device->subscribe(
        characteristic, [weak, address, generation, uuid = characteristic.uuid](const ble::Bytes& bytes) {
          if (const auto self = weak.lock()) self->onValue(address, generation, uuid, bytes);
        });
    if (status != ble::Status::success) error = statusText(status);
  } catch (const ble::Error& failure) {
    error = hresultText(failure);
  }
  if (error.empty()) return;
  const Lock guard(lock);
  const BleDevice* device = findDevice(address);
  pushEvent("sensor-notify-error", pv::Json::object()
                                       .set("name", device ? device->name : "")
                                       .set("ch", ble::uuidText(characteristic.uuid))
                                       .set("error", error));
}

void Sensors::Impl::onDisconnected(std::uint64_t address, int generation) {
  std::shared_ptr<BleLink> link;
  std::shared_ptr<ble::Device> opening;
  bool wanted = false;
  {
    const Lock guard(lock);
    BleDevice* device = findDevice(address);
    if (!device || device->generation != generation) return;
    const bool wasConnected = device->status == LinkStatus::connected || device->session.link;
    link = device->session.link;
    opening = std::move(device->opening);
    wanted = device->wanted;
    device->session = {};
    ++device->generation;
    if (wanted) {
      device->status = device->everConnected ? LinkStatus::lost : LinkStatus::connecting;
    } else {
      device->status = LinkStatus::found;
      device->everConnected = false;
    }
    if (wasConnected)
      pushEvent("sensor-disconnected", pv::Json::object().set("name", device->name).set("id", device->id));
    choosePrimary();
  }
  if (link) link->device->close();
  if (opening) opening->close();
  if (!wanted) saveRemembered();
}

void Sensors::Impl::onConnectFailed(std::uint64_t address, int generation, const std::string& text) {
  const Lock guard(lock);
  BleDevice* device = current(address, generation);
  if (!device) return;
  device->opening = nullptr;
  if (device->status != LinkStatus::lost)
    device->status = device->wanted ? LinkStatus::connecting : LinkStatus::found;
  if (std::exchange(device->lastError, text) == text) return;
  pushEvent("sensor-connect-failed",
            pv::Json::object().set("name", device->name).set("id", device->id).set("error", text));
}

}  // namespace pvw
