/*
 * Thins the triangles of a land tile for the view from afar. Inner vertices that share a square
 * cell are folded into one of them, while vertices on the border stay, so the outline is kept. The
 * answer is a list of indices into the tile's own positions; no vertex is made or moved.
 */
#include "pv/stage/far_land.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <utility>

namespace pv::stage {
namespace {

using Triangle = std::array<std::uint32_t, 3>;

// Along the border runs each edge once, inside twice.
std::vector<bool> borderOf(const std::vector<Triangle>& triangles, std::size_t vertices) {
  std::vector<std::pair<std::uint32_t, std::uint32_t>> edges;
  for (const Triangle& t : triangles) {
    // The smaller index goes first, so that an edge walked as 5, 2 by one triangle and as 2, 5 by
    // its neighbour compares equal.
    for (std::size_t i = 0; i < 3; i++) edges.push_back(std::minmax({t[i], t[(i + 1) % 3]}));
  }
  std::ranges::sort(edges);
  std::vector<bool> border(vertices);
  for (std::size_t i = 0; i < edges.size();) {
    // Equal edges lie side by side after the sort, so the distance to the next different one is
    // how often this edge occurs.
    const auto next = static_cast<std::size_t>(
        std::upper_bound(edges.begin() + static_cast<std::ptrdiff_t>(i), edges.end(), edges[i]) -
        edges.begin());
    if (next - i == 1) border[edges[i].first] = border[edges[i].second] = true;
    i = next;
  }
  return border;
}

// Twice the area as seen from above, negative when the triangle shows its back.
float areaAbove(const TileMesh& tile, const Triangle& t) {
  const auto at = [&](std::size_t i) { return readAt<float3>(tile.positions, t[i]); };
  const float3 a = at(1) - at(0), b = at(2) - at(0);
  return a.z * b.x - a.x * b.z;
}

}  // namespace

// cellM is the side of a cell and must be above 0.
std::vector<std::uint32_t> farTriangles(const TileMesh& tile, float cellM) {
  const auto vertices = static_cast<std::uint32_t>(tile.positions.bytes / sizeof(float3));
  std::vector<Triangle> triangles;
  for (std::int64_t i = 0; i + 2 < tile.indices.count; i += 3) {
    const Triangle t = {tile.indices.at(i), tile.indices.at(i + 1), tile.indices.at(i + 2)};
    // The lists below are indexed by corner, so a triangle that points past the vertices has to go
    // first.
    if (std::ranges::all_of(t, [&](std::uint32_t corner) { return corner < vertices; }))
      triangles.push_back(t);
  }
  const std::vector<bool> border = borderOf(triangles, vertices);
  std::map<std::pair<float, float>, std::uint32_t> standsFor;
  std::vector<std::uint32_t> now(vertices);
  for (std::uint32_t i = 0; i < vertices; i++) {
    const float3 place = readAt<float3>(tile.positions, i);
    // Rounds down, not towards zero, so cells on both sides of 0 stay apart: with cells of 8, the
    // place 13, -3 falls into cell 1, -1. The first inner vertex met in a cell stands for the
    // others.
    const std::pair cell = {std::floor(place.x / cellM), std::floor(place.z / cellM)};
    now[i] = border[i] ? i : standsFor.try_emplace(cell, i).first->second;
  }
  std::vector<std::uint32_t> corners;
  for (const Triangle& t : triangles) {
    // A triangle whose corners fell together has an area of 0, so the test drops it as well.
    const Triangle moved = {now[t[0]], now[t[1]], now[t[2]]};
    // What was folded over lies on others that cover the same ground.
    if (areaAbove(tile, moved) * areaAbove(tile, t) > 0)
      corners.insert(corners.end(), moved.begin(), moved.end());
  }
  return corners;
}

}  // namespace pv::stage
