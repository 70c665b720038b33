/*
 * Lists the levels of a texture from full size down to 1 by 1, packed one after another, and
 * returns the bytes they take together.
 */
#include "pv/texture/prepared_texture.h"

#include <algorithm>

namespace pv {

std::size_t layOutLevels(PreparedTexture& texture) {
  const bool pixels = texture.format == TextureFormat::rgba8 || texture.format == TextureFormat::rgba8Srgb;
  const std::uint32_t unitSide = pixels ? 1 : 4;
  const std::uint32_t unitBytes = pixels ? 4 : texture.format == TextureFormat::bc4 ? 8 : 16;
  texture.levels.clear();
  std::uint32_t offset = 0;
  for (std::uint32_t width = texture.width, height = texture.height;;) {
    MipLevel level = {.width = width, .height = height, .rowPitch = 0, .offset = offset, .size = 0};
    // Started blocks count whole: 10 pixels of BC7 make 3 blocks, 48 bytes.
    level.rowPitch = (width + unitSide - 1) / unitSide * unitBytes;
    level.size = level.rowPitch * ((height + unitSide - 1) / unitSide);
    texture.levels.push_back(level);
    offset += level.size;
    // The shorter side waits at 1: 8 by 2, 4 by 1, 2 by 1, 1 by 1.
    if (width <= 1 && height <= 1) return offset;
    width = std::max(1u, width / 2);
    height = std::max(1u, height / 2);
  }
}

}  // namespace pv
