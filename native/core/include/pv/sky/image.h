#pragma once
#include <cstdint>
#include <span>
#include <vector>

namespace pv {

// A photographed sky: the whole sphere, in linear light, ready for a texture of half floats.
struct SkyImage {
  std::int32_t width = 0, height = 0;  // 0: not read
  std::vector<std::uint16_t> pixels;   // red, green, blue and 1; rows from the top
  // Of the brightest pixel, in radians: from the picture's left edge, and above the horizon.
  float sunAzimuth = 0, sunHeight = 0;
};

// Radiance RGBE with run-length rows, as tools write it today. Anything else gives the empty image.
SkyImage decodeSkyImage(std::span<const unsigned char> file);

std::uint16_t floatToHalf(float value);  // rounds to nearest, ties to even

}  // namespace pv
