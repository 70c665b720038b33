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
void blurRows(const Cells& from, int reach, Cells& to) {
  constexpr int band = 64;  // rows; few jobs, as each blur is short
  parallelFor((lightSize + band - 1) / band, [&](int index) {
    for (int row = index * band; row < std::min((index + 1) * band, lightSize); ++row) {
      float sum = 0;
      for (int i = -reach; i <= reach; ++i) sum += from.held(i, row);
      for (int column = 0; column < lightSize; ++column) {
        to.at(row, column) = sum / static_cast<float>(2 * reach + 1);
        sum += from.held(column + reach + 1, row) - from.held(column - reach, row);
      }
    }
  });
}
Cells blurred(Cells cells, int reach, int times) {
  Cells other;
  for (int i = 0; i < times; ++i) {
    blurRows(cells, reach, other);
    blurRows(other, reach, cells);
  }
  return cells;
}

// Where a ray towards the sun passes, and how high above its foot: metres of the land, not of the view.
struct SunStep {
  int column = 0, row = 0;
  float rise = 0, perMetre = 0;  // perMetre: how much of the sun a metre of hill takes away
};
std::vector<SunStep> wayToSun() {
  const float flat = std::hypot(landSun.x, landSun.z);
  std::vector<SunStep> steps;
  for (float way = 2; way < 150; way *= 1.4f)
    steps.push_back({static_cast<int>(std::lround(landSun.x / flat * way)),
                     static_cast<int>(std::lround(-landSun.z / flat * way)),
                     landSun.y / flat / viewRelief * way * lightCell, 1 / (0.12f * way * lightCell)});
  return steps;
}

// 1 in the sun, 0 behind a hill, with soft borders.
float sunSeen(const Cells& heights, const std::vector<SunStep>& way, int column, int row) {
  const float own = heights.at(column, row);
  float seen = 1;
  for (const SunStep& step : way) {
    const int x = column + step.column, y = row + step.row;
    if (x < 0 || y < 0 || x >= lightSize || y >= lightSize) break;
    seen = std::min(seen, 0.5f + (own + step.rise - heights.at(x, y)) * step.perMetre);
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
  const Cells near = blurred(ground, 3, 1), form = blurred(near, 13, 2), country = blurred(form, 34, 1);
  const auto shape = [&](int column, int row) {
    return 0.18f * near.held(column, row) + 0.82f * form.held(column, row);
  };

  const std::vector<SunStep> way = wayToSun();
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
      cell[1] = byteOf(sunSeen(ground, way, column, row));
      cell[2] = byteOf(0.5f + 0.5f * above / std::sqrt(1 + above * above));
      cell[3] = 255;
    }
  });
  return light;
}

}  // namespace pv::tile
