#include "road_pictures.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "pv/stage/mesh_builder.h"
#include "ribbon_look.h"

namespace pv {

namespace {

// Colours of 0 to 1 as a picture of rows.
template <typename Colour>
RgbaImage pictureOf(int width, int height, Colour colour) {
  RgbaImage image;
  image.width = width;
  image.height = height;
  image.pixels.reserve(std::size_t{4} * static_cast<std::size_t>(width * height));
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const VertexColour pixel = vertexColour(colour(x, y));
      image.pixels.insert(image.pixels.end(), {pixel.red, pixel.green, pixel.blue, pixel.alpha});
    }
  }
  return image;
}

float chance(int a, int b) {
  std::uint32_t hash =
      static_cast<std::uint32_t>(a) * 374'761'393u + static_cast<std::uint32_t>(b) * 668'265'263u;
  hash = (hash ^ (hash >> 13)) * 1'274'126'177u;
  return static_cast<float>((hash ^ (hash >> 16)) & 0xFFFF) / 65535;
}

// Smooth noise that repeats after a whole number of cells, over a width and a height of 1.
float repeatingNoise(float2 at, int wide, int high) {
  const float x = at.x * static_cast<float>(wide), y = at.y * static_cast<float>(high);
  const int left = static_cast<int>(std::floor(x)), top = static_cast<int>(std::floor(y));
  const auto corner = [&](int i, int j) {
    return chance(((left + i) % wide + wide) % wide + 1000 * wide, ((top + j) % high + high) % high);
  };
  const float across = smoothstep01(x - std::floor(x)), down = smoothstep01(y - std::floor(y));
  return mix(mix(corner(0, 0), corner(1, 0), across), mix(corner(0, 1), corner(1, 1), across), down);
}

// The way to the border between the two nearest of scattered points, in cells.
float toCrack(float2 at, int wide, int high) {
  const float x = at.x * static_cast<float>(wide), y = at.y * static_cast<float>(high);
  const int left = static_cast<int>(std::floor(x)), top = static_cast<int>(std::floor(y));
  float first = 9, second = 9;
  for (int j = top - 1; j <= top + 1; ++j) {
    for (int i = left - 1; i <= left + 1; ++i) {
      const int column = (i % wide + wide) % wide, row = (j % high + high) % high;
      const float away = std::hypot(static_cast<float>(i) + chance(column, row + 300) - x,
                                    static_cast<float>(j) + chance(column, row + 600) - y);
      second = std::min(second, std::max(first, away));
      first = std::min(first, away);
    }
  }
  return second - first;
}

// How far a point of the face stands out, and how light it is.
struct RockPoint {
  float height = 0, tone = 0;
};

RockPoint rockAt(float2 at) {
  const auto bend = [&](int cells) { return repeatingNoise(at, cells, cells) - 0.5f; };
  const float2 bent = {at.x + 0.09f * bend(5) + 0.03f * bend(13),
                       at.y + 0.11f * bend(3) + 0.05f * bend(8) + 0.02f * bend(21)};
  // Each layer stands out by another measure, with a ledge on top.
  const float layers = 0.62f * repeatingNoise(bent, 1, 9) + 0.38f * repeatingNoise(bent, 2, 23);
  const float steps = 5 * layers,
              ledge = std::floor(steps) + smoothstep01((steps - std::floor(steps)) * 3.5f);
  const float split = 1 - smoothstep01(toCrack(bent, 4, 11) * 7);
  const float fine = 1 - smoothstep01(toCrack(bent, 11, 34) * 5);
  const float torn = smoothstep01((repeatingNoise(at, 4, 4) - 0.3f) * 4);
  const float grain = 0.45f * repeatingNoise(at, 24, 32) + 0.35f * repeatingNoise(at, 70, 90) +
                      0.20f * repeatingNoise(at, 190, 210);
  RockPoint point;
  point.height = 0.34f * ledge - 0.45f * split * torn - 0.13f * fine + 0.55f * (grain - 0.5f);
  point.tone =
      (0.34f + 0.85f * layers + 0.8f * (grain - 0.5f)) * (1 - 0.55f * split * torn) * (1 - 0.14f * fine);
  return point;
}

}  // namespace

// The lines are painted by the shader: in a picture they would blur within a few metres.
RgbaImage paintAsphalt(const RibbonLook& look) {
  std::uint32_t random = 12'345;
  return pictureOf(256, 512, [&](int, int) {
    random = random * 1'664'525 + 1'013'904'223;
    const float grain = (static_cast<float>((random >> 16) & 255) / 255 - 0.5f) * 0.07f;
    return look.asphalt + float3{grain, grain, grain};
  });
}

// Short strokes in all directions.
RgbaImage paintGrass() {
  constexpr int size = 512;
  std::vector<float> light(size * size, 0.42f);
  std::uint32_t state = 777;
  const auto random = [&state] {
    state = state * 1'664'525 + 1'013'904'223;
    return static_cast<float>(state >> 8) / 16'777'216.0f;
  };
  for (int blade = 0; blade < 16'000; ++blade) {
    const float angle = 6.2831853f * random(), length = 5 + 9 * random(), tone = 0.30f + 0.45f * random();
    float x = size * random(), y = size * random();
    for (float at = 0; at < length; at += 0.7f) {
      x += 0.7f * std::cos(angle), y += 0.7f * std::sin(angle);
      const int column = static_cast<int>(x + size) % size, row = static_cast<int>(y + size) % size;
      light[static_cast<std::size_t>(row * size + column)] = tone * (0.8f + 0.3f * at / length);
    }
  }
  return pictureOf(size, size, [&](int x, int y) {
    const float tone = light[static_cast<std::size_t>(y * size + x)];
    return float3{tone, tone, tone * 0.9f};
  });
}

RockPictures paintRock() {
  constexpr int size = 512;
  constexpr float depth = 14;  // how deep the relief looks, in pixels
  std::vector<RockPoint> points;
  points.reserve(std::size_t{size} * size);
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x)
      points.push_back(rockAt({static_cast<float>(x) / size, 1 - static_cast<float>(y) / size}));
  }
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
