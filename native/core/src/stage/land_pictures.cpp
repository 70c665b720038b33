/*
 * Paints the two repeating pictures of the land and answers the same numbers for single places.
 * paintSquare works in bands on several threads and asks for one function per row, so that noise
 * which depends on y is prepared once for the whole row. woodRank and fieldAt go through the same
 * evenNoise, bentPlace and straightFieldAt as paintCover. A change to cell counts or bends must
 * reach both ways, or the land's shape and its picture drift apart.
 */
#include "land_pictures.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <utility>
#include <vector>

#include "pv/base/parallel.h"
#include "repeating_noise.h"

namespace pv {

namespace {

using Texel = std::array<float, 4>;  // 0 to 1

// Square pictures. rowAt(y) answers what gives the texels of a row; places are from 0 to 1.
template <typename RowAt>
RgbaImage paintSquare(int size, RowAt rowAt) {
  constexpr int band = 16;
  RgbaImage image;
  image.width = image.height = size;
  image.pixels.resize(std::size_t{4} * static_cast<std::size_t>(size * size));
  const float scale = 1 / static_cast<float>(size);
  // Rounded up so that a last, shorter band is painted too; 1024 rows make 64 bands. Each row's
  // place in the pixels follows from y, so the bands don't write into each other.
  parallelFor((size + band - 1) / band, [&](int part) {
    for (int y = part * band; y < std::min((part + 1) * band, size); ++y) {
      const auto row = rowAt(static_cast<float>(y) * scale);
      std::uint8_t* out = image.pixels.data() + std::size_t{4} * static_cast<std::size_t>(y * size);
      for (int x = 0; x < size; ++x)
        for (const float value : row(static_cast<float>(x) * scale))
          *out++ = static_cast<std::uint8_t>(clamp01(value) * 255);
    }
  });
  return image;
}

// Noise of several sizes, spread so that each value from 0 to 1 is about equally frequent.
constexpr int sizes = 5;

template <typename NoiseOf>
float evenNoise(int cells, NoiseOf noiseOf) {
  float sum = 0, amplitude = 1, squares = 0;
  // Doubling and adding 1 gives 11, 23, 47, 95 and 191 cells. EvenNoiseRow has to step through the
  // same numbers, because its at goes by the index alone.
  for (int i = 0; i < sizes; ++i, amplitude *= 0.56f, cells = cells * 2 + 1) {
    sum += amplitude * (noiseOf(i, cells) - 0.5f);
    squares += amplitude * amplitude;
  }
  // Dividing by the root of the summed squares keeps the spread alike if amplitudes or sizes
  // change. The next line bends it into 0 to 1: a sum of 0 gives 0.5, a spread of 1 about 0.85.
  const float spread = 3.7f * sum / std::sqrt(squares);
  return 0.5f + 0.5f * spread / std::sqrt(1 + spread * spread);
}

class EvenNoiseRow {
 public:
  EvenNoiseRow(float y, int cells) : cells_(cells) {
    for (int i = 0; i < sizes; ++i, cells = cells * 2 + 1) rows_.emplace_back(y, cells, cells);
  }
  float at(float x) const {
    return evenNoise(cells_, [&](int i, int) { return rows_[static_cast<std::size_t>(i)].at(x); });
  }

