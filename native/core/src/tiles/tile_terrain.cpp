/*
 * Answers height questions about one square tile of sampled ground and keeps the list of its
 * chunks that have to be built again. Height queries run through viewHeight, which interpolates
 * the grid and passes the result to drawnHeight; pick repeats such queries along a ray. A change
 * of cover raises revision_ and goes through markDirty into dirty_, where a chunk stays until
 * setBuilt reports it. The constructor and heightRange accept an empty grid, but viewHeight and
 * pick need a full one.
 */
#include "pv/tiles/tile_terrain.h"

#include <algorithm>
#include <limits>

#include "pv/base/number.h"

namespace pv::tile {
namespace {

constexpr float wallDepth = 380;  // metres below the lowest ground
constexpr auto tileEdge = static_cast<float>(tileSize);

}  // namespace

// Blends the four samples around a point, first along x and then along y: at 10.25 cells, i is 10
// and the sample to its right weighs 0.25. Points outside the grid get the height of the nearest
// edge.
double sampleHeight(const Heights& heights, double x, double y) {
  // Just under 2500, so that i + 1 and j + 1 still name a sample when the point lies on the far
  // edge.
  constexpr double last = 2499.999999;  // the cell before the last samples
  const double atX = std::max(std::min(x / cellSize, last), 0.0);
  const double atY = std::max(std::min(y / cellSize, last), 0.0);
  const int i = toInt32(atX), j = toInt32(atY);
  const double fx = atX - i, fy = atY - j;
  const float* south = &heights[gridIndex(i, j)];
  const float* north = south + gridSize;
  return (north[1] * fx + north[0] * (1 - fx)) * fy + (south[1] * fx + south[0] * (1 - fx)) * (1 - fy);
}

// Both ends of the range are inclusive. A range wholly beyond the far edge leaves the first block
// above the last, and the result is empty.
std::vector<int> chunksInRange(const SampleRange& range) {
  const int column0 = std::max(range.column0 / chunkSamples, 0);
  const int column1 = std::min(range.column1 / chunkSamples, chunkRow - 1);
  const int row0 = std::max(range.row0 / chunkSamples, 0);
  const int row1 = std::min(range.row1 / chunkSamples, chunkRow - 1);
  std::vector<int> chunks;
  for (int row = row0; row <= row1; ++row) {
    for (int column = column0; column <= column1; ++column) chunks.push_back(row * chunkRow + column);
  }
  return chunks;
}

SampleRange chunkRange(int chunk) {
  const auto first = [](int block) { return block * chunkSamples; };
  const auto last = [](int block) {
    // The last block runs on to the final sample of the grid, which would otherwise belong to no
    // chunk.
    return block == chunkRow - 1 ? gridSize - 1 : (block + 1) * chunkSamples - 1;
  };
  const int column = chunk % chunkRow, row = chunk / chunkRow;
  return {first(column), last(column), first(row), last(row)};
}

TileTerrain::TileTerrain(Heights heights, std::string_view land)
    : heights_(std::move(heights)), preset_(findLandPreset(land)) {
  if (!heights_.empty()) baseHeight_ = *std::min_element(heights_.begin(), heights_.end());
  floorHeight_ = baseHeight_ - wallDepth;
}

float TileTerrain::viewHeight(double x, double z) const {
  // Scene z falls where grid y rises, so the tile covers z from -tileEdge to 0.
  return drawnHeight(static_cast<float>(sampleHeight(heights_, x, -z)));
}

// Gives the stored heights, without drawnHeight. With 35 heights, two rounds fill the lanes and
// the last three go into lane 0. An empty grid returns a low above its high.
HeightRange TileTerrain::heightRange() const {
  // Several at once: the processor then compares them side by side.
  constexpr std::size_t lanes = 16;
  std::array<float, lanes> low, high;
  low.fill(std::numeric_limits<float>::max());
  high.fill(-std::numeric_limits<float>::max());
  std::size_t i = 0;
  for (; i + lanes <= heights_.size(); i += lanes) {
    for (std::size_t lane = 0; lane < lanes; ++lane) {
      const float height = heights_[i + lane];
      low[lane] = height < low[lane] ? height : low[lane];
      high[lane] = height > high[lane] ? height : high[lane];
    }
  }
  for (; i < heights_.size(); ++i) {
    low[0] = std::min(low[0], heights_[i]);
    high[0] = std::max(high[0], heights_[i]);
  }
  return {*std::min_element(low.begin(), low.end()), *std::max_element(high.begin(), high.end())};
}

// Walks along the ray until a point is under ground, then halves the last stretch. Distances are
// in metres only if direction has length one.
std::optional<float3> TileTerrain::pick(float3 origin, float3 direction) const {
  const auto underGround = [&](float3 at) {
    // The bounds matter because viewHeight continues the edge heights outwards. A ray that enters
    // through a side below the surface counts as a hit there.
    return at.x >= 0 && at.x <= tileEdge && at.z <= 0 && at.z >= -tileEdge && at.y <= viewHeight(at.x, at.z);
  };
  const float stride = std::max(origin.y / 400, 4.0f);
  float3 above = origin, below;
  float walked = 0;
  for (int steps = 0;; ++steps) {
    // Steps grow with distance: from a height of 2000 the first is 5 m, and after 4000 m they are
    // twice as long.
    walked += (walked / 4000 + 1) * stride;
    below = origin + direction * walked;
    if (underGround(below)) break;
    // The smallest stride passes 60000 in under 2800 steps, so the step limit is what ends a walk
    // whose origin height is NaN.
    if (below.y < -100 || walked > 60000 || steps == 40000) return std::nullopt;
    above = below;
  }
  // Ground stays between above and below throughout; 24 halvings shrink the stretch about 16
  // million times.
  for (int i = 0; i < 24; ++i) {
    const float3 middle = (above + below) * 0.5f;
    (underGround(middle) ? below : above) = middle;
  }
  return below;
}

void TileTerrain::setCover(Cover cover) {
  cover_ = std::move(cover);
  revision_++;
  markAllDirty();
}

void TileTerrain::setCoverRegion(const MapBox& changed, const Cover& cover) {
  cover_ = cover;
  revision_++;
  // Clamped before the conversion, with room left in an int for the cell and the margin added
  // later.
  const auto sample = [](double metres) { return toInt32(std::clamp(metres / cellSize, -2e9, 2e9)); };
  constexpr int cell = coverCell / cellSize;
  markDirty({sample(changed.minX) - cell, sample(changed.maxX) + cell, sample(changed.minY) - cell,
             sample(changed.maxY) + cell});
}

void TileTerrain::markDirty(const SampleRange& changed) {
  constexpr int margin = 30;  // so far a height bends contour lines
  const auto chunks = chunksInRange(
      {changed.column0 - margin, changed.column1 + margin, changed.row0 - margin, changed.row1 + margin});
  dirty_.insert(chunks.begin(), chunks.end());
}

void TileTerrain::markAllDirty() {
  markDirty({0, gridSize - 1, 0, gridSize - 1});
}

// Call this with no change to the chunk since its data was read, or the mark of that change is
// lost.
void TileTerrain::setBuilt(int chunk, int step) {
  chunkStep_[static_cast<std::size_t>(chunk)] = step;
  dirty_.erase(chunk);
}

}  // namespace pv::tile
