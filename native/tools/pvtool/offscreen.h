#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "platform/gpu.h"
#include "shared/command.h"

// Prints what had to be given up. --warp takes the software device, --validate the validation layer. Answers an
// error text, empty when fine; so do the others.
std::string openDevice(tools::Arguments& arguments, platform::gpu::Device& device);

// A picture that is drawn without a window.
struct Offscreen {
  platform::gpu::Texture target;
  platform::gpu::Commands commands;

  std::string make(platform::gpu::Device& device, int width, int height);
  std::string take(std::vector<std::uint8_t>& rgba);  // what has been drawn so far
};
