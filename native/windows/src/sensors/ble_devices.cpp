#include "pv/base/text.h"
#include "sensors/ble_service.h"
#include "toolbox/rider_file.h"

namespace pvw {

BleDevice& Sensors::Impl::addDevice(std::uint64_t address) {
  BleDevice& device = devices[address];
  device.address = address;
  device.id = pv::formatString("%012llX", static_cast<unsigned long long>(address));
  order.push_back(address);
  return device;
}

BleDevice* Sensors::Impl::findDevice(std::uint64_t address) {
  const auto found = devices.find(address);
  return found == devices.end() ? nullptr : &found->second;
}

BleDevice* Sensors::Impl::current(std::uint64_t address, int generation) {
  BleDevice* device = findDevice(address);
  return device && !stopping && device->generation == generation ? device : nullptr;
}

BleDevice* Sensors::Impl::find(const std::string& id) {
  BleDevice* device = findDevice(addressOf(id));
  return device && device->id == id ? device : nullptr;
}

std::string Sensors::Impl::nameOf(const std::string& id) {
  const BleDevice* device = find(id);
  return device ? device->name : "";
}

void Sensors::Impl::loadRemembered() {
  if (filePath.empty()) return;
  const pv::Json file = readRiderFileAt(filePath);
  for (const pv::Json& item : file["devices"].items()) {
    const std::string id = normalizeId(pv::jsonStringOr(item["id"], ""));
    const std::uint64_t address = id.size() == 12 ? addressOf(id) : 0;
    if (address == 0 || findDevice(address)) continue;
    BleDevice& device = addDevice(address);
    device.wanted = true;
    device.status = LinkStatus::connecting;
    device.name = pv::jsonStringOr(item["name"], "Sensor");
    device.kinds = kindsOf(pv::jsonStringOr(item["kinds"], ""));
    const std::string type = pv::jsonStringOr(item["addressType"], "");
    device.addressType = type == "public" ? 0 : type == "random" ? 1 : -1;
  }
  pinnedPower = normalizeId(pv::jsonStringOr(file["primary"], ""));
  pinnedHeartRate = normalizeId(pv::jsonStringOr(file["primaryHr"], ""));
}

void Sensors::Impl::saveRemembered() {
  pv::Json file = pv::Json::object(), list = pv::Json::array();
  std::string path;
  {
    const Lock guard(lock);
    path = filePath;
    for (const std::uint64_t address : order) {
      const BleDevice& device = devices[address];
      if (!device.wanted) continue;
      pv::Json item = pv::Json::object();
      item.set("id", device.id).set("name", device.name).set("kinds", kindsText(device.kinds));
      if (device.addressType >= 0) item.set("addressType", device.addressType == 0 ? "public" : "random");
      list.push(item);
    }
    file.set("format", "pelvantir-sensors/1").set("devices", list);
    if (!pinnedPower.empty()) file.set("primary", pinnedPower);
    if (!pinnedHeartRate.empty()) file.set("primaryHr", pinnedHeartRate);
  }
  if (!path.empty() && !writeRiderFileAt(path, file.dump(1)))
    pushEvent("sensor-remember-error", pv::Json::object().set("file", path));
}

void Sensors::Impl::connect(const std::string& id) {
  {
    const Lock guard(lock);
    BleDevice* device = findDevice(addressOf(normalizeId(id)));
    if (!device) return;
    device->wanted = true;
    device->lastError.clear();
    pushEvent("sensor-connect", pv::Json::object().set("name", device->name).set("id", device->id));
    if (device->status != LinkStatus::connected) {
      device->status = LinkStatus::connecting;
      startConnect(*device);
    }
  }
  post([this] { saveRemembered(); });
}

void Sensors::Impl::disconnect(const std::string& id) {
  std::uint64_t address = 0;
  int generation = 0;
  {
    const Lock guard(lock);
    BleDevice* device = findDevice(addressOf(normalizeId(id)));
    if (!device) return;
    device->wanted = false;
    address = device->address;
    generation = device->generation;
    for (std::string* role :
         {&pinnedPower, &pinnedHeartRate, &choice.powerId, &choice.trainerId, &choice.heartRateId})
      if (*role == device->id) role->clear();
    pushEvent("sensor-forget", pv::Json::object().set("name", device->name).set("id", device->id));
  }
  post([this, address, generation] {
    onDisconnected(address, generation);
    saveRemembered();
  });
}

std::vector<DeviceView> Sensors::Impl::views() {
  const Lock guard(lock);
  std::vector<DeviceView> rows;
  for (const std::uint64_t address : order) {
    const BleDevice& device = devices[address];
    DeviceView row;
    row.id = device.id;
    row.name = device.name;
    row.kinds = kindsText(device.kinds);
    row.status = device.status;
    if (device.status == LinkStatus::connected) row.control = device.statusLine();
    row.rssi = device.rssi;
    pv::PrimaryCandidate candidate = device.candidate();
    candidate.trainer &= device.session.started;  // one that is asked for control may refuse
    row.use = pv::roleLabel(candidate, choice);
    const bool givesPower = candidate.powerSource;
    row.idle = candidate.connected && (givesPower || candidate.heartRate) &&
               row.id != (givesPower ? choice.powerId : choice.heartRateId);
    row.wanted = device.wanted;
    rows.push_back(std::move(row));
  }
  return rows;
}

}  // namespace pvw
