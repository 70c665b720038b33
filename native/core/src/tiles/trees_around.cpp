/*
 * Turns the cover grid into trees at three levels of detail: single trees near a place, one tree
 * for a mostly wooded block over the whole tile, and a sparser set that follows averaged wood.
 * Cover holds two values for a cell, the first tested by isWooded and the second used as density
 * out of 255. Random choices are drawn from the cell's column and row and a number for the
 * purpose, not from the viewer's place, so a tree keeps its position when the place moves. Ground
 * heights come from the terrain.
 */
#include <algorithm>
#include <cmath>

#include "pv/base/number.h"
#include "pv/tiles/land_noise.h"
#include "pv/tiles/tile_terrain.h"

namespace pv::tile {
namespace {

// Slope along x and z, taken from heights 16 m apart: 104 and 100 give 0.25.
float2 riseAt(const TileTerrain& terrain, float x, float z) {
  constexpr float near = 8;  // metres
  return {(terrain.viewHeight(x + near, z) - terrain.viewHeight(x - near, z)) / (2 * near),
          (terrain.viewHeight(x, z + near) - terrain.viewHeight(x, z - near)) / (2 * near)};
}

// One for each 48 by 48 m that are mostly wood.
void addRows(const TileTerrain& terrain, const Cover& cover, std::vector<PlacedTree>& trees) {
  constexpr int block = 3, mostly = 5;  // cells
  for (int row = 0; row + block <= coverSize; row += block) {
    for (int column = 0; column + block <= coverSize; column += block) {
      int wooded = 0;
      for (int i = 0; i < block * block; ++i)
        wooded += isWooded(cover[2 * coverIndex(column + i % block, row + i / block)]);
      // Five wooded cells of nine are enough. Cells left over at the far edge, too few for a
      // block, get no tree.
      if (wooded < mostly) continue;
      const auto chance = [&](int what) { return static_cast<float>(hash01(column, row, what)); };
      const float x = (static_cast<float>(column) + chance(78) * block) * coverCell;
      const float z = -(static_cast<float>(row) + chance(79) * block) * coverCell;
      // Set 3 m into the ground, unlike the single trees.
      trees.push_back({{x, terrain.viewHeight(x, z) - 3, z},
                       chance(81) * 0.3f + 0.85f,
                       chance(82) * 0.25f + 0.85f,
                       chance(80),
                       chance(83) < 0.5f,
                       true});
    }
  }
}

}  // namespace

// Scans the square of cells around place, cut to the grid, and then keeps what lies within a
// circle of 600 m, measured without height. The trees of addRows follow for the whole tile,
// whatever the distance.
std::vector<PlacedTree> treesAround(const TileTerrain& terrain, const Cover& cover, float3 place) {
  constexpr float reach = 600;  // metres
  const auto first = [](float metres) { return std::max(toInt32((metres - reach) / coverCell), 0); };
  const auto last = [](float metres) {
    return std::min(toInt32((metres + reach) / coverCell), coverSize - 1);
  };
  std::vector<PlacedTree> trees;
  for (int row = first(-place.z); row <= last(-place.z); ++row) {
    for (int column = first(place.x); column <= last(place.x); ++column) {
      const std::size_t cell = 2 * coverIndex(column, row);
      const auto chance = [&](int what) { return hash01(column, row, what); };
      // The density is raised by a fifth: a value of 128 gives a chance of about 0.6, and from 213
      // on the limit is above 1.
      if (!isWooded(cover[cell]) || chance(77) >= 1.2 * cover[cell + 1] / 255) continue;
      // A cell is centred on its index, so the tree lands up to half a cell to either side of it.
      const auto x = static_cast<float>((chance(78) + column - 0.5) * coverCell);
      const auto z = static_cast<float>((chance(79) + row - 0.5) * -coverCell);
      if (std::hypot(x - place.x, z - place.z) > reach) continue;
      trees.push_back({{x, terrain.viewHeight(x, z), z},
                       static_cast<float>(chance(81) * 0.4 + 0.75),
                       static_cast<float>(chance(82) * 0.25 + 0.85),
                       static_cast<float>(chance(80)),
                       chance(83) < 0.5,
                       false,
                       riseAt(terrain, x, z)});
    }
  }
  addRows(terrain, cover, trees);
  return trees;
}

std::vector<PlacedTree> modelTrees(const TileTerrain& terrain, const Cover& cover) {
  constexpr int block = 3, around = 2;  // cells
  // Mean wood over 5 by 5 cells, from 0 to 1. Beyond the border the edge cells are counted again,
  // so the divisor stays 25.
  const auto woodAt = [&](int column, int row) {
    float wooded = 0;
    for (int j = -around; j <= around; ++j) {
      for (int i = -around; i <= around; ++i) {
        const int x = std::clamp(column + i, 0, coverSize - 1), y = std::clamp(row + j, 0, coverSize - 1);
        const std::size_t cell = 2 * coverIndex(x, y);
        if (isWooded(cover[cell])) wooded += std::min(1.2f * static_cast<float>(cover[cell + 1]) / 255, 1.0f);
      }
    }
    return wooded / ((2 * around + 1) * (2 * around + 1));
  };
  std::vector<PlacedTree> trees;
  // Row and column name the middle cell of a block of three, hence the start at 1 and the offsets
  // of up to one and a half cells.
  for (int row = 1; row < coverSize - 1; row += block) {
    for (int column = 1; column < coverSize - 1; column += block) {
      const auto chance = [&](int what) { return static_cast<float>(hash01(column, row, what)); };
      const float wood = woodAt(column, row);
      const double glades = valueNoise(column / 17.0, row / 17.0, 33, 2);
      // With wood at 0.5 the limit is 0.762, or 0.162 inside a glade. The 0.012 leaves a few lone
      // trees where there is no wood at all.
      if (chance(84) >= (glades < 0.36 ? 0.3f : 1.5f) * wood + 0.012f) continue;
      const float x = (static_cast<float>(column) + (chance(85) - 0.5f) * block) * coverCell;
      const float z = -(static_cast<float>(row) + (chance(86) - 0.5f) * block) * coverCell;
      // Scale runs from 0.7 to 1.3 and shrinks by up to a fifth where wood is thin. The kind comes
      // from slow noise, so near neighbours tend to match.
      trees.push_back({.at = {x, terrain.viewHeight(x, z), z},
                       .scale = (0.7f + 0.6f * chance(87)) * (0.8f + 0.2f * wood),
                       .kind = static_cast<float>(valueNoise(column / 45.0, row / 45.0, 34, 3))});
    }
  }
  return trees;
}

}  // namespace pv::tile
