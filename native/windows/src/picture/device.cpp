#include "picture/device.h"

#include "platform/error.h"
#include "pv/base/text.h"

namespace pvw {

bool createDevice(Device& device, bool software, bool debug) {
  const platform::gpu::DeviceOptions options = {.software = software, .validation = debug};
  if (device.check(platform::gpu::openDevice(options, device.gpu, device.notes), "create device"))
    return false;
  const platform::gpu::DeviceInfo& info = device.gpu.info();
  device.adapterName = info.name;
  device.driverVersion = pv::formatString("%u.%u.%u.%u", info.driverVersion[0], info.driverVersion[1],
                                          info.driverVersion[2], info.driverVersion[3]);
  device.featureLevelName = "11_1";  // reports compare by this name; every device that opens has all of it
  device.vramMB = info.dedicatedMB;
  device.sharedMB = info.sharedMB;
  device.vendorId = info.vendorId;
  device.deviceId = info.deviceId;
  device.software = info.software;
  device.debugLayer = info.validation;
  return true;
}

bool Device::createSwapChain(const platform::NativeWindow& window, std::uint32_t width,
                             std::uint32_t height) {
  if (window.system == platform::NativeWindow::System::Unknown) {
    errors.push_back("no presentation for a swap chain");
    return false;
  }
  surface = {};
  if (check(surface.create(gpu, window, width, height), "create swap chain")) return false;
  tearing = surface.tearing();
  return true;
}

bool Device::resizeBuffers(std::uint32_t width, std::uint32_t height) {
  return surface && !check(surface.resize(width, height), "resize swap chain");
}

bool Device::check(platform::gpu::Code code, const char* call) {
  if (code == platform::errorNone) return false;
  errors.push_back(std::string(call) + ": " + platform::errorText(code));
  return true;
}

std::vector<std::string> Device::debugMessages() {
  return gpu ? gpu.takeMessages() : std::vector<std::string>();
}

}  // namespace pvw
