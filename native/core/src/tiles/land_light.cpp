#include "pv/tiles/land_light.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "pv/base/parallel.h"
#include "pv/tiles/tile_terrain.h"

namespace pv::tile {
namespace {

// One number for each cell; beyond the border the nearest one counts.
class Cells {
 public:
  explicit Cells(CellHeights values = CellHeights(std::size_t{lightSize} * lightSize))
      : values_(std::move(values)) {}
  float& at(int column, int row) { return values_[index(column, row)]; }
  float at(int column, int row) const { return values_[index(column, row)]; }
  float held(int column, int row) const {
    return at(std::clamp(column, 0, lightSize - 1), std::clamp(row, 0, lightSize - 1));
  }

 private:
  static std::size_t index(int column, int row) {
    return static_cast<std::size_t>(row) * lightSize + static_cast<std::size_t>(column);
  }
  std::vector<float> values_;
};

// The mean of the cells around each along its row; columns and rows change places, so that twice is both ways.
Cells blurredRows(const Cells& from, int reach) {
  Cells to;
  parallelFor(lightSize, [&](int row) {
    float sum = 0;
    for (int i = -reach; i <= reach; ++i) sum += from.held(i, row);
    for (int column = 0; column < lightSize; ++column) {
      to.at(row, column) = sum / static_cast<float>(2 * reach + 1);
      sum += from.held(column + reach + 1, row) - from.held(column - reach, row);
    }
  });
  return to;
}
Cells blurred(const Cells& cells, int reach) {
  Cells result = cells;
  for (int i = 0; i < 4; ++i) result = blurredRows(result, reach);
  return result;
}

// 1 in the sun, 0 behind a hill, with soft borders.
float sunSeen(const Cells& heights, int column, int row) {
  const float rise = landSun.y / std::hypot(landSun.x, landSun.z) / viewRelief;
  const float east = landSun.x / std::hypot(landSun.x, landSun.z);
  const float north = -landSun.z / std::hypot(landSun.x, landSun.z);
  const float own = heights.at(column, row);
  float seen = 1;
  for (float way = 2; way < 200 && seen > 0; way *= 1.22f) {
    const int x = column + static_cast<int>(std::lround(east * way));
    const int y = row + static_cast<int>(std::lround(north * way));
    if (x < 0 || y < 0 || x >= lightSize || y >= lightSize) break;
    const float clear = own + rise * way * lightCell - heights.at(x, y);
    seen = std::min(seen, 0.5f + clear / (0.12f * way * lightCell));
  }
  return std::max(seen, 0.0f);
}

std::uint8_t byteOf(float share) {
  return static_cast<std::uint8_t>(std::clamp(share, 0.0f, 1.0f) * 255 + 0.5f);
}

}  // namespace

CellHeights cellHeights(const Heights& heights) {
  constexpr int samples = (gridSize - 1) / lightSize;
  CellHeights cells(std::size_t{lightSize} * lightSize);
  parallelFor(lightSize, [&](int row) {
    float* cell = &cells[static_cast<std::size_t>(row) * lightSize];
    for (int j = 0; j < samples; ++j) {
      const float* line = &heights[gridIndex(0, row * samples + j)];
      for (int i = 0; i < lightSize * samples; ++i) cell[i / samples] += line[i] / (samples * samples);
    }
  });
  return cells;
}

std::vector<std::uint8_t> landLight(const CellHeights& heights) {
  const Cells ground(heights);
  const Cells near = blurred(ground, 2), form = blurred(near, 13), country = blurred(form, 24);
  const auto shape = [&](int column, int row) {
    return 0.18f * near.held(column, row) + 0.82f * form.held(column, row);
  };

  std::vector<std::uint8_t> light(std::size_t{lightSize} * lightSize * 4);
  parallelFor(lightSize, [&](int row) {
    for (int column = 0; column < lightSize; ++column) {
      float3 slope = {shape(column + 1, row) - shape(column - 1, row), 0,
                      shape(column, row - 1) - shape(column, row + 1)};
      slope = slope * (viewRelief / (2 * lightCell));
      // Gentle hills are seen too, and steep ones keep their shape.
      const float steep = std::hypot(slope.x, slope.z);
      slope = slope * (6.5f / (1 + 2.5f * steep));
      const float sun = std::max(dot(normalize(float3{-slope.x, 1, -slope.z}), landSun), 0.0f);
      const float above = (form.at(column, row) - country.at(column, row)) / 30;
      std::uint8_t* cell =
          &light[4 * (static_cast<std::size_t>(row) * lightSize + static_cast<std::size_t>(column))];
      cell[0] = byteOf(sun * 0.74f);
      cell[1] = byteOf(sunSeen(ground, column, row));
      cell[2] = byteOf(0.5f + 0.5f * above / std::sqrt(1 + above * above));
      cell[3] = 255;
    }
  });
  return light;
}

}  // namespace pv::tile
