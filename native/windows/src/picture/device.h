#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "platform/gpu.h"
#include "platform/window.h"

namespace pvw {

// The graphics card as the program knows it: the device, the window's back buffer, and what to tell people
// about both. Owned by the application, made before any renderer. The surface belongs to the main thread.
class Device {
 public:
  platform::gpu::Device gpu;
  platform::gpu::Surface surface;  // empty without a window

  std::string adapterName;
  std::string driverVersion;
  std::string featureLevelName = "?";
  std::uint64_t vramMB = 0, sharedMB = 0;
  std::uint32_t vendorId = 0, deviceId = 0;
  bool software = false;
  bool debugLayer = false;
  bool tearing = false;

  std::vector<std::string> errors;  // a line for each failed call
  std::vector<std::string> notes;   // a line for each thing that the start had to give up

  [[nodiscard]] bool createSwapChain(const platform::NativeWindow& window, std::uint32_t width,
                                     std::uint32_t height);
  // Drop every reference to the old back buffer first.
  [[nodiscard]] bool resizeBuffers(std::uint32_t width, std::uint32_t height);

  // True when the call FAILED, after noting why. The renderer's own check answers the opposite.
  [[nodiscard]] bool check(platform::gpu::Code code, const char* call);

  std::vector<std::string> debugMessages();  // and forgets them
};

// The last line of errors says why there is none.
[[nodiscard]] bool createDevice(Device& device, bool software, bool debug);

}  // namespace pvw
