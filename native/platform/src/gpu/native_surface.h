#pragma once
#include "platform/window.h"
// Behind our own headers: those of the window systems define words like "None".
#include <vulkan/vulkan.h>

namespace platform::gpu {

VkSurfaceKHR makeNativeSurface(VkInstance instance, const NativeWindow& window);  // null on failure

}  // namespace platform::gpu
