#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "platform/gpu.h"

// For tests that draw. All of them share the software device of their process, because starting one is slow;
// a message of the validation layer fails the test in which it appears.
namespace support {

platform::gpu::Device& gpuDevice();

// While it lives, gpuDevice() is a software device as riders have it: it draws by other names than under the validation
// layer. What was made before belongs to the other device.
class WithoutValidation {
 public:
  WithoutValidation();
  ~WithoutValidation();
};

// The first failure ends the test program: nothing after it could be drawn.
platform::gpu::Shader gpuShader(const std::string& source, const std::string& entry,
                                platform::ShaderStage stage);

struct Picture {
  std::uint32_t width = 0, height = 0;
  std::vector<std::uint8_t> rgba;

  const std::uint8_t* at(std::uint32_t x, std::uint32_t y) const {
    return &rgba[(std::size_t{y} * width + x) * 4];
  }
};
// Submits what was recorded and waits for it.
Picture readPicture(platform::gpu::Commands& commands, const platform::gpu::Texture& texture);

}  // namespace support
