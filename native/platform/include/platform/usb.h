#pragma once
#include <string>
#include <vector>

#include "platform/serial.h"

namespace platform {

// A device at a USB port, as the kernel lists it.
struct UsbDevice {
  std::uint16_t vendorId = 0, productId = 0;
  std::string product;     // its name for itself; may be empty
  std::string place;       // "1-2.3"
  std::string driver;      // of its first interface; empty when there is none
  std::string serialPort;  // "/dev/ttyUSB0" when the driver makes one
};
std::vector<UsbDevice> listUsbDevices(const std::string& folder = "/sys/bus/usb/devices");

// Speaks with the first interface past the kernel's driver, which comes back at the end.
OpenedDevice openUsbDevice(const std::string& place);

}  // namespace platform
