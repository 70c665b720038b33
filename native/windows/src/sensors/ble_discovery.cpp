#include <algorithm>
#include <utility>

#include "pv/base/text.h"
#include "sensors/ble_service.h"

namespace pvw {

namespace ble = platform::ble;

namespace {

constexpr double scanSeconds = 20, restartSeconds = 5, retrySeconds = 3, gatherSeconds = 2;
constexpr std::size_t mostNames = 2000;
constexpr int mostReports = 120;  // of one scan
constexpr int serviceData = 0x16;

// Straps that keep their services to themselves until they are connected.
constexpr const char* strapNames[] = {"Polar H", "Polar OH",   "Polar Verity", "Polar Sense", "TICKR",
                                      "HRM",     "Garmin HRM", "COOSPO",       "Wahoo HRM"};

// What one advertisement says about its sender.
struct Heard {
  std::vector<std::string> services;
  unsigned kinds = 0;
  bool matched = false;
  std::string how;
};

Heard classify(const ble::Advertisement& advertisement) {
  static const ble::Uuid fec = ble::parseUuid("6E40FEC1-B5A3-F393-E0A9-E50E24DCCA9E");
  Heard heard;
  for (const ble::Uuid& service : advertisement.services) {
    heard.services.push_back(ble::uuidText(service));
    if (!serviceKind(service) && service != fec) continue;
    heard.matched = true;
    heard.kinds |= serviceKind(service);
    heard.how = "service";
  }
  for (const auto& [type, bytes] : advertisement.sections) {
    if (type != serviceData || bytes.size() < 2) continue;
    const ble::Uuid service = ble::shortUuid(static_cast<std::uint16_t>(bytes[0] | bytes[1] << 8));
    heard.services.push_back(ble::uuidText(service) + " (data)");
    if (!serviceKind(service)) continue;
    heard.matched = true;
    heard.kinds |= serviceKind(service);
    if (heard.how.empty()) heard.how = "service data";
  }
  return heard;
}

pv::Json seenObject(std::uint64_t address, const Sighting& sighting) {
  pv::Json services = pv::Json::array();
  for (const std::string& service : sighting.services) services.push(service);
  // Devices that are no sensors are the neighbours': their ids are not written down.
  const std::string id = sighting.matched
                             ? pv::formatString("%012llX", static_cast<unsigned long long>(address))
                             : pv::formatString("…%04X", static_cast<unsigned>(address & 0xFFFF));
  std::string kinds = kindsText(sighting.kinds);
  if (sighting.matched && kinds.empty()) kinds = "trainer";
  pv::Json object = pv::Json::object();
  object.set("name", sighting.name).set("services", services).set("rssi", sighting.rssi);
  object.set("matched", sighting.matched).set("kinds", kinds).set("how", sighting.how);
  return object.set("scanResponse", sighting.scanResponse).set("id", id);
}

}  // namespace

void Sensors::Impl::scan() {
  {
    const Lock guard(lock);
    if (!std::exchange(scanning, true)) {
      sightings.clear();
      seenReported = 0;
    }
    scanUntil = now() + scanSeconds;
  }
  post([this] { updateWatcher(); });
}

void Sensors::Impl::updateWatcher() {
  bool needed = false, radioDown = false, mayStart = false;
  const double time = now();
  {
    const Lock guard(lock);
    if (scanning && time >= scanUntil) {
      scanning = false;
      reportSeen(true);
    }
    for (auto& [address, device] : devices) connectIfHeard(device);
    needed = scanning || std::any_of(devices.begin(), devices.end(), [](const auto& entry) {
               return entry.second.wanted && !entry.second.session.link;
             });
    radioDown = radioText == "unsupported" || radioText == "off";
    mayStart = watcherError == 0 || time - lastWatcherStart_ >= restartSeconds;
  }
  std::string state = scanState_;
  try {
    const ble::ScanStatus status = radio->scanStatus();
    const bool started = status == ble::ScanStatus::started;
    if (needed && !started && status != ble::ScanStatus::stopping) {
      if (radioDown) {
        state = "waiting for the radio";
      } else if (mayStart) {
        {
          const Lock guard(lock);
          watcherError = 0;
        }
        lastWatcherStart_ = time;
        radio->startScan();
        state = "scanning";
      }
    } else if (!needed && started) {
      radio->stopScan();
      state = "idle";
    }
  } catch (const ble::Error& error) {
    state = "scan error " + hresultText(error);
  }
  if (state == scanState_) return;
  scanState_ = state;
  pushEvent("sensor-scan", pv::Json::object().set("state", state));
}

void Sensors::Impl::onAdvertisement(const ble::Advertisement& advertisement) {
  Heard heard = classify(advertisement);
  const std::uint64_t address = advertisement.address;
  std::string name = advertisement.name;

  const Lock guard(lock);
  if (stopping) return;
  if (name.empty()) {
    if (const auto known = nameCache.find(address); known != nameCache.end()) name = known->second;
  } else if (nameCache.size() < mostNames) {
    nameCache[address] = name;
  }
  if (!heard.matched) {
    for (const char* strap : strapNames) {
      if (!name.starts_with(strap)) continue;
      heard.matched = true;
      heard.kinds |= kind::heartRate;
      heard.how = "name";
      break;
    }
  }
  if (scanning) {
    auto [at, first] = sightings.try_emplace(address);
    Sighting& sighting = at->second;
    if (first) sighting.firstSeen = now();
    if (!name.empty()) sighting.name = name;
    sighting.services.insert(heard.services.begin(), heard.services.end());
    sighting.rssi = std::max(sighting.rssi, advertisement.rssi);
    sighting.scanResponse |= advertisement.scanResponse;
    if (heard.matched) {
      sighting.matched = true;
      sighting.kinds |= heard.kinds;
      if (sighting.how.empty() || sighting.how == "name") sighting.how = heard.how;
    }
  }
  BleDevice* device = findDevice(address);
  if (!device) {
    if (!heard.matched || !scanning) return;
    device = &addDevice(address);
  }
  device->rssi = advertisement.rssi;
  device->kinds |= heard.kinds;
  if (advertisement.addressType >= 0) device->addressType = advertisement.addressType;
  if (!name.empty() && device->name == "Sensor") device->name = name;
  device->heardAt = now();
  connectIfHeard(*device);
}

// Also when the pause after an attempt is over: some radios tell of a device but once in half a minute.
void Sensors::Impl::connectIfHeard(BleDevice& device) {
  if (device.wanted && device.status != LinkStatus::connected && device.heardAt > device.attemptStart &&
      now() - device.attemptStart > retrySeconds)
    startConnect(device);
}

void Sensors::Impl::onWatcherStopped(int error) {
  const Lock guard(lock);
  watcherError = error;
  if (error == 0 || std::exchange(reportedStopError, error) == error) return;
  pushEvent("sensor-scan-stopped", pv::Json::object().set("error", error));
}

// Late, so that what a device says about itself in several pieces comes as one line.
void Sensors::Impl::reportSeen(bool force) {
  for (auto& [address, sighting] : sightings) {
    if (sighting.reported || (!force && now() - sighting.firstSeen < gatherSeconds)) continue;
    sighting.reported = true;
    if (++seenReported <= mostReports) pushEvent("sensor-seen", seenObject(address, sighting));
  }
}

}  // namespace pvw
