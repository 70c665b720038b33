/*
 * Builds the far land: a grid of corners around the whole road, whose heights follow the road's
 * own nearby and rise into mountains farther off. The constructor sets bare heights and distances;
 * keepBelow can then lower corners under the nearer ground, and grow adds cover and tree heights
 * on top, taking slopes from the bare heights. at() answers a blend of a cell's four corners, and
 * addMeshes cuts the grid into blocks for the scene.
 */
#include "road_horizon.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "cell_surface.h"
#include "pv/base/parallel.h"
#include "pv/route/route_line.h"
#include "pv/stage/mesh_builder.h"
#include "pv/stage/scene.h"
#include "ribbon_look.h"
#include "value_noise.h"

namespace pv {

namespace {

constexpr float sampleEveryM = 250;
constexpr float mostCells = 160'000;
constexpr int blockCells = 32;

// The road's heights around one place, and how far the road is. Four sums side by side, in an order that is
// the same on every machine.
struct Surroundings {
  float height = 0, distance = 0;
};

struct RoadSamples {
  std::vector<float> x, y, z;

  // around() takes four samples at a time, so the last one is repeated until the count divides by
  // four: 9 samples become 12.
  explicit RoadSamples(const RouteLine& line) {
    for (float distance = 0; distance <= line.length(); distance += sampleEveryM) add(line.pointAt(distance));
    while (x.size() % lanes != 0) add({x.back(), y.back(), z.back()});
  }

  // The height is a mean weighted by nearness: a sample 400 m away counts a quarter of one right
  // here. The distance is to the nearest sample, not to the road between samples.
  Surroundings around(float atX, float atZ) const {
    constexpr float softness = 160'000;  // square metres
    float weights[lanes] = {}, heights[lanes] = {}, nearest[lanes];
    std::fill_n(nearest, lanes, std::numeric_limits<float>::max());
    for (std::size_t i = 0; i < x.size(); i += lanes) {
      for (std::size_t k = 0; k < lanes; ++k) {
        const float dx = atX - x[i + k], dz = atZ - z[i + k];
        const float squared = dx * dx + dz * dz;
        const float weight = 1 / ((squared + softness) * (squared + softness));
        weights[k] += weight;
        heights[k] += weight * y[i + k];
        nearest[k] = squared < nearest[k] ? squared : nearest[k];
      }
    }
    float weight = 0, height = 0;
    for (std::size_t k = 0; k < lanes; ++k) weight += weights[k], height += heights[k];
    return {height / weight, std::sqrt(*std::min_element(nearest, nearest + lanes))};
  }

 private:
  static constexpr std::size_t lanes = 4;

