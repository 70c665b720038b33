/*
 * Builds a strip of land with one ridge, lets the horizon look at it from a chosen eye point and
 * asks which boxes are out of sight. The land must be finished before look() uses it, and look()
 * must come before hides() can hide anything.
 */
#include "pv/stage/horizon.h"

#include <gtest/gtest.h>

namespace {

// Level land of 4 km with a ridge across it, 100 m high, 1 km to the east of the middle.
pv::TileMesh valley() {
  std::vector<pv::float3> places;
  std::vector<std::uint32_t> corners;
  constexpr int side = 200;
  constexpr float stepM = 20;
  for (int row = 0; row <= side; row++)
    for (int column = 0; column <= side; column++) {
      // Distance from the ridge line at x = 1000. The slope falls one metre in two, so 100 m at
      // the top reach the ground 200 m to either side.
      const float x = stepM * static_cast<float>(column) - 2000, away = std::abs(x - 1000);
      places.push_back({x, away < 200 ? 100 - away / 2 : 0, stepM * static_cast<float>(row) - 2000});
      // The last row and column only close the cells before them; a cell begun there would point
      // at places that don't exist.
      if (row == side || column == side) continue;
      const auto at = static_cast<std::uint32_t>(row * (side + 1) + column);
      // Two triangles a cell, sharing the edge between at + 1 and at + side + 1. A row holds side
      // + 1 places, hence the step to the next one.
      for (const std::uint32_t corner : {at, at + side + 1, at + 1, at + 1, at + side + 1, at + side + 2})
        corners.push_back(corner);
    }
  pv::TileMesh tile;
  tile.positions = pv::ownBytes(places);
  tile.indices = {pv::ownBytes(corners), true, static_cast<std::int64_t>(corners.size())};
  return tile;
}

TEST(horizon, hidesWhatLiesBehindHillsAndNothingElse) {
  pv::stage::LandFloor land;
  land.add(valley());
  land.finish();
  pv::stage::Horizon horizon;
  horizon.look(land, {0, 2, 0});
  const auto hides = [&](float x, float z, float height) {
    return horizon.hides({x - 20, 0, z - 20}, {x + 20, height, z + 20});
  };
  // From 2 m up, the line over the ridge climbs 98 m in the first 1000 and stands at 149 m above x
  // = 1500. A box 20 m high stays below it, one of 160 m looks over.
  EXPECT_TRUE(hides(1500, 0, 20));
  EXPECT_TRUE(hides(1500, -600, 20));
  EXPECT_FALSE(hides(1500, 0, 160));                                 // rises above it
  EXPECT_FALSE(hides(600, 0, 20));                                   // before it
  EXPECT_FALSE(hides(1000, 0, 110));                                 // on it
  EXPECT_FALSE(hides(-1500, 0, 20));                                 // on the other side
  EXPECT_FALSE(horizon.hides({-1900, 0, -1900}, {1900, 20, 1900}));  // all around
  horizon.look(land, {0, 400, 0});
  // From 400 m the line over the top falls 300 m in 1000 and would be at -50 m above x = 1500, so
  // even the ground there is in view.
  EXPECT_FALSE(hides(1500, 0, 20));  // seen from above
}

TEST(horizon, withoutLandEverythingIsSeen) {
  pv::stage::LandFloor land;
  land.finish();
  pv::stage::Horizon horizon;
  EXPECT_FALSE(horizon.hides({100, 0, 100}, {120, 1, 120}));
  horizon.look(land, {0, 2, 0});
  EXPECT_FALSE(horizon.hides({100, 0, 100}, {120, 1, 120}));
}

}  // namespace
