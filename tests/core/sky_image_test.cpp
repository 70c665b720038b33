/*
 * Builds small Radiance pictures in memory and checks how they are decoded into half floats. The
 * helpers write run-length coded rows, one colour channel after another, under a fixed header.
 * Well-formed rows must give exact pixels and the sun's direction, damaged ones an image of zero
 * width without pixels. The conversion to half floats is also checked by itself.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <string>

#include "pv/sky/image.h"

namespace {

std::string run(int count, int value) {
  // A first byte above 128 means a repeated value: 16 times 1 is written as 144, 1. The count must
  // stay below 128 to fit.
  return {static_cast<char>(128 + count), static_cast<char>(value)};
}

// A row of 16 equal pixels.
std::string row(int r, int g, int b, int exponent) {
  // The row's mark ends in its width, 0x0010 for 16. The length 4 is given because the zero byte
  // would end the string early.
  return std::string("\x02\x02\x00\x10", 4) + run(16, r) + run(16, g) + run(16, b) + run(16, exponent);
}

pv::SkyImage decode(const std::string& size, const std::string& rows) {
  // The empty line closes the header; the size must come right after it.
  const std::string file = "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n" + size + "\n" + rows;
  return pv::decodeSkyImage({reinterpret_cast<const unsigned char*>(file.data()), file.size()});
}

TEST(sky_image, pixelsBecomeHalfFloatsAndTheSunIsFound) {
  // The second row has a bright first pixel, written out byte by byte.
  const std::string bright = std::string("\x02\x02\x00\x10", 4) + "\x01\xff" + run(15, 1) + "\x01\xff" +
                             run(15, 1) + "\x01\xff" + run(15, 1) + run(16, 255);
  // With exponent 136 the scale is 1, as 2 to the power 136 - 136, so the mantissas 128, 64 and 32
  // are the values themselves.
  const pv::SkyImage image = decode("-Y 2 +X 16", row(128, 64, 32, 136) + bright);
  ASSERT_EQ(image.width, 16);
  ASSERT_EQ(image.height, 2);
  const std::vector<std::uint16_t> first(image.pixels.begin(), image.pixels.begin() + 4);
  EXPECT_EQ(first, (std::vector<std::uint16_t>{pv::floatToHalf(128), pv::floatToHalf(64), pv::floatToHalf(32),
                                               pv::floatToHalf(1)}));
  // Sixteen pixels of four values come before the second row, hence 64.
  EXPECT_EQ(image.pixels[64], pv::floatToHalf(60000)) << "held below the largest half float";
  // The centre of the first of 16 columns: half a column is 0.5 / 16 of a full turn, or 0.19635
  // radians.
  EXPECT_NEAR(image.sunAzimuth, 0.19635f, 1e-5f);
}

TEST(sky_image, damagedFilesGiveTheEmptyImage) {
  const std::string good = row(1, 2, 3, 128);
  struct Case {
    const char* why;
    std::string size, rows;
  };
  // Each row breaks one rule and is otherwise plausible. The literal run promises 16 bytes and has
  // 10. The last size would need 16384 * 16384 * 8 bytes, 2 GiB, and must be refused although the
  // data are tiny.
  for (const Case& c :
       {Case{"rows from the bottom", "+Y 1 +X 16", good}, Case{"a fifth word", "-Y 1 +X 16 x", good},
        Case{"too narrow", "-Y 1 +X 8",
             std::string("\x02\x02\x00\x08", 4) + run(8, 1) + run(8, 1) + run(8, 1) + run(8, 1)},
        Case{"another width in the row", "-Y 1 +X 17", good + good},
        Case{"a missing row", "-Y 2 +X 16", good},
        Case{"a run past the row", "-Y 1 +X 16", std::string("\x02\x02\x00\x10", 4) + run(17, 1) + good},
        Case{"a run of nothing", "-Y 1 +X 16", std::string("\x02\x02\x00\x10\x00", 5) + good},
        Case{"the end inside a run", "-Y 1 +X 16", good.substr(0, 10) + "\x10 too short"},
        Case{"gigabytes from a few bytes", "-Y 16384 +X 16384", good}}) {
    EXPECT_EQ(decode(c.size, c.rows).width, 0) << c.why;
    EXPECT_TRUE(decode(c.size, c.rows).pixels.empty()) << c.why;
  }
}

TEST(sky_image, halfFloatsRoundToTheNearest) {
  const float infinity = std::numeric_limits<float>::infinity();
  struct Case {
    float value;
    int half;
  };
  // 65504 is the largest finite half float; 65520 lies midway to the next step and goes to
  // infinity. Near 1 the steps are 1/1024, so 1/2048 is a tie. The last two cases are the smallest
  // steps above zero: 1.5 of them round to 2.
  for (const Case& c :
       {Case{1, 0x3c00}, Case{65504, 0x7bff}, Case{65520, 0x7c00}, Case{1e-8f, 0}, Case{-2, 0xc000},
        Case{infinity, 0x7c00}, Case{std::nanf(""), 0x7e00}, Case{1 + 1.0f / 2048, 0x3c00},  // a tie, to even
        Case{1 + 3.0f / 2048, 0x3c02},                                                       // a tie, to even
        Case{std::ldexp(1.0f, -24), 1}, Case{std::ldexp(3.0f, -25), 2}}) {
    EXPECT_EQ(pv::floatToHalf(c.value), c.half) << c.value;
  }
}

}  // namespace
