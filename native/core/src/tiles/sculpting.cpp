// The brush and the history of the land's shape.
#include <algorithm>
#include <cmath>

#include "pv/base/number.h"
#include "pv/base/parallel.h"
#include "pv/tiles/tile_terrain.h"

namespace pv::tile {
namespace {

// Snapshots hold tenths of a metre in 16 bits, so this limit must stay below 3276.7.
constexpr float highestLand = 2500;  // metres
constexpr std::size_t historyBytes = 128 * 1024 * 1024;
constexpr std::size_t snapshotBytes = std::size_t{chunkSamples} * chunkSamples * sizeof(std::int16_t);

// The bound keeps far positions within int, with room to add the reach of the brush.
int nearestSample(double metres) {
  return toInt32(std::clamp(std::round(metres / cellSize), -2e9, 2e9));
}

// A part of the heights as they were, so that smoothing never reads what it has just written.
class HeightPatch {
 public:
  // The buffer belongs to the caller, so its memory serves again for the next dab. It must outlive
  // the patch and not change while the patch is read.
  HeightPatch(const Heights& heights, const SampleRange& range, std::vector<float>& copy)
      : range_(range), width_(static_cast<std::size_t>(range.column1 - range.column0 + 1)), copy_(copy) {
    copy.resize(width_ * static_cast<std::size_t>(range.row1 - range.row0 + 1));
    for (int row = range.row0; row <= range.row1; ++row) {
      std::copy_n(&heights[gridIndex(range.column0, row)], width_, &copy[indexOf(row)]);
    }
  }
  // At its border the patch repeats its last heights.
  float meanAround(int column, int row, int reach) const {
    // Four samples, one in each direction at the given reach, stand for the whole neighbourhood,
    // so a wide reach costs no more than a narrow one.
    const float* here = &copy_[indexOf(row)];
    const auto at = static_cast<std::size_t>(column - range_.column0);
    const int west = std::max(column - reach, range_.column0),
              east = std::min(column + reach, range_.column1);
    return (here[west - range_.column0] + here[east - range_.column0] +
            copy_[indexOf(std::max(row - reach, range_.row0)) + at] +
            copy_[indexOf(std::min(row + reach, range_.row1)) + at]) /
           4;
  }

 private:
  std::size_t indexOf(int row) const { return static_cast<std::size_t>(row - range_.row0) * width_; }

