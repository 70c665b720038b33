/*
 * Unpacks BC4, BC5 and BC7 blocks into RGBA pixels on the processor. decodeLevel walks a level
 * block by block and clips what hangs over its edges, and decodeBlock picks the decoder by format;
 * whatever is not BC4 or BC5 is read as BC7. decodeBc7 finds the mode in its table and then takes
 * the fields one after another from a BitReader, so the order of its reads is the layout of the
 * block.
 */
#include "shared/block_decoder.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "pv/texture/bc7.h"

namespace tools {

namespace {

void decodeBc4(const std::uint8_t* block, int channel, BlockPixels& out) {
  const int first = block[0], last = block[1];
  std::uint64_t indices = 0;
  // From the last byte down, so that byte 2 ends up lowest and pixel 0 has the lowest three bits.
  for (int i = 7; i >= 2; i--) indices = indices << 8 | block[i];
  for (std::size_t i = 0; i < 16; i++) {
    const int index = static_cast<int>(indices >> (3 * i) & 7);
    // The order of the two ends chooses the scale: falling gives six values between them,
    // otherwise four, with index 6 as 0 and index 7 as 255.
    const int steps = first > last ? 7 : 5;
    int value = index == 0 ? first : last;
    if (index >= 2 && index <= steps) {
      // Rounded to the nearest. With ends 200 and 60, index 2 gives (6 * 200 + 60 + 3) / 7 = 180.
      value = ((steps + 1 - index) * first + (index - 1) * last + steps / 2) / steps;
    } else if (index > steps) {
      value = index == 6 ? 0 : 255;
    }
    out[i * 4 + static_cast<std::size_t>(channel)] = static_cast<std::uint8_t>(value);
  }
}

class BitReader {
 public:
  explicit BitReader(const std::uint8_t* from) : from_(from) {}
  // Bits come from the lowest of each byte up, and the first one read is the lowest of the result:
  // from the byte 0x16, take(3) gives 6 and then take(2) gives 2.
  int take(int count) {
    int value = 0;
    for (int i = 0; i < count; i++, at_++) value |= (from_[at_ / 8] >> (at_ % 8) & 1) << i;
    return value;
  }

