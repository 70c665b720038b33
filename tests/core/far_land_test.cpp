/*
 * Thins out the triangles of a made-up hilly tile and checks that the result still covers the
 * ground and keeps its border. The tile is a grid whose inner vertices are pushed aside, which
 * makes it easy to spoil by leaving some out. Holes are sought by probing many points from above,
 * and the border by collecting the edges of the triangles that remain.
 */
#include "pv/stage/far_land.h"

#include <cmath>
#include <set>

#include <gtest/gtest.h>

namespace {

constexpr int side = 24;  // squares of 8 m
constexpr float stepM = 8;

// Hilly land, and not quite square: a vertex that moves may turn a triangle over.
pv::TileMesh hills() {
  std::vector<pv::float3> places;
  std::vector<std::uint16_t> corners;
  for (int row = 0; row <= side; row++) {
    for (int column = 0; column <= side; column++) {
      const auto x = static_cast<float>(column), z = static_cast<float>(row);
      const bool inside = row % side != 0 && column % side != 0;
      // At most 0.4 of a square, or 3.2 m, so neighbours in a row stay at least 1.6 m apart and
      // never change places. Border vertices don't move.
      const float aside = inside ? 0.4f * std::sin(1.7f * x + 2.3f * z) : 0;
      places.push_back({(x + aside) * stepM, 9 * std::sin(x) * std::cos(z), z * stepM});
      // The last row and column only close the squares before them.
      if (row == side || column == side) continue;
      // A row has 25 vertices, so the first square gives the triangles 0, 25, 1 and 1, 25, 26.
      const int at = row * (side + 1) + column;
      for (const int corner : {at, at + side + 1, at + 1, at + 1, at + side + 1, at + side + 2})
        corners.push_back(static_cast<std::uint16_t>(corner));
    }
  }
  pv::TileMesh tile;
  tile.positions = pv::ownBytes(places);
  tile.indices = {pv::ownBytes(corners), false, static_cast<std::int64_t>(corners.size())};
  return tile;
}

// Looks from above and ignores height. A point is inside when it lies on the same side of all
// three edges; either winding will do, and a point on an edge counts for both sides.
bool covers(const pv::TileMesh& tile, const std::vector<std::uint32_t>& corners, float x, float z) {
  for (std::size_t i = 0; i < corners.size(); i += 3) {
    int left = 0, right = 0;
    for (std::size_t k = 0; k < 3; k++) {
      const auto a = pv::readAt<pv::float3>(tile.positions, corners[i + k]);
      const auto b = pv::readAt<pv::float3>(tile.positions, corners[i + (k + 1) % 3]);
      const float turn = (b.x - a.x) * (z - a.z) - (b.z - a.z) * (x - a.x);
      left += turn >= 0;
      right += turn <= 0;
    }
    if (left == 3 || right == 3) return true;
  }
  return false;
}

TEST(far_land, fewerTrianglesHaveNoHolesAndTheSameBorder) {
  const pv::TileMesh tile = hills();
  const std::vector<std::uint32_t> corners = pv::stage::farTriangles(tile, 32);
  // The whole tile has 24 * 24 * 6 = 3456 corners, so fewer than 1728 may remain.
  EXPECT_LT(corners.size(), static_cast<std::size_t>(tile.indices.count) / 2);
  // Steps that don't divide the 8 m of a square probe it at changing places.
  for (float x = 1; x < side * stepM; x += 3.1f) {
    for (float z = 1; z < side * stepM; z += 2.7f) {
      ASSERT_TRUE(covers(tile, corners, x, z)) << "a hole at " << x << ", " << z;
    }
  }
  // Each edge is kept with its smaller vertex first, so the direction of a triangle doesn't
  // matter. The third corner of a triangle pairs with its first.
  std::set<std::pair<std::uint32_t, std::uint32_t>> edges;
  for (std::size_t i = 0; i < corners.size(); i++)
    edges.insert(std::minmax(corners[i], corners[i % 3 == 2 ? i - 2 : i + 1]));
  // Vertices 0 to 24 are the row at z = 0; each stretch between neighbours must survive as an
  // edge.
  for (std::uint32_t i = 0; i < side; i++)
    EXPECT_TRUE(edges.contains({i, i + 1})) << "the border lacks an edge";
}

}  // namespace
