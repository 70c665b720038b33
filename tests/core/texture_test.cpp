/*
 * Checks the block encoders against an independent decoder, against blocks worked out by hand and
 * against bounds on their error, and then the mip chain and the compression of whole textures.
 * Test blocks come from painting functions fed by seeded generators, so a failure comes back with
 * the same pixels. The BC7 test draws on the table of block cases; the later tests build their own
 * input.
 */
#include <array>
#include <cmath>
#include <functional>
#include <random>

#include "pv/texture/bc4.h"
#include "pv/texture/bc7.h"
#include "pv/texture/compress.h"
#include "pv/texture/mips.h"
#include "shared/block_decoder.h"
#include "support.h"

namespace {

using tools::BlockPixels;
using Random = std::mt19937;

// Gives 0 to limit - 1. The remainder is used because the output of mt19937 is fixed by the
// standard, while its distributions may differ between libraries.
int within(Random& random, int limit) {
  return static_cast<int>(random() % static_cast<unsigned>(limit));
}

// The clamp has to come before the cast, since casting a double that doesn't fit is undefined.
// Fractions are cut off: 252.45 becomes 252.
std::uint8_t byteOf(double v) {
  return static_cast<std::uint8_t>(std::clamp(v, 0.0, 255.0));
}

// One colour at every pixel, from where it lies.
using Paint = std::function<std::array<double, 4>(int x, int y)>;
// Calls paint once for each pixel, row by row: i = 6 is x = 2, y = 1. A paint that draws random
// numbers relies on this fixed order.
BlockPixels painted(const Paint& paint) {
  BlockPixels pixels;
  for (int i = 0; i < 16; i++) {
    const auto colour = paint(i % 4, i / 4);
    for (std::size_t c = 0; c < 4; c++) pixels[static_cast<std::size_t>(i) * 4 + c] = byteOf(colour[c]);
  }
  return pixels;
}

std::array<double, 4> anyColour(Random& random, double alpha) {
  // Braces evaluate from left to right, so red, green and blue are drawn in the same order with
  // each compiler.
  return {1.0 * within(random, 256), 1.0 * within(random, 256), 1.0 * within(random, 256), alpha};
}

std::uint32_t squaredError(const BlockPixels& a, const BlockPixels& b, std::size_t channels) {
  std::uint32_t sum = 0;
  for (std::size_t i = 0; i < a.size(); i++) {
    // With 3 channels the alpha bytes are left out, at 3, 7, 11 and so on. The differences are
    // ints, so they may be negative before they are squared.
    if (i % 4 < channels) sum += static_cast<std::uint32_t>((a[i] - b[i]) * (a[i] - b[i]));
  }
  return sum;
}

struct BlockCase {
  const char* name;
  // Decides which block modes are allowed and whether alpha counts in the error.
  bool opaque;
  double bound;  // mean squared error of a pixel over many blocks
  std::function<BlockPixels(Random&)> make;
};

const BlockCase blockCases[] = {
    {"flat", true, 0.5,
     [](Random& random) {
       const auto colour = anyColour(random, 255);
       return painted([&](int, int) { return colour; });
     }},
    {"two colours", true, 8,
     [](Random& random) {
       const auto a = anyColour(random, 255), b = anyColour(random, 255);
       return painted([&](int x, int) { return x < 2 ? a : b; });
     }},
    {"ramp", true, 12,
     [](Random& random) {
       const auto a = anyColour(random, 255), b = anyColour(random, 255);
       return painted([&](int x, int y) {
         std::array<double, 4> colour;
         // x + y runs from 0 to 6, so one corner is exactly a and the opposite one exactly b.
         for (std::size_t c = 0; c < 4; c++) colour[c] = a[c] + (b[c] - a[c]) * (x + y) / 6;
         return colour;
       });
     }},
    {"photograph", true, 40,
     [](Random& random) {
       const auto ground = anyColour(random, 255);
       return painted([&](int, int) {
         auto colour = ground;
         const double light = within(random, 60) - 30;
         // The light, -30 to 29, is shared by the three channels of a pixel, and each channel adds
         // 0 to 11 of its own. The result may leave 0 to 255; byteOf brings it back.
         for (std::size_t c = 0; c < 3; c++) colour[c] += light + within(random, 12);
         return colour;
       });
     }},
    {"leaf edge", false, 60,
     [](Random& random) {
       const auto leaf = anyColour(random, 255);
       const int edge = 1 + within(random, 5);
       return painted([&](int x, int y) {
         // The edge is a slanting line two steps wide. With edge = 3, x + y = 2 gives 0, 3 gives
         // 0.5 and 4 gives 1, held at 0.99. That cap keeps alpha at 252 or less, so no pixel is
         // opaque.
         const double cover = std::clamp((x + y - edge) / 2.0 + 0.5, 0.0, 0.99);
         return std::array<double, 4>{leaf[0] * cover, leaf[1] * cover, leaf[2] * cover, 255 * cover};
       });
     }},
    {"glass", false, 1,
     [](Random& random) {
       // Alpha is 0 to 254, so this block is never opaque.
       const auto colour = anyColour(random, within(random, 255));
       return painted([&](int, int) { return colour; });
     }},
};

}  // namespace

