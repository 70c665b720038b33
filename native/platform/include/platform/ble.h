#pragma once
#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "pv/base/file.h"

// Bluetooth LE as a central: hear devices, open them, read and write their characteristics. Calls block the
// caller's thread; callbacks come on the layer's own. Three rules hold for every radio: a callback never
// comes inside a call, close never waits for a running callback, and close makes calls that still wait answer
// "unreachable".
namespace platform::ble {

using pv::Bytes;

// In the order it is written in: "0000180d-0000-1000-8000-00805f9b34fb" begins with 00 00 18 0D.
using Uuid = std::array<std::uint8_t, 16>;

Uuid shortUuid(std::uint16_t number);    // in the Bluetooth base
Uuid parseUuid(std::string_view text);   // all zero when it is none
int shortNumber(const Uuid& uuid);       // -1 when it is not in the Bluetooth base
std::string uuidText(const Uuid& uuid);  // "180D", or the long form in upper case

enum class RadioState { on, off, unsupported, unknown };
enum class Status { success, unreachable, protocolError, accessDenied };
enum class ScanStatus { created, started, stopping, stopped, aborted };

struct Advertisement {
  std::uint64_t address = 0;
  int addressType = -1;  // 0 public, 1 random, -1 unknown
  int rssi = 0;          // dBm
  std::string name;
  std::vector<Uuid> services;
  std::vector<std::pair<int, Bytes>> sections;  // type and content, such as 0x16 service data
  bool scanResponse = false;
};

struct Service {
  Uuid uuid{};
  int handle = 0;
};

enum Property { writeWithoutResponse = 0x04, writeWithResponse = 0x08, notify = 0x10, indicate = 0x20 };
struct Characteristic {
  Uuid uuid{};
  int properties = 0;  // bits of Property
  int handle = 0;
};

struct WriteResult {
  Status status = Status::success;
  int protocolError = -1;  // the device's own number, when it gave one
};

struct Error : std::runtime_error {
  Error(std::uint32_t number, const std::string& text) : std::runtime_error(text), code(number) {}
  std::uint32_t code;
};

// One opened device. Any call may throw Error.
class Device {
 public:
  virtual ~Device() = default;  // closes
  virtual std::string name() = 0;
  virtual bool connected() = 0;
  virtual Status services(std::vector<Service>& found) = 0;  // connects; ends within 30 s
  virtual Status characteristics(const Service& service, std::vector<Characteristic>& found) = 0;
  // received may be called before this returns. Ends within 10 s.
  virtual Status subscribe(const Characteristic& characteristic,
                           std::function<void(const Bytes&)> received) = 0;
  virtual WriteResult write(const Characteristic& characteristic, const Bytes& bytes, bool withResponse) = 0;
  virtual void close() = 0;  // may be called twice
};

class Radio {
 public:
  virtual ~Radio() = default;
  virtual RadioState state() = 0;
  // Every advertisement is delivered, repeated ones too. stopped gets 0 after a wanted stop, else the number
  // of what went wrong: 1 radio not available, 4 anything else. Called once, before the first scan; giving
  // empty functions ends both.
  virtual void listen(std::function<void(const Advertisement&)> heard,
                      std::function<void(int error)> stopped) = 0;
  virtual void startScan() = 0;
  virtual void stopScan() = 0;
  virtual ScanStatus scanStatus() = 0;
  // Null when the system has no record of the address. lost is called when an established link ends by
  // itself.
  virtual std::shared_ptr<Device> open(std::uint64_t address, int addressType,
                                       std::function<void()> lost) = 0;
};

// The system's radio; the scripted one when PELVANTIR_RADIO is set.
std::shared_ptr<Radio> openRadio();

}  // namespace platform::ble
