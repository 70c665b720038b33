#pragma once
#include <array>
#include <cstdint>

namespace pv {

// 4 x 4 pixels, RGBA in row order, become 16 bytes. Opaque blocks take mode 6 or 1, others 6, 5 or 7. Answers
// the squared error over all pixels; that of an opaque block leaves out alpha, which may come back as 254.
std::uint32_t encodeBc7Block(std::uint8_t* block, const std::uint8_t* pixels);

// How the format splits a block in two. These are the ones that the encoder uses, in the order in which it
// looks at them.
struct Bc7Partition {
  int number = 0;
  std::uint16_t second = 0;  // bit i: pixel i belongs to the second subset
  int anchor = 15;           // the pixel of the second subset whose index is one bit shorter
};
extern const std::array<Bc7Partition, 16> bc7Partitions;

}  // namespace pv
