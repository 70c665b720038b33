/*
 * Turns WebP, PNG and JPEG bytes into premultiplied RGBA pixels, and writes RGBA pixels as PNG or
 * JPEG. Decoding picks the library by the first bytes and checks the size that the header states
 * before any pixel is decoded; premultiplying comes last and once. The decoders report failure as
 * a constant text, null meaning success, which decodeImage turns into its bool and error. The
 * encoders build the whole file in memory before anything reaches the disk.
 */
#include "pv/base/image.h"

#include <stb_image.h>
#include <stb_image_write.h>
#include <webp/decode.h>

#include <algorithm>
#include <climits>
#include <cstring>
#include <memory>

#include "pv/base/file.h"

namespace pv {

namespace {

// A few bytes of header can ask for gigabytes; no picture of ours comes near this.
constexpr int longestSide = 16384;
// At four bytes each this makes 256 MiB at most. 16384 x 4096 just passes, while 16384 x 4097
// fails though both sides are allowed.
constexpr std::int64_t mostPixels = 8192 * 8192;

bool saneSize(int width, int height) {
  return width > 0 && height > 0 && width <= longestSide && height <= longestSide &&
         std::int64_t{width} * height <= mostPixels;
}

void setSize(RgbaImage& image, int width, int height) {
  image.width = width;
  image.height = height;
  image.pixels.resize(static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * 4);
}

// Null, or the reason of the failure.
const char* decodeWebP(const std::uint8_t* data, std::size_t size, RgbaImage& image) {
  int width = 0, height = 0;
  if (!WebPGetInfo(data, size, &width, &height) || !saneSize(width, height)) return "bad WebP header";
  setSize(image, width, height);
  const bool decoded = WebPDecodeRGBAInto(data, size, image.pixels.data(), image.pixels.size(), width * 4);
  return decoded ? nullptr : "WebP decode failed";
}

// Whether every piece of a PNG lies in the file. The library asks for as much memory as a piece says it is long.
bool piecesFit(const std::uint8_t* data, std::size_t size) {
  constexpr std::size_t signature = 8, frame = 12;  // length, name and checksum around each piece
  // The subtraction cannot wrap: decodeImage lets through no less than 16 bytes, and a piece is
  // stepped over only after its length has proved to fit, so at never passes size.
  for (std::size_t at = signature; size - at >= frame;) {
    std::size_t length = 0;
    for (int i = 0; i < 4; ++i) length = length << 8 | data[at + static_cast<std::size_t>(i)];
    if (length > size - at - frame) return false;
    if (std::memcmp(data + at + 4, "IEND", 4) == 0) return true;
    at += frame + length;
  }
  return false;
}

const char* decodePngOrJpeg(const std::uint8_t* data, std::size_t size, RgbaImage& image) {
  constexpr const char* failure = "JPEG / PNG decode failed";
  // Reads eight bytes unchecked, relying on decodeImage to have refused anything shorter than 16.
  const bool png = std::memcmp(data, "\x89PNG\r\n\x1A\n", 8) == 0;
  const bool jpeg = data[0] == 0xFF && data[1] == 0xD8;
  // The library takes the length as an int and knows more formats than these two, so both are
  // settled before it sees the data.
  if (size > INT_MAX || !(png || jpeg) || (png && !piecesFit(data, size))) return failure;
  const int length = static_cast<int>(size);
  int width = 0, height = 0, channels = 0;
  if (!stbi_info_from_memory(data, length, &width, &height, &channels) || !saneSize(width, height))
    return failure;
  const std::unique_ptr<stbi_uc, decltype(&stbi_image_free)> pixels(
      stbi_load_from_memory(data, length, &width, &height, &channels, 4), stbi_image_free);
  if (!pixels) return failure;
  setSize(image, width, height);
  std::memcpy(image.pixels.data(), pixels.get(), image.pixels.size());
  return nullptr;
}

void premultiply(RgbaImage& image) {
  image.translucent = false;
  for (std::size_t i = 0; i < image.pixels.size(); i += 4) {
    std::uint8_t* pixel = image.pixels.data() + i;
    const int alpha = pixel[3];
    if (alpha == 255) continue;
    image.translucent = true;
    // Adding 127 rounds to the nearest: 200 at alpha 128 gives (25600 + 127) / 255 = 100. A second
    // run would darken the colours again.
    for (int c = 0; c < 3; ++c) pixel[c] = static_cast<std::uint8_t>((pixel[c] * alpha + 127) / 255);
  }
}

void appendPiece(void* out, void* data, int size) {
  static_cast<std::string*>(out)->append(static_cast<const char*>(data), static_cast<std::size_t>(size));
}

}  // namespace

// After a failure the image may already have its new size without valid pixels, so callers must go
// by the result.
bool decodeImage(const void* data, std::size_t size, RgbaImage& image, std::string* error) {
  const auto* bytes = static_cast<const std::uint8_t*>(data);
  const char* failure = "empty image";
  if (bytes && size > 15) {
    const bool webp = std::memcmp(bytes, "RIFF", 4) == 0 && std::memcmp(bytes + 8, "WEBP", 4) == 0;
    failure = webp ? decodeWebP(bytes, size, image) : decodePngOrJpeg(bytes, size, image);
  }
  if (!failure) premultiply(image);
  if (failure && error) *error = failure;
  return !failure;
}

bool loadImageFile(const std::string& path, RgbaImage& image, std::string* error) {
  Bytes bytes;
  if (readFile(path, bytes)) return decodeImage(bytes.data(), bytes.size(), image, error);
  if (error) *error = "cannot read " + path;
  return false;
}

// An empty string stands for failure. Rows must follow each other without gaps, width * 4 bytes
// apiece.
std::string encodePng(int width, int height, const std::uint8_t* rgba) {
  std::string file;
  return stbi_write_png_to_func(appendPiece, &file, width, height, 4, rgba, width * 4) ? file : std::string();
}

bool writePng(const std::string& path, int width, int height, const std::uint8_t* rgba) {
  const std::string file = encodePng(width, height, rgba);
  return !file.empty() && writeFile(path, file);
}

// JPEG has no alpha, so the fourth byte of each pixel is ignored.
bool writeJpeg(const std::string& path, int width, int height, const std::uint8_t* rgba, int quality) {
  std::string file;
  return stbi_write_jpg_to_func(appendPiece, &file, width, height, 4, rgba, std::clamp(quality, 1, 100)) &&
         !file.empty() && writeFile(path, file);
}

}  // namespace pv