  void add(float3 point) {
    x.push_back(point.x);
    y.push_back(point.y);
    z.push_back(point.z);
  }
};

// Ridges with side ridges: each size of them only grows where the larger one is high, so that valleys stay smooth.
float mountainsAt(float x, float z, const ValueNoise& noise) {
  constexpr int sizes = 4;
  constexpr float highest = 1.55f;
  float sum = 0, share = 1, below = 1;
  x /= 5200, z /= 5200;
  for (int i = 0; i < sizes; ++i) {
    // A noise value of 0.5 makes a crest of 1, while 0 and 1 make 0; squaring then sharpens the
    // crest.
    const float ridge = 1 - std::abs(2 * noise.value(x + 11, z + 5) - 1);
    const float height = ridge * ridge * below;
    sum += height * share;
    // The next size is held down by this one: a height of 0.3 allows 0.51 of it, and from about
    // 0.59 it may grow fully.
    below = std::min(1.7f * height, 1.0f);
    share *= 0.55f;
    const float turned =
        1.72f * x - 1.24f * z;  // 2.12 times as fine, and turned, or all would lie along the axes
    z = 1.24f * x + 1.72f * z;
    x = turned;
  }
  return sum / highest;
}

}  // namespace

RoadHorizon::RoadHorizon(const RouteLine& line, const LandCover& cover, const RibbonLook& look,
                         const ValueNoise& noise)
    : reach_(look.reach) {
  const RoadSamples road(line);
  const auto [lowX, highX] = std::minmax_element(road.x.begin(), road.x.end());
  const auto [lowZ, highZ] = std::minmax_element(road.z.begin(), road.z.end());
  minX_ = *lowX - look.farMargin;
  minZ_ = *lowZ - look.farMargin;
  const float width = *highX + look.farMargin - minX_, depth = *highZ + look.farMargin - minZ_;
  // Long roads get coarser cells rather than more of them: an area 150 km square would have
  // 250,000 cells of 300 m, and one step to 375 m brings it to 160,000.
  cell_ = look.farCell;
  while (depth / cell_ * (width / cell_) > mostCells) cell_ *= 1.25f;
  // Corners are one more than the whole cells: 18,100 m in cells of 300 m gives 61, the last one
  // at 18,000 m.
  columns_ = static_cast<int>(width / cell_) + 1;
  rows_ = static_cast<int>(depth / cell_) + 1;
  corners_.resize(static_cast<std::size_t>(columns_) * static_cast<std::size_t>(rows_));

  parallelFor(rows_, [&](int row) {
    for (int column = 0; column < columns_; ++column) {
      const float x = minX_ + static_cast<float>(column) * cell_, z = minZ_ + static_cast<float>(row) * cell_;
      const Surroundings near = road.around(x, z);
      const float swell = noise.layered(x / 1300, z / 1300);
      // Up to 200 m from the road the land lies 45 m under the road's height, and it is out of
      // that hollow at 900 m. Swells set in between 300 and 1500 m, mountains between 500 and 5200
      // m, so the land stays calm beside the road.
      const float height =
          near.height - (1 - smoothstep01((near.distance - 200) / 700)) * 45 +
          smoothstep01((near.distance - 500) / 4700) *
              (mountainsAt(x, z, noise) * cover.relief() * look.ridgeHeight + 60 * cover.relief()) +
          smoothstep01((near.distance - 300) / 1200) * (swell - 0.5f) * 70;
      corners_[static_cast<std::size_t>(row * columns_ + column)] = {height, near.distance, {}};
    }
  });
}

// Slopes are read from neighbouring rows while other threads work, so the heights stay untouched
// until the last loop adds the trees.
void RoadHorizon::grow(const LandCover& cover) {
  parallelFor(rows_, [&](int row) {
    for (int column = 0; column < columns_; ++column) {
      Corner& here = corners_[static_cast<std::size_t>(row * columns_ + column)];
      const float3 point = {minX_ + static_cast<float>(column) * cell_, here.height,
                            minZ_ + static_cast<float>(row) * cell_};
      here.cover = cover.at({point, here.fromRoad, normalAt(row, column).y});
    }
  });
  // Woods are as high as their trees, but none may come up through the ground beside the road.
  const float beyondGround = reach_ + 1.5f * cell_ + sampleEveryM / 2;
  for (Corner& here : corners_) {
    // With a reach of 330 and cells of 300 this clears the trees up to 905 m, well past the
    // ground's end, since a raised corner lifts the cells around it too.
    if (here.fromRoad <= beyondGround) here.cover.trees = 0;
    here.height += here.cover.trees;
  }
}

// Rows and columns outside the grid give the nearest border corner, which lets normalAt ask for
// neighbours at the edge.
const RoadHorizon::Corner& RoadHorizon::corner(int row, int column) const {
  row = std::clamp(row, 0, rows_ - 1);
  column = std::clamp(column, 0, columns_ - 1);
  return corners_[static_cast<std::size_t>(row * columns_ + column)];
}

// The cell is kept off the last row and column so that the corner after it exists: with 61 columns
// the last cell is 59.
RoadHorizon::Cell RoadHorizon::cellAt(float x, float z) const {
  const float across = (x - minX_) / cell_, down = (z - minZ_) / cell_;
  const int column = std::clamp(static_cast<int>(across), 0, std::max(columns_ - 2, 0));
  const int row = std::clamp(static_cast<int>(down), 0, std::max(rows_ - 2, 0));
  return {row, column, across - static_cast<float>(column), down - static_cast<float>(row)};
}

// The four corners around the point are lowered together, so the surface blended between them lies
// 3 m under it as well. Heights only fall here, so the order of the calls makes no difference.
void RoadHorizon::keepBelow(float3 ground) {
  constexpr float clearance = 3;
  const Cell cell = cellAt(ground.x, ground.z);
  for (const int row : {cell.row, cell.row + 1}) {
    for (const int column : {cell.column, cell.column + 1}) {
      if (row >= rows_ || column >= columns_) continue;
      float& height = corners_[static_cast<std::size_t>(row * columns_ + column)].height;
      height = std::min(height, ground.y - clearance);
    }
  }
}

float3 RoadHorizon::normalAt(int row, int column) const {
  return normalize({corner(row, column - 1).height - corner(row, column + 1).height, 2 * cell_,
                    corner(row - 1, column).height - corner(row + 1, column).height});
}

RoadHorizon::Place RoadHorizon::at(float x, float z) const {
  const Cell cell = cellAt(x, z);
  const int row = cell.row, column = cell.column;
  const OnCell place(cell.across, cell.down);
  const auto blend = [&](auto valueAt) {
    return place.blend([&](int r, int c) { return valueAt(row + r, column + c); });
  };
  return {blend([&](int r, int c) { return corner(r, c).height; }),
          normalize(blend([&](int r, int c) { return normalAt(r, c); })),
          blend([&](int r, int c) { return corner(r, c).cover; })};
}

// Neighbouring blocks share a row or a column.
TileMesh RoadHorizon::blockFrom(int firstRow, int firstColumn) const {
  const int lastRow = std::min(firstRow + blockCells, rows_ - 1);
  const int lastColumn = std::min(firstColumn + blockCells, columns_ - 1);
  const auto width = static_cast<std::uint32_t>(lastColumn - firstColumn + 1);
  MeshBuilder block;
  for (int row = firstRow; row <= lastRow; ++row) {
    for (int column = firstColumn; column <= lastColumn; ++column) {
      const Corner& here = corner(row, column);
      const std::uint32_t index = block.add(
          {minX_ + static_cast<float>(column) * cell_, here.height, minZ_ + static_cast<float>(row) * cell_},
          normalAt(row, column), vertexColour(here.cover.colour));
      block.splat.push_back(here.cover.splat());
      if (row == firstRow || column == firstColumn) continue;
      // Corners are added without gaps, so the one above is a row's width back: in a block 33
      // wide, corner 34 has corner 1 above it.
      const std::uint32_t above = index - width;
      block.triangle(above - 1, index - 1, above);
      block.triangle(above, index - 1, index);
    }
  }
  return block.finish("far").value_or(TileMesh());
}

void RoadHorizon::addMeshes(SceneData& scene) const {
  // Blocks are counted in cells, one fewer than corners: 33 columns make one block across, 34 make
  // two.
  const int across = (columns_ - 2) / blockCells + 1, down = (rows_ - 2) / blockCells + 1;
  std::vector<TileMesh> meshes(static_cast<std::size_t>(across * down));
  parallelFor(across * down, [&](int block) {
    meshes[static_cast<std::size_t>(block)] =
        blockFrom(block / across * blockCells, block % across * blockCells);
  });
  for (TileMesh& mesh : meshes) {
    if (mesh.vertexCount == 0) continue;
    // The key is numbered by the list's length before it grows, and a skipped mesh adds neither
    // key nor tile, so the numbers have no gaps.
    scene.backdropKeys.push_back("far/" + std::to_string(scene.backdropKeys.size()));
    scene.backdropTiles.push_back(std::move(mesh));
  }
}

}  // namespace pv
