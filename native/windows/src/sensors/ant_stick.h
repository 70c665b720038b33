#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/usb.h"

// Which ANT stick is plugged in, which way leads to it, and what to tell the rider when none does.
namespace pvw::antusb {

struct StickInfo {
  std::string name;
  std::uint16_t vendorId = 0, productId = 0;
  std::string service;     // the kernel's driver; empty when none has taken the stick
  std::string instanceId;  // the USB place, such as "1-2.3"
  std::string portName;    // the driver's serial port; empty when it makes none
  int problem = 0;
};

const char* stickModelName(std::uint16_t productId);

// The sticks among these devices. PELVANTIR_ANT_PORT adds one behind that terminal, while it exists.
std::vector<StickInfo> listSticks(const std::vector<platform::UsbDevice>& devices);

// An open stick. For the thread that opened it.
struct Transport {
  std::unique_ptr<platform::ByteDevice> device;
  std::string kind;      // "serial" or "USB"
  std::string describe;  // the port, or "USB " and the place

  bool write(std::span<const std::uint8_t> bytes) { return device->write(bytes); }
  int read(std::span<std::uint8_t> buffer, int timeoutMs) { return device->read(buffer, timeoutMs); }
  std::string lastError() const { return describe + " " + device->lastError; }
};

struct OpenResult {
  std::unique_ptr<Transport> transport;  // null when none could be opened
  std::string message;                   // why, for the rider; empty also when there is no stick
  std::string detail;                    // what was tried, for the log
  std::uint16_t productId = 0;
};

// How devices are opened. A test brings its own.
struct Openers {
  std::function<platform::OpenedDevice(const std::string& port)> serial = platform::openSerialPort;
  std::function<platform::OpenedDevice(const std::string& place)> usb = platform::openUsbDevice;
};
OpenResult openStick(const std::vector<StickInfo>& sticks, const Openers& openers = {});

}  // namespace pvw::antusb
