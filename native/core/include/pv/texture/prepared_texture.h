#pragma once
#include <cstddef>
#include <cstdint>
#include <vector>

namespace pv {

// What a texture holds decides how it is compressed and how its mips are averaged.
enum class TextureKind : std::int32_t {
  srgbColour = 0,
  linearColour = 1,
  twoChannel = 2,  // red and green: normals
  oneChannel = 3,
};

// These numbers stand in texture files and reports and never change.
enum class TextureFormat : std::uint32_t {
  rgba8 = 28,
  rgba8Srgb = 29,
  bc4 = 80,
  bc5 = 83,
  bc7 = 98,
  bc7Srgb = 99,
};

// One level inside PreparedTexture::data. A row is one of pixels, or one of 4 x 4 blocks.
struct MipLevel {
  std::uint32_t width = 0, height = 0;
  std::uint32_t rowPitch = 0;
  std::uint32_t offset = 0, size = 0;
};

// A picture ready for the GPU with its whole mip chain. Made on worker threads, uploaded as it stands.
struct PreparedTexture {
  TextureFormat format = TextureFormat::rgba8;
  std::uint32_t width = 0, height = 0;
  bool hasAlpha = false;  // colours are then premultiplied
  bool fromCache = false;
  std::vector<MipLevel> levels;  // the largest first, down to 1 x 1, without gaps
  std::vector<std::uint8_t> data;
};

constexpr std::uint32_t maxTextureSide = 16384;  // so that every offset fits its 32 bits

// Fills levels with the whole chain of a texture whose format and size are set. Answers the bytes of all.
std::size_t layOutLevels(PreparedTexture& texture);

}  // namespace pv
