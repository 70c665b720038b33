/*
 * Tells whether a box is hidden behind the land as seen from an eye point. LandFloor gathers land
 * tiles with add, and finish turns them into a grid of low ground heights. Horizon::look then
 * walks outwards from the eye in fixed directions and stores the steepest slope met so far at each
 * ring. hides compares a box with these slopes, so finish has to come before look, and look before
 * hides. Doubtful cases count as visible.
 */
#include "pv/stage/horizon.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>

namespace pv::stage {
namespace {

// Stands for unknown ground. It is so low that the slope it gives in look hides nothing.
constexpr float nothing = -1e9f;
constexpr float nearestM = 24, farther = 1.115f;  // the first ring, and each next one: the last is 4 km away

// Passes the lowest corner of each triangle's bounding box, and its highest x and z with y left at
// 0. Triangles that point past the vertices are skipped.
template <typename Visit>
void eachTriangle(const TileMesh& tile, Visit visit) {
  const std::size_t vertices = tile.positions.bytes / sizeof(float3);
  for (std::int64_t i = 0; i + 2 < tile.indices.count; i += 3) {
    const std::array<std::size_t, 3> t = {tile.indices.at(i), tile.indices.at(i + 1), tile.indices.at(i + 2)};
    if (std::ranges::any_of(t, [&](std::size_t corner) { return corner >= vertices; })) continue;
    const float3 a = readAt<float3>(tile.positions, t[0]), b = readAt<float3>(tile.positions, t[1]),
                 c = readAt<float3>(tile.positions, t[2]);
    visit(float3{std::min({a.x, b.x, c.x}), std::min({a.y, b.y, c.y}), std::min({a.z, b.z, c.z})},
          float3{std::max({a.x, b.x, c.x}), 0, std::max({a.z, b.z, c.z})});
  }
}

}  // namespace

void LandFloor::add(const TileMesh& land) {
  land_.push_back(land);
}

void LandFloor::finish() {
  // Takes the tiles out of the member, so their list is released when finish returns.
  const std::vector<TileMesh> land = std::exchange(land_, {});
  float3 low = {1e9f, 0, 1e9f}, high = {-1e9f, 0, -1e9f};
  for (const TileMesh& tile : land) {
    for (std::size_t i = 0; i < tile.positions.bytes / sizeof(float3); i++) {
      const auto p = readAt<float3>(tile.positions, i);
      low = {std::min(low.x, p.x), 0, std::min(low.z, p.z)};
      high = {std::max(high.x, p.x), 0, std::max(high.z, p.z)};
    }
  }
  // Without vertices low stays above high, and the grid is left as it was, as it is for land too
  // wide for the cell limit.
  if (!(high.x - low.x < cellM * mostCells && high.z - low.z < cellM * mostCells && high.x > low.x)) return;
  x0_ = low.x, z0_ = low.z;
  columns_ = static_cast<int>((high.x - low.x) / cellM) + 1;
  rows_ = static_cast<int>((high.z - low.z) / cellM) + 1;
  constexpr float untouched = 1e9f;
  std::vector<float> lowest(static_cast<std::size_t>(columns_ * rows_), untouched);
  const auto column = [&](float x) {
    return std::clamp(static_cast<int>((x - x0_) / cellM), 0, columns_ - 1);
  };
  const auto row = [&](float z) { return std::clamp(static_cast<int>((z - z0_) / cellM), 0, rows_ - 1); };
  for (const TileMesh& tile : land) {
    eachTriangle(tile, [&](float3 min, float3 max) {
      for (int r = row(min.z); r <= row(max.z); r++)
        for (int c = column(min.x); c <= column(max.x); c++) {
          float& cell = lowest[static_cast<std::size_t>(r * columns_ + c)];
          cell = std::min(cell, min.y);
        }
    });
  }
  // With its neighbours a square is as wide as the directions lie apart in the distance.
  floor_.assign(lowest.size(), nothing);
  // The outermost squares stay unknown, as does a square with an uncovered neighbour: a hole in
  // the land must not hide what is seen through it.
  for (int r = 1; r + 1 < rows_; r++)
    for (int c = 1; c + 1 < columns_; c++) {
      float least = untouched;
      bool whole = true;
      for (int i = -1; i <= 1; i++)
        for (int k = -1; k <= 1; k++) {
          const float cell = lowest[static_cast<std::size_t>((r + i) * columns_ + c + k)];
          whole = whole && cell < untouched;
          least = std::min(least, cell);
        }
      if (whole) floor_[static_cast<std::size_t>(r * columns_ + c)] = least;
    }
}

float LandFloor::at(float x, float z) const {
  const float column = (x - x0_) / cellM, row = (z - z0_) / cellM;
  if (!(column >= 0 && row >= 0 && column < static_cast<float>(columns_) && row < static_cast<float>(rows_)))
    return nothing;
  return floor_.empty()
             ? nothing
             : floor_[static_cast<std::size_t>(static_cast<int>(row) * columns_ + static_cast<int>(column))];
}

void Horizon::look(const LandFloor& land, float3 eye) {
  constexpr float margin = 1.5f;  // metres: land far away is drawn in fewer triangles
  eye_ = eye;
  slopes_.resize(static_cast<std::size_t>(directions * rings));
  for (int d = 0; d < directions; d++) {
    const float angle = (static_cast<float>(d) + 0.5f) * 2 * std::numbers::pi_v<float> / directions;
    const float x = std::cos(angle), z = std::sin(angle);
    float slope = nothing, away = nearestM;
    for (int ring = 0; ring < rings; ring++, away *= farther) {
      // The running maximum makes slopes grow or stay level from ring to ring, so one entry speaks
      // for the land up to there. Ground 6.3 m above the eye at 24 m gives (6.3 - 1.5) / 24 = 0.2.
      slope = std::max(slope, (land.at(eye.x + x * away, eye.z + z * away) - margin - eye.y) / away);
      slopes_[static_cast<std::size_t>(d * rings + ring)] = slope;
    }
  }
}

bool Horizon::hides(float3 min, float3 max) const {
  if (slopes_.empty()) return false;
  const float nearX = std::max({min.x - eye_.x, 0.0f, eye_.x - max.x});
  const float nearZ = std::max({min.z - eye_.z, 0.0f, eye_.z - max.z});
  const float nearest = std::hypot(nearX, nearZ);
  if (nearest < 2 * nearestM) return false;
  // Picks a ring surely in front of the box. At 100 m the logarithms give 13.1, so ring 12 is
  // used, about 89 m away. The limit keeps the index on the last ring for boxes beyond it.
  const int ring = std::min(static_cast<int>(std::log(nearest / nearestM) / std::log(farther)), rings) - 1;
  if (ring < 0) return false;
  const float rise = max.y - eye_.y;
  const float farthest = std::hypot(std::max(std::abs(min.x - eye_.x), std::abs(max.x - eye_.x)),
                                    std::max(std::abs(min.z - eye_.z), std::abs(max.z - eye_.z)));
  // The steepest slope at which a part of the box could be seen. A top 10 m above the eye counts
  // at the near distance, one 10 m below at the far distance, where it looks higher.
  const float slope = rise / (rise > 0 ? nearest : farthest);
  // The directions of its corners, from that of its middle: none is half a turn away from a box that far off.
  constexpr float turn = 2 * std::numbers::pi_v<float>;
  const float middle = std::atan2((min.z + max.z) / 2 - eye_.z, (min.x + max.x) / 2 - eye_.x);
  float left = 0, right = 0;
  for (const float x : {min.x, max.x})
    for (const float z : {min.z, max.z}) {
      // Folding the difference into half a turn keeps a box together that lies across the jump of
      // atan2 from pi to -pi.
      const float aside = std::remainder(std::atan2(z - eye_.z, x - eye_.x) - middle, turn);
      left = std::min(left, aside);
      right = std::max(right, aside);
    }
  const int from = static_cast<int>(std::floor((middle + left) / turn * directions)),
            to = static_cast<int>(std::floor((middle + right) / turn * directions));
  for (int d = from; d <= to; d++) {
    // from may be negative and to may pass the last direction; -1 becomes the last one.
    const int direction = (d % directions + directions) % directions;
    // One direction in which the land is not steeper is enough to make the box visible.
    if (slopes_[static_cast<std::size_t>(direction * rings + ring)] <= slope) return false;
  }
  return true;
}

}  // namespace pv::stage
