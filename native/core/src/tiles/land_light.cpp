#include "pv/tiles/land_light.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "pv/base/parallel.h"
#include "pv/tiles/land_noise.h"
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

// Rills and ribs that run down the slopes, in metres: what a hand would feel on the model, and what the heights, which
// the rider shapes in large strokes, don't hold. Level land has none.
Cells carved(const Cells& form) {
  constexpr float size = 11, reach = 1.4f;  // cells of the light from one bundle of rills to the next
  constexpr int bundles = static_cast<int>(lightSize / size) + 3;  // a row, one beyond each border
  struct Bundle {
    float x, y, phase;
  };
  static const auto all = [] {
    std::vector<Bundle> made;
    for (int i = 0; i < bundles * bundles; ++i) {
      const int column = i % bundles - 1, row = i / bundles - 1;
      const auto chance = [&](int what) { return static_cast<float>(hash01(column, row, what)); };
      made.push_back(
          {static_cast<float>(column) + chance(91), static_cast<float>(row) + chance(92), 6 * chance(94)});
    }
    return made;
  }();
  Cells rills;
  parallelFor(lightSize, [&](int row) {
    for (int column = 0; column < lightSize; ++column) {
      const float2 rise = {(form.held(column + 2, row) - form.held(column - 2, row)) / (4 * lightCell),
                           (form.held(column, row + 2) - form.held(column, row - 2)) / (4 * lightCell)};
      const float steep = std::hypot(rise.x, rise.y);
      if (steep < 0.004f) continue;
      const float2 across = {-rise.y / steep, rise.x / steep};
      const float x = static_cast<float>(column) / size, y = static_cast<float>(row) / size;
      const Bundle* first =
          &all[static_cast<std::size_t>(static_cast<int>(y) * bundles + static_cast<int>(x))];
      float sum = 0, weights = 0.3f;
      for (int i = 0; i < 9; ++i) {
        const Bundle& bundle = first[i / 3 * bundles + i % 3];
        const float dx = x - bundle.x, dy = y - bundle.y;
        const float near = 1 - (dx * dx + dy * dy) / (reach * reach);
        if (near <= 0) continue;
        sum += near * near * std::cos(8 * (dx * across.x + dy * across.y) + bundle.phase);
        weights += near * near;
      }
      rills.at(column, row) = sum / weights * 22 * std::min(steep, 0.35f);
    }
  });
  return rills;
}

// Woods stand higher than the meadows beside them, and no two crowns are alike. Metres.
float canopy(const Cover& cover, int column, int row) {
  const std::size_t cell = 2 * coverIndex(column, row);
  if (cell + 1 >= cover.size() || !isWooded(cover[cell])) return 0;
  return 9 + 9 * static_cast<float>(hash01(column, row, 93));
}

// Where a ray towards the sun passes, and how high above its foot: metres of the land, not of the view.
struct SunStep {
  int column = 0, row = 0;
  float rise = 0, perMetre = 0;  // perMetre: how much of the sun a metre of hill takes away
};
std::vector<SunStep> wayToSun() {
  constexpr float shadeRelief = 2.5f * viewRelief;  // gentle hills throw shadows too
  const float flat = std::hypot(landSun.x, landSun.z);
  std::vector<SunStep> steps;
  for (float way = 2; way < 150; way *= 1.4f)
    steps.push_back({static_cast<int>(std::lround(landSun.x / flat * way)),
                     static_cast<int>(std::lround(-landSun.z / flat * way)),
                     landSun.y / flat / shadeRelief * way * lightCell, 1 / (0.12f * way * lightCell)});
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

std::vector<std::uint8_t> landLight(const CellHeights& heights, const Cover& cover) {
  const Cells ground(heights);
  const Cells near = blurred(ground, 3, 1), form = blurred(near, 13, 2), country = blurred(form, 34, 1);
  const auto shape = [&](int column, int row) {
    return 0.35f * near.held(column, row) + 0.65f * form.held(column, row);
  };
  const Cells rills = carved(near);
  Cells detail = rills, top = ground;
  if (!cover.empty()) {
    parallelFor(lightSize, [&](int row) {
      for (int column = 0; column < lightSize; ++column) {
        const float trees = canopy(cover, column, row);
        detail.at(column, row) += 0.5f * trees;
        top.at(column, row) += trees;
      }
    });
  }

  const std::vector<SunStep> way = wayToSun();
  std::vector<std::uint8_t> light(std::size_t{lightSize} * lightSize * 4);
  parallelFor(lightSize, [&](int row) {
    for (int column = 0; column < lightSize; ++column) {
      float3 slope = {shape(column + 1, row) - shape(column - 1, row), 0,
                      shape(column, row - 1) - shape(column, row + 1)};
      slope = slope * (viewRelief / (2 * lightCell));
      // Gentle hills are seen too, and steep ones keep their shape.
      const float steep = std::hypot(slope.x, slope.z);
      slope = slope * (5.0f / (1 + 2.5f * steep));
      slope = slope + float3{detail.held(column + 1, row) - detail.held(column - 1, row), 0,
                             detail.held(column, row - 1) - detail.held(column, row + 1)} *
                          (viewRelief / (2 * lightCell));
      const float sun = std::max(dot(normalize(float3{-slope.x, 1, -slope.z}), landSun), 0.0f);
      const float above = (form.at(column, row) - country.at(column, row)) / 30;
      std::uint8_t* cell =
          &light[4 * (static_cast<std::size_t>(row) * lightSize + static_cast<std::size_t>(column))];
      cell[0] = byteOf(sun * 0.74f);
      cell[1] = byteOf(sunSeen(top, way, column, row));
      cell[2] = byteOf(0.5f + 0.5f * above / std::sqrt(1 + above * above));
      cell[3] = byteOf(0.5f + 0.08f * rills.at(column, row));
    }
  });
  return light;
}

}  // namespace pv::tile
