/*
 * Makes small PNG, WebP and JPEG files in memory or in a temporary folder, decodes them and
 * compares size, pixels and the translucent flag. The same files are then damaged at chosen bytes
 * to see which message comes back. Expected colours are multiplied by their alpha, since that is
 * how the decoder hands them out. The last test stands apart and checks how rows with padding are
 * packed into plain RGBA.
 */
#include "pv/base/image.h"

#include <webp/encode.h>

#include <cstring>

#include "pv/base/file.h"
#include "support.h"

namespace {

using Pixels = std::vector<std::uint8_t>;

const Pixels opaque = {200, 100, 50, 255, 1, 2, 3, 255};
// Covers half, no, full and almost no alpha. The colour 9, 9, 9 under alpha 0 must be gone after
// decoding.
const Pixels translucent = {200, 100, 50, 128, 9, 9, 9, 0, 1, 2, 3, 255, 255, 255, 255, 1};
// Each colour times alpha over 255, rounded: 200 x 128 / 255 = 100.4 gives 100, and 255 x 1 / 255
// gives 1.
const Pixels premultiplied = {100, 50, 25, 128, 0, 0, 0, 0, 1, 2, 3, 255, 1, 1, 1, 1};

pv::Bytes pngOf(int width, int height, const Pixels& rgba) {
  const support::TemporaryHome home;
  pv::Bytes bytes;
  EXPECT_TRUE(pv::writePng(home.file("x.png"), width, height, rgba.data()));
  EXPECT_TRUE(pv::readFile(home.file("x.png"), bytes));
  return bytes;
}

pv::Bytes webpOf(int width, int height, const Pixels& rgba) {
  WebPConfig config;
  WebPConfigInit(&config);
  config.lossless = 1;
  // Without this the encoder may change colours under fully transparent pixels to save space, and
  // the file would no longer hold the given values.
  config.exact = 1;
  WebPPicture picture;
  WebPPictureInit(&picture);
  // Lossless pictures are kept as ARGB; the default YUV form would already round the colours on
  // import.
  picture.use_argb = 1;
  picture.width = width;
  picture.height = height;
  WebPMemoryWriter writer;
  WebPMemoryWriterInit(&writer);
  picture.writer = WebPMemoryWrite;
  picture.custom_ptr = &writer;
  EXPECT_TRUE(WebPPictureImportRGBA(&picture, rgba.data(), width * 4) && WebPEncode(&config, &picture));
  // Copied out before the writer's memory is released two lines further down.
  pv::Bytes bytes(writer.mem, writer.mem + writer.size);
  WebPMemoryWriterClear(&writer);
  WebPPictureFree(&picture);
  return bytes;
}

std::string failureOf(const pv::Bytes& bytes) {
  pv::RgbaImage image;
  std::string error;
  return pv::decodeImage(bytes.data(), bytes.size(), image, &error) ? "" : error;
}

TEST(image, arrivesPremultiplied) {
  // A grey picture of 2 x 1 pixels with 16 bits each: 0x8001 and white.
  const pv::Bytes grey = {0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 0x00, 0x00, 0x00, 0x0d, 0x49, 0x48,
                          0x44, 0x52, 0x00, 0x00, 0x00, 0x02, 0x00, 0x00, 0x00, 0x01, 0x10, 0x00, 0x00, 0x00,
                          0x00, 0x81, 0xd9, 0xfc, 0x15, 0x00, 0x00, 0x00, 0x0d, 0x49, 0x44, 0x41, 0x54, 0x78,
                          0xda, 0x63, 0x68, 0x60, 0xfc, 0xff, 0x1f, 0x00, 0x05, 0x05, 0x02, 0x80, 0x65, 0x07,
                          0x21, 0x87, 0x00, 0x00, 0x00, 0x00, 0x49, 0x45, 0x4e, 0x44, 0xae, 0x42, 0x60, 0x82};
  const struct {
    const char* name;
    pv::Bytes file;
    int width, height;
    Pixels pixels;
    bool translucent;
  } rows[] = {
      {"opaque PNG", pngOf(2, 1, opaque), 2, 1, opaque, false},
      {"translucent PNG", pngOf(2, 2, translucent), 2, 2, premultiplied, true},
      {"PNG of 16 bits", grey, 2, 1, {128, 128, 128, 255, 255, 255, 255, 255}, false},
      {"opaque WebP", webpOf(2, 1, opaque), 2, 1, opaque, false},
      {"translucent WebP", webpOf(2, 2, translucent), 2, 2, premultiplied, true},
  };
  // Of each 16-bit value the high byte remains, so 0x8001 becomes 128. Grey is spread over three
  // channels and gets full alpha.
  support::forEachRow(rows, [](const auto& row) {
    pv::RgbaImage image;
    std::string error;
    EXPECT_TRUE(pv::decodeImage(row.file.data(), row.file.size(), image, &error)) << error;
    EXPECT_EQ(image.width, row.width);
    EXPECT_EQ(image.height, row.height);
    EXPECT_EQ(image.pixels, row.pixels);
    EXPECT_EQ(image.translucent, row.translucent);
  });
}

// The library would ask for 1.1 GB first.
TEST(image, aPieceThatIsLongerThanTheFileIsDamaged) {
  pv::Bytes file = pngOf(2, 1, opaque);
  // The signature has 8 bytes and the header piece 25: length 4, type 4, content 13 and checksum
  // 4.
  constexpr std::size_t lengthOfPixels = 33;  // behind the signature and the header
  // Lengths in a PNG have their highest byte first, so this one claims more than 0x40000000 bytes.
  file[lengthOfPixels] = 0x40;
  EXPECT_EQ(failureOf(file), "JPEG / PNG decode failed");
}

TEST(image, aJpegIsOpaque) {
  const support::TemporaryHome home;
  Pixels rgba;
  // The alpha of 128 is dropped on writing and doesn't darken the colours: red comes back near
  // 200, not 100. The comparison leaves 3 either way because JPEG is lossy.
  for (int i = 0; i < 64; ++i) rgba.insert(rgba.end(), {200, 100, 50, 128});
  ASSERT_TRUE(pv::writeJpeg(home.file("x.jpg"), 8, 8, rgba.data(), 95));
  pv::RgbaImage image;
  ASSERT_TRUE(pv::loadImageFile(home.file("x.jpg"), image));
  EXPECT_FALSE(image.translucent);
  ASSERT_EQ(image.pixels.size(), 256u);
  EXPECT_NEAR(image.pixels[0], 200, 3);
  EXPECT_NEAR(image.pixels[2], 50, 3);
}

TEST(image, brokenOnesSayWhy) {
  const std::string other = "JPEG / PNG decode failed";
  // The copies are taken while both files are still whole; damaging hugePng or cutWebp first would
  // carry that damage into the others.
  pv::Bytes hugePng = pngOf(2, 1, opaque), cutPng = hugePng, cutWebp = webpOf(2, 2, translucent),
            noWebp = cutWebp;
  hugePng[18] = 0x7F;  // a width of 32514 pixels
  cutPng.resize(cutPng.size() / 2);
  cutWebp.resize(cutWebp.size() - 8);
  // Spoils the word WEBP behind the first eight bytes. The file then isn't taken for a WebP at all
  // and gets the message of the other formats.
  noWebp[8] = 'X';
  // Made from the shortened file, yet it fails with the header's message: the header is looked at
  // before the pixels are decoded.
  pv::Bytes headerless = cutWebp;
  headerless[20] = 0;  // the signature of the picture within the container
  pv::Bytes hugeWebp = cutWebp;
  std::fill_n(hugeWebp.begin() + 21, 3,
              std::uint8_t{0xFF});  // 16384 pixels wide and, with the next byte, high
  // Width and height less one take 14 bits each, 28 in all: three full bytes and the low half of
  // this one. The upper half holds other flags and is left as it was.
  hugeWebp[24] |= 0x0F;
  EXPECT_EQ(failureOf(hugeWebp), "bad WebP header");
  EXPECT_EQ(failureOf(pv::Bytes(15)), "empty image");
  // Sixteen bytes are the fewest that reach a decoder; with one less the data counts as empty.
  EXPECT_EQ(failureOf(pv::Bytes(16)), other);
  EXPECT_EQ(failureOf(hugePng), other);
  EXPECT_EQ(failureOf(cutPng), other);
  EXPECT_EQ(failureOf(noWebp), other);
  EXPECT_EQ(failureOf(headerless), "bad WebP header");
  EXPECT_EQ(failureOf(cutWebp), "WebP decode failed");

  pv::RgbaImage image;
  std::string error;
  EXPECT_FALSE(pv::loadImageFile("/missing.png", image, &error));
  EXPECT_EQ(error, "cannot read /missing.png");
  EXPECT_FALSE(pv::writePng("/missing/x.png", 2, 1, opaque.data()));
}

// Wide and single pixels take different ways.
TEST(image, cardPixelsArePacked) {
  // Eleven pixels leave three over after groups of four or eight, so both ways are taken in each
  // row. A row has 44 bytes of pixels and 20 of padding, which must not end up in the result.
  constexpr std::uint32_t width = 11, height = 2;
  constexpr std::size_t rowPitch = 64;
  Pixels rows(rowPitch * height);
  // Over these 128 bytes the values are all different, so a swapped channel or a wrong offset
  // can't go unnoticed.
  for (std::size_t i = 0; i < rows.size(); i++) rows[i] = static_cast<std::uint8_t>(i * 3);
  for (const bool blueFirst : {false, true}) {
    Pixels packed(width * height * 4);
    pv::packPixels({.bytes = rows.data(), .rowPitch = rowPitch, .blueFirst = blueFirst}, width, height,
                   packed.data());
    for (std::size_t i = 0; i < width * height; i++) {
      // Pixel 12 is the second one of the second row: 1 x 64 + 1 x 4 = 68. The fourth byte of the
      // source is ignored and 255 is expected in its place.
      const std::uint8_t* from = &rows[i / width * rowPitch + i % width * 4];
      const Pixels expected = {from[blueFirst ? 2 : 0], from[1], from[blueFirst ? 0 : 2], 255};
      EXPECT_EQ(Pixels(&packed[i * 4], &packed[i * 4] + 4), expected) << "pixel " << i;
    }
  }
}

}  // namespace
