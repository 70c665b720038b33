#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "platform/gpu.h"

namespace platform::gpu {

// What a binding of a shader wants to see. The compiler gives b, s and t registers numbers of their own, see
// firstSampler and firstTexture.
enum class Need : std::uint8_t {
  nothing,
  constants,
  sampler,
  texture,
  textureArray,
  texelBuffer,  // "Buffer<…>"
  structuredBuffer,
};

// Where the registers of each kind begin; the vertex stage has textures of its own.
inline constexpr std::uint32_t firstSampler = 32;
inline constexpr std::uint32_t firstTexture = 64;
inline constexpr std::uint32_t firstVertexTexture = 96;
inline constexpr std::uint32_t bindingCount = 128;

struct BindingNeed {
  std::uint32_t binding = 0;
  Need need = Need::nothing;
};

// What byte code says about itself.
struct SpirvContents {
  Stage stage = Stage::vertex;
  std::string entry;
  std::vector<ShaderInput> inputs;
  std::vector<BindingNeed> needs;
  std::vector<std::uint32_t> code;  // without the names of the source, which not every driver takes
};

// False when this isn't byte code of a vertex or pixel shader, or names a binding that doesn't exist.
[[nodiscard]] bool readSpirv(Bytes code, SpirvContents& out);

}  // namespace platform::gpu
