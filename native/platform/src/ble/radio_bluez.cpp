#include "ble/radio_bluez.h"

#include "ble/bluez.h"
#include "ble/device_bluez.h"
#include "platform/error.h"

namespace platform::ble {
namespace {

constexpr Bluez::Seconds answerTime{5};

class BluezRadio : public Radio {
 public:
  BluezRadio() {
    try {
      bluez_ = std::make_shared<Bluez>();
    } catch (const sdbus::Error&) {
      // No system bus: as without bluetoothd.
    }
  }

  RadioState state() override {
    if (bluez_) {
      const std::lock_guard guard(bluez_->lock);
      if (const std::string path = bluez_->adapter(); !path.empty()) {
        const BluezObject& adapter = bluez_->objects[path];
        if (!adapter.central()) return RadioState::unsupported;
        return adapter.powered ? RadioState::on : RadioState::off;
      }
    }
    // Without bluetoothd the radio is as good as off, if there is one.
    return pv::listFolder("/sys/class/bluetooth").empty() ? RadioState::unsupported : RadioState::off;
  }

  void listen(std::function<void(const Advertisement&)> heard, std::function<void(int)> stopped) override {
    if (!bluez_) return;
    const std::lock_guard guard(bluez_->lock);
    bluez_->heard = std::move(heard);
    bluez_->stopped = std::move(stopped);
  }

  void startScan() override {
    if (!bluez_) throw Error(errorUnspecified, "no system bus");
    std::string adapter;
    {
      const std::lock_guard guard(bluez_->lock);
      adapter = bluez_->adapter();
    }
    if (adapter.empty()) throw Error(errorUnspecified, "no Bluetooth adapter");
    // Every advertisement, not only the first: one that comes again is what restarts a connection.
    const Properties filter = {{"Transport", sdbus::Variant(std::string("le"))},
                               {"DuplicateData", sdbus::Variant(true)}};
    ask(adapter, "SetDiscoveryFilter", filter);
    {
      const std::lock_guard guard(bluez_->lock);
      if (bluez_->connecting > 0) {  // it begins when that has ended
        bluez_->scan = ScanStatus::started;
        return;
      }
    }
    ask(adapter, "StartDiscovery");
    const std::lock_guard guard(bluez_->lock);
    bluez_->scan = ScanStatus::started;
  }

  void stopScan() override {
    if (!bluez_) return;
    std::string adapter;
    {
      const std::lock_guard guard(bluez_->lock);
      adapter = bluez_->adapter();
      bluez_->scan = ScanStatus::stopped;
    }
    if (!adapter.empty()) bluez_->tell(adapter, adapterInterface, "StopDiscovery");
  }

  ScanStatus scanStatus() override {
    if (!bluez_) return ScanStatus::created;
    const std::lock_guard guard(bluez_->lock);
    return bluez_->scan;
  }

  std::shared_ptr<Device> open(std::uint64_t address, int, std::function<void()> lost) override {
    if (!bluez_) return nullptr;
    const std::lock_guard guard(bluez_->lock);
    const std::string below = bluez_->adapter() + "/";  // another radio may know the device, too
    for (const auto& [path, object] : bluez_->objects)
      if (path.starts_with(below) && object.interface == deviceInterface &&
          object.advertisement.address == address)
        return openBluezDevice(bluez_, path, std::move(lost));
    return nullptr;
  }

 private:
  template <typename... Arguments>
  void ask(const std::string& adapter, const char* method, const Arguments&... arguments) {
    const auto reply = bluez_->call(adapter, adapterInterface, method, answerTime, {}, arguments...);
    if (!reply.error.empty()) throw Error(errorUnspecified, reply.error + ": " + reply.text);
  }

  std::shared_ptr<Bluez> bluez_;
};

}  // namespace

std::shared_ptr<Radio> openBluezRadio() {
  return std::make_shared<BluezRadio>();
}

}  // namespace platform::ble