  SampleRange range_;
  std::size_t width_;
  const std::vector<float>& copy_;
};

SampleRange grown(const SampleRange& range, int by) {
  return {std::max(range.column0 - by, 0), std::min(range.column1 + by, gridSize - 1),
          std::max(range.row0 - by, 0), std::min(range.row1 + by, gridSize - 1)};
}

}  // namespace

// Opens a stroke: dabs follow through applyStroke, then endStroke or cancelStroke. The height
// under the first point is the level that flatten works towards for the whole stroke.
float TileTerrain::beginStroke(double x, double y) {
  pending_.clear();
  flattenTarget_ = static_cast<float>(sampleHeight(heights_, x, y));
  return flattenTarget_;
}

void TileTerrain::applyStroke(const Dab& dab) {
  const int cells = toInt32(std::min(std::ceil(dab.radius / cellSize), 2.0 * gridSize));
  const int column = nearestSample(dab.x), row = nearestSample(dab.y);
  const SampleRange range = {std::max(column - cells, 0), std::min(column + cells, gridSize - 1),
                             std::max(row - cells, 0), std::min(row + cells, gridSize - 1)};
  // A brush wholly beyond the grid leaves an empty range: column -50 with a reach of 10 gives 0 to
  // -40.
  if (range.column0 > range.column1 || range.row0 > range.row1) return;
  for (const int chunk : chunksInRange(range)) {
    // Taken before the heights change, and once a stroke for each chunk, so later dabs don't
    // replace the state to return to.
    if (!pending_.contains(chunk)) pending_[chunk] = chunkSnapshot(chunk);
  }

  const auto radius = static_cast<float>(dab.radius), square = radius * radius;
  const auto x = static_cast<float>(dab.x), y = static_cast<float>(dab.y);
  // Metres at the centre for this dab. Wide brushes work faster: a radius of 10 samples at
  // strength 1 for 0.1 seconds gives 3.
  const auto amount = static_cast<float>((dab.radius / cellSize + 20) * dab.strength * dab.seconds);
  // The share of the way to the target that one dab covers; at most 1, so that a long frame can't
  // overshoot.
  const auto rate = static_cast<float>(std::min(dab.strength * dab.seconds * 12, 1.0));
  const int reach = std::max(1, toInt32(dab.radius / cellSize / 12));
  const bool smooth = dab.brush == Brush::smooth;
  // Grown by the reach, so that samples at the rim see their real neighbours. The other brushes
  // don't read the patch.
  const HeightPatch before(heights_, smooth ? grown(range, reach) : SampleRange(), smoothed_);

  const auto changed = [&](float height, float weight, int i, int j) {
    switch (dab.brush) {
      case Brush::raise:
        return height + weight * amount;
      case Brush::lower:
        return height - weight * amount;
      case Brush::smooth:
        return height + (before.meanAround(i, j, reach) - height) * std::min(weight * rate, 1.0f);
      case Brush::flatten:
        return height + (flattenTarget_ - height) * std::min(weight * rate * 0.6f, 1.0f);
    }
    return height;
  };
  const auto sculptRow = [&](int j) {
    const float dy = static_cast<float>(j * cellSize) - y;
    for (int i = range.column0; i <= range.column1; ++i) {
      const float dx = static_cast<float>(i * cellSize) - x, distance = dx * dx + dy * dy;
      if (distance >= square) continue;
      // The weight falls smoothly from 1 at the centre through 0.5 at half the radius to 0 at the
      // rim, so a dab leaves no edge.
      const float inside = 1 - std::sqrt(distance) / radius;
      const float weight = inside * inside * (3 - 2 * inside);
      float& height = heights_[gridIndex(i, j)];
      height = std::clamp(changed(height, weight, i, j), 0.0f, highestLand);
    }
  };
  // Only a large brush is worth the start of threads.
  constexpr int bandSamples = 200'000;
  const int rows = range.row1 - range.row0 + 1;
  // Rows for each job, about 200,000 samples: a brush 400 samples wide gets 500 rows, so all of it
  // runs as one job. Jobs share no row, so none writes another's heights.
  const int band = std::max(bandSamples / (range.column1 - range.column0 + 1), 1);
  parallelFor((rows + band - 1) / band, [&](int index) {
    const int first = range.row0 + index * band;
    for (int j = first; j <= std::min(first + band - 1, range.row1); ++j) sculptRow(j);
  });
  // One sample wider than the change on each side, so markDirty must accept -1 and gridSize.
  markDirty({range.column0 - 1, range.column1 + 1, range.row0 - 1, range.row1 + 1});
  revision_++;
}

bool TileTerrain::endStroke() {
  // Chunks that are the same in tenths of a metre drop out, so a stroke without visible effect
  // adds no step and keeps the redo list.
  std::erase_if(pending_, [&](const auto& entry) { return entry.second == chunkSnapshot(entry.first); });
  if (pending_.empty()) return false;
  undo_.push_back(std::move(pending_));
  // A moved-from container may hold anything until it is cleared.
  pending_.clear();
  // The redo steps were taken from a shape that this stroke has replaced.
  redo_.clear();
  trimHistory();
  return true;
}

// Puts back the chunks as they were before the first dab, without touching undo or redo.
void TileTerrain::cancelStroke() {
  if (pending_.empty()) return;
  applySnapshots(pending_);
  pending_.clear();
  revision_++;
}

// Drops the oldest steps until the rest fit the limit, but keeps the newest even if it alone is
// too large. The redo list needs no count here, as endStroke has just emptied it.
void TileTerrain::trimHistory() {
  std::size_t bytes = 0;
  for (const Snapshots& step : undo_) bytes += step.size() * snapshotBytes;
  std::size_t dropped = 0;
  for (; bytes > historyBytes && dropped + 1 < undo_.size(); ++dropped) {
    bytes -= undo_[dropped].size() * snapshotBytes;
  }
  undo_.erase(undo_.begin(), undo_.begin() + static_cast<std::ptrdiff_t>(dropped));
}

void TileTerrain::undoEdit() {
  if (undo_.empty()) return;
  // What the step replaces becomes the redo step. The pop must come after, as the snapshots are
  // read by reference from the list.
  redo_.push_back(applySnapshots(undo_.back()));
  undo_.pop_back();
  revision_++;
}

void TileTerrain::redoEdit() {
  if (redo_.empty()) return;
  undo_.push_back(applySnapshots(redo_.back()));
  redo_.pop_back();
  revision_++;
}

// Saves each chunk just before overwriting it; the result is the step that leads back, which
// serves undo and redo alike.
TileTerrain::Snapshots TileTerrain::applySnapshots(const Snapshots& snapshots) {
  Snapshots before;
  for (const auto& [chunk, snapshot] : snapshots) {
    before[chunk] = chunkSnapshot(chunk);
    restoreChunk(chunk, snapshot);
  }
  return before;
}

TileTerrain::Snapshot TileTerrain::chunkSnapshot(int chunk) const {
  const SampleRange range = chunkRange(chunk);
  const int width = range.column1 - range.column0 + 1, height = range.row1 - range.row0 + 1;
  Snapshot snapshot(static_cast<std::size_t>(width * height));
  std::size_t at = 0;
  for (int j = range.row0; j <= range.row1; ++j) {
    for (int i = range.column0; i <= range.column1; ++i) {
      // Rounds to tenths of a metre: 312.34 becomes 3123 and returns as 312.3. The added half
      // rounds properly just for heights from 0 up, which applyStroke ensures.
      snapshot[at++] = static_cast<std::int16_t>(heights_[gridIndex(i, j)] * 10 + 0.5f);  // never below 0
    }
  }
  return snapshot;
}

// Reads the values in the same order of rows and columns as chunkSnapshot writes them; the two
// loops must change together.
void TileTerrain::restoreChunk(int chunk, const Snapshot& snapshot) {
  const SampleRange range = chunkRange(chunk);
  auto value = snapshot.begin();
  for (int j = range.row0; j <= range.row1; ++j) {
    for (int i = range.column0; i <= range.column1; ++i) {
      heights_[gridIndex(i, j)] = static_cast<float>(*value++) / 10;
    }
  }
  markDirty({range.column0 - 1, range.column1 + 1, range.row0 - 1, range.row1 + 1});
}

}  // namespace pv::tile
