#pragma once

namespace platform::gpu {

// While this lives, threads that are started take the name by which processorUse finds the device's own.
class DeviceThreadName {
 public:
  DeviceThreadName();
  ~DeviceThreadName();
  DeviceThreadName(const DeviceThreadName&) = delete;
  DeviceThreadName& operator=(const DeviceThreadName&) = delete;

 private:
  char callers_[16] = {};
};

}  // namespace platform::gpu