 private:
  const std::uint8_t* from_;
  int at_ = 0;
};

struct Mode {
  int number, subsets, colourBits, alphaBits, lowBits, indexBits;  // lowBits: in a subset
};
constexpr Mode modes[] = {{1, 2, 6, 0, 1, 3}, {5, 1, 7, 8, 0, 2}, {6, 1, 7, 7, 2, 4}, {7, 2, 5, 5, 2, 2}};

int weight(int index, int bits) {
  const int last = (1 << bits) - 1;
  // A share of 64, rounded: two bits give 0, 21, 43 and 64.
  return (index * 64 + last / 2) / last;
}

std::uint8_t between(int low, int high, int weight) {
  return static_cast<std::uint8_t>((low * (64 - weight) + high * weight + 32) >> 6);
}

void decodeBc7(const std::uint8_t* block, BlockPixels& out) {
  const auto mode = std::find_if(std::begin(modes), std::end(modes),
                                 [&](const Mode& m) { return m.number == bc7ModeOf(block); });
  if (mode == std::end(modes)) return;
  BitReader bits(block);
  // The mode is written as that many zeros and a one, so mode 5 takes six bits.
  bits.take(mode->number + 1);
  pv::Bc7Partition partition = {};
  if (mode->subsets == 2) {
    const int number = bits.take(6);
    for (const pv::Bc7Partition& p : pv::bc7Partitions) {
      if (p.number == number) partition = p;
    }
  }
  if (mode->number == 5) bits.take(2);
  const int ends = mode->subsets * 2;
  int values[4][4] = {};  // end, channel
  int widths[4] = {mode->colourBits, mode->colourBits, mode->colourBits, mode->alphaBits};
  // The block holds one channel of all ends before the next channel, so the channel is the outer
  // loop.
  for (int c = 0; c < 4; c++) {
    for (int e = 0; e < ends; e++) values[e][c] = bits.take(widths[c]);
  }
  if (mode->lowBits > 0) {
    int extra[4] = {};
    // With one low bit in a subset, its second end shares that of the first and nothing more is
    // read.
    for (int e = 0; e < ends; e++) extra[e] = mode->lowBits == 1 && e % 2 == 1 ? extra[e - 1] : bits.take(1);
    for (int e = 0; e < ends; e++) {
      for (int& value : values[e]) value = value * 2 + extra[e];
    }
    for (int& width : widths) width++;
  }
  for (int e = 0; e < ends; e++) {
    for (int c = 0; c < 4; c++) {
      // The top bits are repeated below to fill eight: 33 in six bits becomes 132 + 2 = 134, and
      // 63 becomes 255. The test for missing alpha must come first, as its width would make the
      // second shift negative.
      values[e][c] = mode->alphaBits == 0 && c == 3
                         ? 255
                         : values[e][c] << (8 - widths[c]) | values[e][c] >> (2 * widths[c] - 8);
    }
  }
  const auto takeIndex = [&](std::size_t pixel) {
    // The top bit of an anchor's index is known to be 0 and is left out of the block. Reading it
    // anyway would shift all later indices.
    const bool anchor = pixel == 0 || (mode->subsets == 2 && static_cast<int>(pixel) == partition.anchor);
    return weight(bits.take(mode->indexBits - (anchor ? 1 : 0)), mode->indexBits);
  };
  for (std::size_t i = 0; i < 16; i++) {
    const int w = takeIndex(i), end = mode->subsets == 2 && (partition.second >> i & 1) ? 2 : 0;
    for (std::size_t c = 0; c < 4; c++) out[i * 4 + c] = between(values[end][c], values[end + 1][c], w);
  }
  if (mode->number != 5) return;
  // Mode 5 has a second set of indices for alpha behind those for colour; it replaces the alpha
  // written above.
  for (std::size_t i = 0; i < 16; i++) out[i * 4 + 3] = between(values[0][3], values[1][3], takeIndex(i));
}

}  // namespace

int bc7ModeOf(const std::uint8_t* block) {
  return std::countr_zero(block[0]);
}

BlockPixels decodeBlock(pv::TextureFormat format, const std::uint8_t* block) {
  BlockPixels out = {};
  if (format == pv::TextureFormat::bc4 || format == pv::TextureFormat::bc5) {
    for (std::size_t i = 3; i < out.size(); i += 4) out[i] = 255;
    decodeBc4(block, 0, out);
    if (format == pv::TextureFormat::bc5) decodeBc4(block + 8, 1, out);
  } else {
    decodeBc7(block, out);
  }
  return out;
}

std::vector<std::uint8_t> decodeLevel(const pv::PreparedTexture& texture, std::size_t index) {
  const pv::MipLevel& level = texture.levels[index];
  const std::size_t width = level.width, height = level.height, across = (width + 3) / 4;
  std::vector<std::uint8_t> out(width * height * 4);
  for (std::size_t y = 0; y < height; y += 4) {
    const std::uint8_t* row = texture.data.data() + level.offset + y / 4 * level.rowPitch;
    for (std::size_t x = 0; x < width; x += 4) {
      // The bytes of a block come from the row pitch, so rows must have no padding: 10 pixels are
      // 3 blocks across, and a pitch of 48 gives 16.
      const BlockPixels pixels = decodeBlock(texture.format, row + x / 4 * (level.rowPitch / across));
      for (std::size_t k = 0; k < std::min<std::size_t>(4, height - y); k++) {
        // At the right edge only the pixels inside are copied: 2 of the third block if the width
        // is 10.
        std::memcpy(&out[((y + k) * width + x) * 4], &pixels[k * 16],
                    std::min<std::size_t>(4, width - x) * 4);
      }
    }
  }
  return out;
}

}  // namespace tools
