#pragma once
#include <string>

namespace pvw {

struct DeviceView;

// "KICKR 4295  ·  trainer power cadence", and what the sensor does now.
std::string deviceLabel(const DeviceView& device);
std::string deviceState(const DeviceView& device);

}  // namespace pvw
