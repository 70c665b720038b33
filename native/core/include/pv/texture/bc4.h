#pragma once
#include <cstddef>
#include <cstdint>

namespace pv {

// One channel of 4 x 4 pixels, in row order and `stride` bytes apart, becomes 8 bytes.
void encodeBc4Block(std::uint8_t* block, const std::uint8_t* values, std::size_t stride);

}  // namespace pv
