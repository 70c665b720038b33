#include "road_pictures.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <vector>

#include "pv/base/parallel.h"
#include "pv/stage/mesh_builder.h"
#include "repeating_noise.h"
#include "ribbon_look.h"

namespace pv {

namespace {

// On all processors: a ride waits for these pictures.
template <typename Use>
void forEachRow(int rows, Use use) {
  constexpr int band = 32;
  parallelFor((rows + band - 1) / band, [&](int at) {
    for (int y = at * band; y < std::min((at + 1) * band, rows); ++y) use(y);
  });
}

// Colours of 0 to 1 as a picture of rows.
template <typename Colour>
RgbaImage pictureOf(int width, int height, Colour colour) {
  RgbaImage image;
  image.width = width;
  image.height = height;
  image.pixels.resize(std::size_t{4} * static_cast<std::size_t>(width * height));
  forEachRow(height, [&](int y) {
    std::uint8_t* out = image.pixels.data() + std::size_t{4} * static_cast<std::size_t>(y * width);
    for (int x = 0; x < width; ++x) {
      const VertexColour pixel = vertexColour(colour(x, y));
      for (const std::uint8_t channel : {pixel.red, pixel.green, pixel.blue, pixel.alpha}) *out++ = channel;
    }
  });
  return image;
}

// Rock breaks into blocks: beds one over the other, and joints across each of them where chance has it.
struct Block {
  float toJoint = 0, toBed = 0;  // heights of a bed to the nearest crack across it, and to the next bed
  float bed = 0, own = 0;        // 0 to 1, by chance: of the whole bed, of this block
};

Block blockAt(float2 at, int beds, int across) {
  const float y = at.y * static_cast<float>(beds), row = std::floor(y);
  const int bed = (static_cast<int>(row) % beds + beds) % beds;
  const float x = (at.x + chance(bed, 900 + beds)) * static_cast<float>(across), column = std::floor(x);
  const auto number = [&](int next) {
    return ((static_cast<int>(column) + next) % across + across) % across;
  };
  const float lean = 0.5f * (y - row) * (chance(bed, 500 + beds) - 0.5f);
  const auto joint = [&](int next) {  // before the block of that number
    const float place = static_cast<float>(next) + 0.7f * (chance(bed + 40 * beds, number(next)) - 0.5f);
    return x - column - place - lean;
  };
  const float first = joint(0), last = joint(1);
  const int block = number(first < 0 ? -1 : last > 0 ? 1 : 0);
  const float aspect = static_cast<float>(beds) / static_cast<float>(across);
  Block out;
  out.toJoint = std::min(std::fabs(first), std::fabs(last)) * aspect;
  out.toBed = std::min(y - row, 1 - (y - row));
  out.bed = chance(bed, 100 + beds);
  out.own = chance(bed + 7 * beds, block);
  return out;
}

// How far a point of the face stands out, and how light it is.
struct RockPoint {
  float height = 0, tone = 0;
};

RockPoint rockAt(float2 at) {
  const auto bend = [&](int cells) { return repeatingNoise(at, cells, cells) - 0.5f; };
  // Beds dip and rise slowly; edges are broken, not drawn.
  const float2 bent = {at.x + 0.020f * bend(7) + 0.010f * bend(29) + 0.005f * bend(83),
                       at.y + 0.150f * bend(2) + 0.040f * bend(7) + 0.008f * bend(37) + 0.004f * bend(101)};
  // No two beds are equally thick.
  const float uneven = 0.034f * std::sin(18.849556f * bent.y) + 0.018f * std::sin(31.415927f * bent.y + 2);
  const Block thick = blockAt({bent.x, bent.y + uneven}, 8, 4),
              thin = blockAt({bent.x, bent.y + 0.03f * bend(4)}, 31, 11);
  const float torn = smoothstep01((repeatingNoise(at, 5, 6) - 0.38f) * 4);
  const float ledge = (1 - smoothstep01(thick.toBed * 9)) * (0.35f + 0.65f * torn);
  const float crack = (1 - smoothstep01(thick.toJoint * 16)) * torn;
  const float seam =
      (1 - smoothstep01(thin.toBed * 5)) * smoothstep01((repeatingNoise(at, 6, 13) - 0.4f) * 4);
  const float grain = 0.45f * repeatingNoise(at, 24, 32) + 0.35f * repeatingNoise(at, 70, 90) +
                      0.20f * repeatingNoise(at, 190, 210);
  RockPoint point;
  point.height = 0.75f * thick.bed + 0.45f * thick.own + 0.16f * thin.own - 0.35f * ledge - 0.40f * crack -
                 0.14f * seam + 0.50f * (grain - 0.5f);
  point.tone = (0.62f + 0.20f * thick.bed + 0.10f * thick.own + 0.10f * thin.bed + 0.55f * (grain - 0.5f)) *
               (1 - 0.30f * ledge) * (1 - 0.42f * crack) * (1 - 0.16f * seam);
  return point;
}

}  // namespace

// The lines are painted by the shader: in a picture they would blur within a few metres. What differs lies along the
// road, where the paver went and wheels go: nothing else may repeat every 8 m.
RgbaImage paintAsphalt(const RibbonLook& look) {
  constexpr int width = 512, height = 512;
  return pictureOf(width, height, [&](int x, int y) {
    const float2 at = {static_cast<float>(x) / width, static_cast<float>(y) / height};
    const float streaks = 0.5f * repeatingNoise(at, 14, 1) + 0.3f * repeatingNoise(at, 47, 2) +
                          0.2f * repeatingNoise(at, 131, 5) - 0.5f;
    const float lane = std::fabs(std::fabs(at.x - 0.5f) - 0.24f);  // from the middle of the lane
    const float wheels = std::exp(-(lane - 0.11f) * (lane - 0.11f) / 0.0012f);
    const float stones = 0.6f * (chance(x, y) - 0.5f) + 0.4f * (repeatingNoise(at, 230, 230) - 0.5f);
    return look.asphalt * (1 + 0.22f * streaks - 0.07f * wheels + 0.34f * stones);
  });
}

// Red: short strokes in all directions, as a meadow looks from above, 0.5 in the mean. Green: how high it
// stands there, by single blades.
RgbaImage paintGrass() {
  constexpr int size = 512;
  std::vector<float> light(size * size, 0.42f), tall(size * size, 0.0f);
  std::uint32_t state = 777;
  const auto random = [&state] {
    state = state * 1'664'525 + 1'013'904'223;
    return static_cast<float>(state >> 8) / 16'777'216.0f;
  };
  const auto texel = [](float x, float y) {
    const int column = static_cast<int>(x + size) % size, row = static_cast<int>(y + size) % size;
    return static_cast<std::size_t>(row * size + column);
  };
  for (int blade = 0; blade < 16'000; ++blade) {
    const float angle = 6.2831853f * random(), length = 5 + 9 * random(), tone = 0.30f + 0.45f * random();
    float x = size * random(), y = size * random();
    for (float at = 0; at < length; at += 0.7f) {
      x += 0.7f * std::cos(angle), y += 0.7f * std::sin(angle);
      light[texel(x, y)] = tone * (0.8f + 0.3f * at / length);
    }
  }
  for (int blade = 0; blade < 40'000; ++blade) {
    const float x = size * random(), y = size * random(), height = 0.25f + 0.75f * random();
    const float tuft = repeatingNoise({x / size, y / size}, 19, 19);
    for (const float aside : {0.0f, 1.0f}) {
      float& there = tall[texel(x + aside, y)];
      there = std::max(there, height * (0.45f + 0.75f * tuft));
    }
  }
  const float mean = std::accumulate(light.begin(), light.end(), 0.0f) / (size * size);
  return pictureOf(size, size, [&](int x, int y) {
    const auto at = static_cast<std::size_t>(y * size + x);
    return float3{0.5f * light[at] / mean, tall[at], 0};
  });
}

RockPictures paintRock() {
  constexpr int size = 512;
  constexpr float depth = 14;  // how deep the relief looks, in pixels
  std::vector<RockPoint> points(std::size_t{size} * size);
  forEachRow(size, [&](int y) {
    for (int x = 0; x < size; ++x)
      points[static_cast<std::size_t>(y * size + x)] =
          rockAt({static_cast<float>(x) / size, 1 - static_cast<float>(y) / size});
  });
  const auto at = [&](int x, int y) -> const RockPoint& {
    return points[static_cast<std::size_t>((y + size) % size * size + (x + size) % size)];
  };
  RockPictures pictures;
  pictures.colour = pictureOf(size, size, [&](int x, int y) {
    // A ledge's top is bright, what hangs over lies in its own shade.
    const float above = 0.5f * (at(x, y - 2).height + at(x, y - 4).height);
    const float tone = 0.72f * at(x, y).tone * std::clamp(1 + 0.9f * (at(x, y).height - above), 0.45f, 1.5f);
    return float3{tone, tone * 0.965f, tone * 0.90f};
  });
  pictures.normals = pictureOf(size, size, [&](int x, int y) {
    const float right = (at(x - 1, y).height - at(x + 1, y).height) * depth / 2;
    const float up = (at(x, y + 1).height - at(x, y - 1).height) * depth / 2;
    return normalize(float3{right, up, 1}) * 0.5f + float3{0.5f, 0.5f, 0.5f};
  });
  return pictures;
}

}  // namespace pv