TEST(texture, aBc7BlockDecodesWithTheErrorThatItsEncoderFound) {
  for (const BlockCase& row : blockCases) {
    SCOPED_TRACE(row.name);
    // Seeded anew for each case, so adding or changing one doesn't alter the blocks of the others.
    Random random(7);
    double sum = 0;
    constexpr int count = 500;
    for (int i = 0; i < count; i++) {
      const BlockPixels pixels = row.make(random);
      std::array<std::uint8_t, 16> block;
      const std::uint32_t error = pv::encodeBc7Block(block.data(), pixels.data());
      const int mode = tools::bc7ModeOf(block.data());
      ASSERT_TRUE(mode == 6 || (row.opaque ? mode == 1 : mode == 5 || mode == 7)) << mode;
      const BlockPixels decoded = tools::decodeBlock(pv::TextureFormat::bc7, block.data());
      // The encoder's own error must equal the one measured on the decoded block. If they
      // differed, it would be choosing between modes by wrong numbers.
      ASSERT_EQ(squaredError(pixels, decoded, row.opaque ? 3 : 4), error) << "mode " << mode;
      // The error of an opaque block leaves alpha out, so alpha is checked by itself, and 254 is
      // accepted.
      for (std::size_t a = 3; row.opaque && a < 64; a += 4) ASSERT_GE(decoded[a], 254);
      sum += error;
    }
    EXPECT_LT(sum / count / 16, row.bound);
  }
}

TEST(texture, bc4BlocksByHand) {
  struct {
    int first, second;  // of the eight upper and the eight lower values
    // In the second row the ends are 255 and 0, and each value has an index of 3 bits. The eight
    // zeros take index 1, and 001 repeated eight times gives the bytes 0x49, 0x92, 0x24; the eight
    // 255s take index 0.
    std::array<std::uint8_t, 8> block;
  } const rows[] = {{77, 77, {77, 77, 0, 0, 0, 0, 0, 0}}, {0, 255, {255, 0, 0x49, 0x92, 0x24, 0, 0, 0}}};
  for (const auto& row : rows) {
    std::array<std::uint8_t, 16> values;
    for (std::size_t i = 0; i < 16; i++)
      values[i] = static_cast<std::uint8_t>(i < 8 ? row.first : row.second);
    std::array<std::uint8_t, 8> block;
    pv::encodeBc4Block(block.data(), values.data(), 1);
    EXPECT_EQ(block, row.block);
  }
}

TEST(texture, mipsAverageLightForColoursAndNumbersForTheRest) {
  const std::array<std::uint8_t, 16> pixels = {0,   0,   0,   255, 0,   0,   0,   255,
                                               255, 255, 255, 255, 255, 255, 255, 0};
  pv::PreparedTexture mips;
  pv::buildMips(pixels.data(), 2, 2, pv::MipAverage::light, mips);
  const std::vector<std::uint8_t> light(mips.data.end() - 4, mips.data.end());
  // Half of the pixels are white: half the light is 188 in sRGB, where a plain average gives 128.
  // Alpha is averaged as a number, 765 / 4 = 191. The transparent white pixel counts in full, as
  // colours aren't weighted by alpha.
  EXPECT_EQ(light, (std::vector<std::uint8_t>{188, 188, 188, 191}));
  pv::buildMips(pixels.data(), 2, 2, pv::MipAverage::plain, mips);
  // Byte 16 is the first one after the 2 x 2 level. The object is used a second time, so buildMips
  // has to replace what it held.
  EXPECT_EQ(mips.data[16], 128);
}

TEST(texture, mipsOfAnOddPictureReachOnePixel) {
  std::vector<std::uint8_t> pixels(5 * 3 * 4, 9);
  pv::PreparedTexture mips;
  pv::buildMips(pixels.data(), 5, 3, pv::MipAverage::plain, mips);
  ASSERT_EQ(mips.levels.size(), 3u);
  // Sides are halved and rounded down, but not below 1: 5 x 3, 2 x 1, 1 x 1.
  EXPECT_EQ(mips.levels[1].width, 2u);
  EXPECT_EQ(mips.levels[1].height, 1u);
  EXPECT_EQ(mips.levels[2].offset, 5u * 3 * 4 + 2 * 4);
  EXPECT_EQ(mips.data, std::vector<std::uint8_t>(mips.data.size(), 9));
}

TEST(texture, theNumberOfThreadsChangesNoByte) {
  Random random(3);
  // The smaller levels, such as 16 x 13 and 8 x 6, have sides that don't divide by 4, so partly
  // filled blocks are compared too.
  std::vector<std::uint8_t> pixels(64 * 52 * 4);
  for (std::uint8_t& byte : pixels) byte = static_cast<std::uint8_t>(random());
  pv::PreparedTexture mips;
  pv::buildMips(pixels.data(), 64, 52, pv::MipAverage::light, mips);
  for (const auto format : {pv::TextureFormat::bc4, pv::TextureFormat::bc5, pv::TextureFormat::bc7Srgb}) {
    pv::PreparedTexture one, eight;
    pv::compressTexture(mips, format, 1, one);
    pv::compressTexture(mips, format, 8, eight);
    EXPECT_EQ(one.data, eight.data);
  }
}
