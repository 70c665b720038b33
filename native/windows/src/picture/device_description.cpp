#include "picture/device_description.h"

#include <cmath>

#include "picture/device.h"
#include "platform/screen.h"
#include "platform/system.h"
#include "pv/base/version.h"

namespace pvw {
namespace {

pv::Json describeCard(const Device& device) {
  pv::Json json = pv::Json::object();
  json.set("renderer", device.adapterName);
  json.set("api", "Vulkan 1.3 (feature level " + device.featureLevelName + ")");
  json.set("vramMB", device.vramMB).set("sharedMB", device.sharedMB).set("driver", device.driverVersion);
  json.set("vendorId", device.vendorId).set("deviceId", device.deviceId);
  return json.set("software", device.software);
}

}  // namespace

pv::Json describeDevice(const Device& device, int viewportWidth, int viewportHeight, int refreshHz) {
  const platform::Screen screen = platform::primaryScreen();
  const double memoryGB = static_cast<double>(platform::totalPhysicalMemoryMB()) / 1024;
  pv::Json json = pv::Json::object();
  json.set("browser", std::string("Pelvantir Windows ") + pv::appVersion);
  json.set("os", platform::systemName()).set("model", platform::processorName());
  json.set("gl", describeCard(device)).set("tier", "native");
  json.set("mobile", false).set("standalone", true).set("native", true);
  json.set("screen", pv::Json::array().push(screen.width).push(screen.height));
  json.set("viewport", pv::Json::array().push(viewportWidth).push(viewportHeight));
  json.set("dpr", screen.dotsPerInch / 96.0);
  json.set("maxFps", refreshHz > 1 ? refreshHz : 60);  // some displays report 1 for "the usual"
  json.set("cores", platform::logicalProcessors());
  json.set("deviceMemoryGB", std::round(memoryGB * 10) / 10).set("online", true);
  json.set("tz", platform::timeZoneName()).set("lang", platform::localeName());
  return json.set("href", "pelvantir-windows://app");
}

}  // namespace pvw
