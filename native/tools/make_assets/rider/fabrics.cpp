/*
 * Builds one tile of 128 by 128 texels for each name in fabricNames, appended layer after layer.
 * heightOf gives the thread's height at a point, and fabricTiles reads it half a texel to either
 * side to get the slope. Each texel then holds two parts of the surface normal, the height, and a
 * gloss that is fixed for the fabric. The cases of heightOf and both tables follow the order of
 * fabricNames.
 */
#include "make_assets/rider/fabrics.h"

#include <cmath>
#include <numbers>

namespace rider {
namespace {

constexpr int side = 128;
constexpr float turn = 2 * std::numbers::pi_v<float>;

float wave(float at) {
  return .5f + .5f * std::sin(turn * at);
}

// How high the thread lies, 0 to 1; x and y go once over the tile.
float heightOf(std::size_t fabric, float x, float y) {
  const float stitch = wave(40 * x + .25f * wave(80 * y)) * (.75f + .25f * wave(40 * y));
  switch (fabric) {
    case 1: {  // holes in every second row
      // The shift alternates 0 and 1. Twelve rows are an even number, so row -1, read just outside
      // the tile, is shifted like row 11 and the holes meet at the border.
      const float row = std::floor(12 * y), shift = row - 2 * std::floor(row / 2);
      const float across = 12 * x + .5f * shift, down = 12 * y;
      const float hole = std::hypot(across - std::floor(across) - .5f, down - row - .5f);
      return (.7f + .3f * stitch) * pv::smoothstep01((hole - .16f) / .14f);
    }
    case 2:
      return wave(16 * x) * (.8f + .2f * wave(48 * y));
    case 3:  // stitches like plaits
      return wave(20 * x) * (.6f + .4f * wave(24 * y + std::fabs(2 * wave(10 * x) - 1)));
    default:
      return .8f + .2f * stitch;
  }
}

std::uint8_t toByte(float share) {
  return static_cast<std::uint8_t>(std::lround(255 * pv::clamp01(share)));
}

}  // namespace

pv::apparel::GarmentImage fabricTiles() {
  constexpr float gloss[] = {.25f, .12f, .17f, .07f}, relief[] = {.8f, 1.6f, 2.0f, 2.0f};
  pv::apparel::GarmentImage image = {side, side, 4, 1, static_cast<int>(fabricNames.size()), {}};
  for (std::size_t fabric = 0; fabric < fabricNames.size(); ++fabric) {
    for (int y = 0; y < side; ++y) {
      for (int x = 0; x < side; ++x) {
        const auto at = [&](float dx, float dy) {
          return heightOf(fabric, (static_cast<float>(x) + dx) / side, (static_cast<float>(y) + dy) / side);
        };
        // Positive where the height falls to the right, so the normal leans downhill. Level cloth
        // gives 0, which is stored as 128.
        const float right = (at(-.5f, 0) - at(.5f, 0)) * relief[fabric];
        const float down = (at(0, -.5f) - at(0, .5f)) * relief[fabric];
        const float size = std::sqrt(1 + right * right + down * down);
        image.bytes.insert(image.bytes.end(),
                           {toByte(.5f + .5f * right / size), toByte(.5f + .5f * down / size),
                            toByte(at(0, 0)), toByte(gloss[fabric])});
      }
    }
  }
  return image;
}

}  // namespace rider
