#include <unistd.h>

#include <charconv>

#include "platform/usb.h"
#include "pv/base/file.h"
#include "pv/base/text.h"

namespace platform {
namespace {

std::string readLine(const std::string& path) {
  pv::Bytes bytes;
  if (!pv::readFile(path, bytes)) return "";
  return pv::trimText(std::string(bytes.begin(), bytes.end()));
}

std::uint16_t readHex(const std::string& path) {
  const std::string text = readLine(path);
  std::uint16_t number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number, 16);
  return number;
}

std::string linkName(const std::string& path) {
  char target[512];
  const ssize_t length = readlink(path.c_str(), target, sizeof target);
  return length <= 0 ? "" : pv::fileName(std::string(target, static_cast<std::size_t>(length)));
}

}  // namespace

std::vector<UsbDevice> listUsbDevices(const std::string& folder) {
  std::vector<UsbDevice> devices;
  for (const pv::FolderEntry& entry : pv::listFolder(folder)) {
    const std::string path = pv::joinPath(folder, entry.name);
    UsbDevice device;
    device.vendorId = readHex(pv::joinPath(path, "idVendor"));  // interfaces and hubs' ports have none
    if (device.vendorId == 0) continue;
    device.productId = readHex(pv::joinPath(path, "idProduct"));
    device.product = readLine(pv::joinPath(path, "product"));
    device.place = entry.name;
    const std::string interface = pv::joinPath(path, entry.name + ":1.0");
    device.driver = linkName(pv::joinPath(interface, "driver"));
    for (const pv::FolderEntry& child : pv::listFolder(interface))
      if (child.name.starts_with("ttyUSB")) device.serialPort = "/dev/" + child.name;
    devices.push_back(std::move(device));
  }
  return devices;
}

}  // namespace platform
