/*
 * Decides what grows on each cell of a tile. A cover holds two bytes for a cell, its land class
 * and then its density. buildCover first fills it from noise, height, slope and distance to the
 * road, if the trees are automatic, and then paints the strokes over it in their order. The grid
 * from roadDistanceGrid must exist before that, as both steps use it to keep the roadside clear.
 */
#include "pv/tiles/land_cover.h"

#include <algorithm>
#include <cmath>

#include "pv/base/number.h"
#include "pv/base/parallel.h"
#include "pv/tiles/land_noise.h"

namespace pv::tile {
namespace {

constexpr double roadReach = 40;  // metres: how far the distance to a road is known
constexpr double roadside = 8;    // nothing grows nearer
constexpr std::uint32_t landSeed = 7;

// Both ends belong to the range, so the default, ending at -1, is empty.
struct CellRange {
  int column0 = 0, column1 = -1, row0 = 0, row1 = -1;
  bool empty() const { return column0 > column1 || row0 > row1; }
};
// Rounds outwards and clips to the tile. A box wholly outside ends up with its first cell after
// its last, which is what empty() looks for.
CellRange cellsIn(const MapBox& box) {
  const auto first = [](double metres) { return std::max(toInt32(std::floor(metres / coverCell)), 0); };
  const auto last = [](double metres) {
    return std::min(toInt32(std::ceil(metres / coverCell)), coverSize - 1);
  };
  return {first(box.minX), last(box.maxX), first(box.minY), last(box.maxY)};
}

std::uint8_t plainGround(const LandPreset& preset) {
  return preset.isDesert() ? land_class::rock : land_class::grass;
}

// How much of the noise lies below n, about: turns a share of the land into a threshold.
double shareBelow(double n) {
  // An S-curve around 0.5: noise of 0.5 gives 0.5, noise of 0.63 about 0.85. A preset can thus
  // name a share of the land and compare it with the result directly.
  return 1 / (1 + std::exp((n - 0.5) * -1.7 / 0.13));
}

CellCover classifyDesert(const CellPlace& place, std::uint32_t seed) {
  if (place.slope > 9) return {land_class::grass, 0};
  // sand is a share as well: about the top fifth becomes shrubs where the slope is under 4
  // degrees, what else lies above 0.45 desert ground, the rest rock.
  const double sand = shareBelow(valueNoise(place.x / 600, place.y / 600, seed + 3, 3));
  if (sand > 0.8 && place.slope < 4) {
    return {land_class::shrubs, valueNoise(place.x / 40, place.y / 40, seed + 5, 2) * 0.4 + 0.25};
  }
  return {sand > 0.45 ? land_class::desertGround : land_class::rock, 0};
}

double distanceToSegment(double2 at, double2 a, double2 b) {
  const double dx = b.x - a.x, dy = b.y - a.y, square = dx * dx + dy * dy;
  // t is the nearest place along the segment, held between its ends. Where both ends are the same
  // point, t is 0, which avoids a division by zero and gives the distance to that point.
  const double t = square > 0 ? std::clamp(((at.x - a.x) * dx + (at.y - a.y) * dy) / square, 0.0, 1.0) : 0.0;
  return std::hypot(at.x - a.x - dx * t, at.y - a.y - dy * t);
}

std::uint8_t densityByte(double density) {
  return static_cast<std::uint8_t>(std::clamp(std::round(density * 255), 0.0, 255.0));
}

}  // namespace

// Distances are to the samples, not to the lines between them, so widely spaced samples would
// leave gaps. Cells beyond reach keep 1e9, which passes every later test as far away.
RoadDistance roadDistanceGrid(const Path& roadSamples) {
  RoadDistance grid(std::size_t{coverSize} * coverSize, 1e9f);
  for (const double2& at : roadSamples) {
    const CellRange cells = cellsIn({at.x - roadReach, at.x + roadReach, at.y - roadReach, at.y + roadReach});
    for (int row = cells.row0; row <= cells.row1; ++row) {
      for (int column = cells.column0; column <= cells.column1; ++column) {
        float& nearest = grid[coverIndex(column, row)];
        nearest = std::min(nearest,
                           static_cast<float>(std::hypot(column * coverCell - at.x, row * coverCell - at.y)));
      }
    }
  }
  return grid;
}

double slopeAt(const Heights& heights, int column, int row) {
  // On the border the missing neighbour is replaced by the cell itself, and the divisor shrinks
  // along with it from two cells to one.
  const int west = std::max(column - 1, 0), east = std::min(column + 1, gridSize - 1);
  const int south = std::max(row - 1, 0), north = std::min(row + 1, gridSize - 1);
  const double dx =
      (heights[gridIndex(east, row)] - heights[gridIndex(west, row)]) / ((east - west) * cellSize);
  const double dy =
      (heights[gridIndex(column, north)] - heights[gridIndex(column, south)]) / ((north - south) * cellSize);
  return std::atan(std::sqrt(dx * dx + dy * dy)) * 180 / 3.14159265358979;
}

// The order of the tests is the order of precedence: the roadside wins over everything, then
// desert rules, then bare rock, then open grass. What is left may carry trees.
CellCover classifyCell(const LandPreset& preset, const CellPlace& place, std::uint32_t seed) {
  if (place.roadDistance <= roadside) return {plainGround(preset), 0};
  if (preset.isDesert()) return classifyDesert(place, seed);
  if (place.height > preset.rockLine || place.slope > preset.grassSlope) return {land_class::rock, 0};
  if (place.height >= preset.treeLine || place.slope >= preset.treeSlope) return {land_class::grass, 0};

  const double thinned = place.roadDistance < 25 ? 0.35 : 0;
  // The land grows trees where its share lies below the preset's. With forest 0.5 and a share of
  // 0.2 there is forest, but 20 m from a road the need rises to 0.55 and shrubs are left.
  const double needed = shareBelow(valueNoise(place.x / 700, place.y / 700, seed, 4)) + thinned;
  if (preset.forest > needed) {
    // Trees thin out over the last 150 m below the tree line: 75 m below it, noise of 0.5 gives
    // 0.725 * 0.5 = 0.36, still forest; a little higher up it becomes sparse.
    const double line = std::clamp((preset.treeLine - place.height) / 150, 0.0, 1.0);
    const double density = (valueNoise(place.x / 40, place.y / 40, seed + 11, 3) * 0.55 + 0.45) * line;
    return {density < 0.35 ? land_class::sparseForest : land_class::forest, density};
  }
  // A margin of 0.06 puts a belt of shrubs around the woods.
  if (preset.forest + 0.06 > needed) return {land_class::shrubs, 0.3};
  return {land_class::grass, 0};
}

Cover buildCover(const Heights& heights, const LandPreset& preset, const TileDoc::Trees& trees,
                 const RoadDistance& road) {
  Cover cover(std::size_t{coverSize} * coverSize * 2);
  // Each row writes its own cells and reads shared data that stays unchanged, so the rows can run
  // side by side.
  parallelFor(coverSize, [&](int row) {
    for (int column = 0; column < coverSize; ++column) {
      const std::size_t cell = coverIndex(column, row);
      CellCover grown{plainGround(preset), 0};
      if (trees.automatic) {
        // Height samples to a cover cell; the clamp below keeps the last cells within the height
        // grid.
        constexpr int samples = coverCell / cellSize;
        const int i = std::min(column * samples, gridSize - 1), j = std::min(row * samples, gridSize - 1);
        grown = classifyCell(preset,
                             {static_cast<double>(column * coverCell), static_cast<double>(row * coverCell),
                              heights[gridIndex(i, j)], slopeAt(heights, i, j), road[cell]},
                             landSeed);
      }
      cover[2 * cell] = grown.landClass;
      cover[2 * cell + 1] = densityByte(grown.density);
    }
  });
  // Runs after the rows are done, one stroke after another, so a later stroke covers an earlier
  // one.
  for (const TreeStroke& stroke : trees.strokes) applyTreeStroke(cover, stroke, 0, preset, road);
  return cover;
}

// Paints the segments from firstPoint on and returns a box around them. The box is not clipped to
// the tile and may hold cells that did not change.
MapBox applyTreeStroke(Cover& cover, const TreeStroke& stroke, int firstPoint, const LandPreset& preset,
                       const RoadDistance& road) {
  // Erasing paints too: plain ground with density 0.
  std::uint8_t landClass = plainGround(preset), density = 0;
  if (stroke.mode != "erase") {
    landClass = stroke.kind == "shrubs" ? land_class::shrubs : land_class::forest;
    density = static_cast<std::uint8_t>(toInt32(std::clamp(stroke.density, 0.0, 1.0) * 255));
  }
  const double radius = stroke.radius;
  MapBox painted;
  for (auto k = static_cast<std::size_t>(std::max(firstPoint, 0)); k < stroke.path.size(); ++k) {
    // The last point is paired with itself, so a stroke of a single point paints a disc.
    const double2 a = stroke.path[k], b = stroke.path[std::min(k + 1, stroke.path.size() - 1)];
    const MapBox box = {std::min(a.x, b.x) - radius, std::max(a.x, b.x) + radius, std::min(a.y, b.y) - radius,
                        std::max(a.y, b.y) + radius};
    const CellRange cells = cellsIn(box);
    if (cells.empty()) continue;
    for (int row = cells.row0; row <= cells.row1; ++row) {
      for (int column = cells.column0; column <= cells.column1; ++column) {
        const std::size_t cell = coverIndex(column, row);
        const double2 at = {static_cast<double>(column * coverCell), static_cast<double>(row * coverCell)};
        // Strokes leave the roadside alone, whatever their mode.
        if (road[cell] <= roadside || distanceToSegment(at, a, b) > radius) continue;
        cover[2 * cell] = landClass;
        cover[2 * cell + 1] = density;
      }
    }
    painted = {std::min(painted.minX, box.minX), std::max(painted.maxX, box.maxX),
               std::min(painted.minY, box.minY), std::max(painted.maxY, box.maxY)};
  }
  return painted;
}

double treeShare(const Cover& cover) {
  const std::size_t cells = cover.size() / 2;
  if (cells == 0) return 0;
  std::size_t wooded = 0;
  // Steps over the density bytes and counts classes alone, so a thin wood weighs as much as a
  // dense one.
  for (std::size_t i = 0; i < cells; ++i) wooded += isWooded(cover[2 * i]);
  return static_cast<double>(wooded) / static_cast<double>(cells);
}

}  // namespace pv::tile
