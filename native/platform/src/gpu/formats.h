#pragma once
#include <vulkan/vulkan.h>

#include "platform/gpu.h"

namespace platform::gpu {

// How the card's interface names a format, and how its texels are stored.
struct FormatInfo {
  Format format = Format::none;
  VkFormat vulkan = VK_FORMAT_UNDEFINED;
  std::uint32_t blockBytes = 0;   // of a texel, or of a block of 4 × 4
  Format partner = Format::none;  // the other one of a plain and an sRGB form
  bool integer = false;
};
const FormatInfo& formatInfo(Format format);  // of Format::none for an unknown number

}  // namespace platform::gpu
