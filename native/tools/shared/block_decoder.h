#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "pv/texture/prepared_texture.h"

namespace tools {

// 4 x 4 pixels, RGBA in row order.
using BlockPixels = std::array<std::uint8_t, 64>;

// The mode of a BC7 block, 0 to 7; 8 for one that no encoder writes.
int bc7ModeOf(const std::uint8_t* block);

// What a graphics card reads from a block. Of BC7 only the modes 1, 5, 6 and 7; others come back black and
// clear.
BlockPixels decodeBlock(pv::TextureFormat format, const std::uint8_t* block);

// A level as packed rows of RGBA.
std::vector<std::uint8_t> decodeLevel(const pv::PreparedTexture& texture, std::size_t level);

}  // namespace tools
