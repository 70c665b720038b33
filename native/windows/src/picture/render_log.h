#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "platform/gpu.h"

namespace pvw {

// What one renderer has to say. Its library, textures and world all write here.
struct RenderLog {
  platform::gpu::Device gpu;          // asked for its reason when it was lost
  std::vector<std::string> errors;    // the renderer, a world or a needed feature does not work
  std::vector<std::string> warnings;  // something optional was left out

  // True for success. A failure leaves a line that begins with what was to be made.
  bool check(platform::gpu::Code code, std::string_view name);

  // For a feature that the program can do without: what went wrong since errors held `before` lines becomes
  // warnings that begin with the feature's name.
  void makeOptional(std::size_t before, std::string_view feature);
};

}  // namespace pvw