 private:
  int cells_;
  std::vector<NoiseRow> rows_;
};

constexpr float tileM = 8000;
constexpr int woodCells = 11, stoneCells = 23;

// x and y from 0 to 1, bent already.
Field straightFieldAt(float x, float y) {
  constexpr int blocks = 19;
  constexpr float blockM = tileM / blocks;
  // Bent places can lie a little outside 0 to 1. Cell -1 becomes 18 and cell 19 becomes 0, so the
  // blocks meet across the picture's edge.
  const auto wrapped = [](float cell) { return (static_cast<int>(cell) + blocks) % blocks; };
  const float row = std::floor(y * blocks);
  const int j = wrapped(row);
  // Shifts each row of blocks sideways by its own amount, as in brickwork.
  const float moved = x * blocks + chance(j, 77), column = std::floor(moved);
  const int own = wrapped(column) + blocks * j;
  float2 inside = {moved - column, y * blocks - row};
  if (chance(own, 5) < 0.5f) std::swap(inside.x, inside.y);
  // Gives 1 to 4 strips; a chance of 0.5 makes 2.
  const float strips = 1 + std::floor(3.99f * chance(own, 6));
  // The second term slants the borders between strips by up to a sixteenth of a strip at either
  // end. That can push a place past the first or last strip, hence the clamp below and the floor
  // of 0 for toStrip.
  const float along = inside.x * strips + 0.25f * (inside.y - 0.5f) * (chance(own, 8) - 0.5f);
  const float strip = std::clamp(std::floor(along), 0.0f, strips - 1);
  const float toStrip = std::max(std::min(along - strip, 1 - (along - strip)) / strips, 0.0f);
  return {blockM * std::min({inside.x, 1 - inside.x, inside.y, 1 - inside.y, toStrip}),
          chance(own, 20 + static_cast<int>(strip))};
}

// The highest of the round things that stand in a grid, each a little off its place.
struct Crown {
  float height = 0;  // 0 beside them, 1 in the middle of the largest
  float own = 0;     // 0 to 1, by chance
};

Crown crownAt(float2 at, int cells, float radius) {
  const float x = at.x * static_cast<float>(cells), y = at.y * static_cast<float>(cells);
  Crown highest;
  // One neighbour on each side is enough: a middle lies 0.15 to 0.85 into its cell, so a crown
  // would need a radius above 1.15 cells to reach farther.
  for (int j = -1; j <= 1; ++j) {
    for (int i = -1; i <= 1; ++i) {
      const float column = std::floor(x) + static_cast<float>(i), row = std::floor(y) + static_cast<float>(j);
      // Wrapped so that crowns run on across the edge. Steps of 3 leave room for the three chances
      // drawn per crown, and 1000 per row keeps rows apart up to 333 cells.
      const int own =
          ((static_cast<int>(column) + cells) % cells) * 3 + 1000 * ((static_cast<int>(row) + cells) % cells);
      const float dx = x - column - 0.15f - 0.7f * chance(own, cells),
                  dy = y - row - 0.15f - 0.7f * chance(own + 1, cells);
      const float size = radius * (0.65f + 0.35f * chance(own + 2, cells));
      // A dome that falls to 0 at the crown's own rim and below 0 outside, where it can't win. The
      // smallest crown is 0.65 high in the middle.
      const float height = size / radius * (1 - (dx * dx + dy * dy) / (size * size));
      if (height > highest.height) highest = {height, chance(own + 2, cells + 1)};
    }
  }
  return highest;
}

}  // namespace

float woodRank(float x, float z) {
  return evenNoise(woodCells, [&](int, int cells) {
    return repeatingNoise({x / tileM, z / tileM}, cells, cells);
  });
}

// Borders aren't straight: noise answers 0 to 1 for a row's cells and a place.
template <typename Noise>
float2 bentPlace(float x, float y, Noise noise) {
  const auto bent = [&](float aside) {
    // Together the two sizes bend a place by at most 0.032 of the picture, 256 m on 8 km.
    return 0.050f * (noise(9, x + aside) - 0.5f) + 0.014f * (noise(31, x + aside) - 0.5f);
  };
  return {x + bent(0), y + bent(0.37f)};
}

Field fieldAt(float x, float z) {
  // Taking off the floor brings negative places into 0 to 1 as well: -2000 m becomes 0.75.
  x = x / tileM - std::floor(x / tileM);
  z = z / tileM - std::floor(z / tileM);
  const float2 place = bentPlace(x, z, [&](int cells, float at) {
    return repeatingNoise({at, z}, cells, cells);
  });
  return straightFieldAt(place.x, place.y);
}

RgbaImage paintCover() {
  constexpr float farthestM = 60;
  return paintSquare(1024, [](float y) {
    return [y, wood = EvenNoiseRow(y, woodCells), stone = EvenNoiseRow(y, stoneCells),
            wide = NoiseRow(y, 9, 9), narrow = NoiseRow(y, 31, 31)](float x) -> Texel {
      const float2 place =
          bentPlace(x, y, [&](int cells, float at) { return (cells == 9 ? wide : narrow).at(at); });
      // bentPlace asks for 9 and 31 cells; a further size there would need its own row here.
      const Field field = straightFieldAt(place.x, place.y);
      return {wood.at(x), field.toBorder / farthestM, field.kind, stone.at(x)};
    };
  });
}

RgbaImage paintCrowns() {
  return paintSquare(512, [](float y) {
    return [y, stands = NoiseRow(y, 7, 7), leaves = NoiseRow(y, 170, 170), patches = NoiseRow(y, 13, 13),
            tufts = NoiseRow(y, 41, 41), small = NoiseRow(y, 113, 113),
            smallest = NoiseRow(y, 251, 251)](float x) -> Texel {
      const Crown tree = crownAt({x, y}, 47, 0.88f);
      const float wood = 0.10f +
                         0.70f * tree.height * (1.6f - 0.6f * tree.height) * (0.72f + 0.28f * tree.own) +
                         0.22f * (leaves.at(x) - 0.5f) + 0.20f * (stands.at(x) - 0.5f);
      // The weights add up to 1.5, so with 0.25 taken off, middling noise stays at 0.5 and the
      // extremes are cut off at 0 and 1.
      const float meadow =
          0.34f * patches.at(x) + 0.38f * tufts.at(x) + 0.44f * small.at(x) + 0.34f * smallest.at(x);
      return {wood, meadow - 0.25f, 0, 1};
    };
  });
}

}  // namespace pv
