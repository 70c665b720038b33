#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace pv {

// A decoded picture: rows from the top, four bytes a pixel (RGBA), colours premultiplied by alpha.
struct RgbaImage {
  std::int32_t width = 0;
  std::int32_t height = 0;
  std::vector<std::uint8_t> pixels;
  bool translucent = false;  // at least one pixel's alpha is below 255
};

// WebP, PNG or JPEG. On failure the image is unspecified and error, when given, holds the reason.
[[nodiscard]] bool decodeImage(const void* data, std::size_t size, RgbaImage& image,
                               std::string* error = nullptr);
[[nodiscard]] bool loadImageFile(const std::string& path, RgbaImage& image, std::string* error = nullptr);

// What a graphics card wrote, as packed rows of red, green, blue and 255.
struct CardPixels {
  const std::uint8_t* bytes = nullptr;
  std::size_t rowPitch = 0;  // from one row to the next
  bool blueFirst = false;
};
void packPixels(const CardPixels& from, std::uint32_t width, std::uint32_t height, std::uint8_t* rgba);

// rgba holds width * 4 bytes a row, rows from the top, and is written as it is.
[[nodiscard]] bool writePng(const std::string& path, int width, int height, const std::uint8_t* rgba);
// The file in memory, for what embeds pictures; empty on failure.
std::string encodePng(int width, int height, const std::uint8_t* rgba);
// Without alpha; quality from 1 to 100.
[[nodiscard]] bool writeJpeg(const std::string& path, int width, int height, const std::uint8_t* rgba,
                             int quality);

}  // namespace pv
