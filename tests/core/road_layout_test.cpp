#include "pv/tiles/road_layout.h"

#include <cmath>

#include "support.h"

namespace {

using namespace pv::tile;

double flat(double, double) {
  return 300;
}

TEST(road_layout, aRoadHasASampleEveryTenMetres) {
  EXPECT_EQ(smoothRoad({{-5, 20000}}, false, 10)[0].y, 20000);  // a single point is no road yet
  const Path road = smoothRoad({{100, 100}, {200, 100}}, false, 10);
  ASSERT_EQ(road.size(), 11u);
  EXPECT_NEAR(road[10].x, 200, 1e-6);
  const RoadLayout layout = layoutRoad(road, false, 0.2, flat);
  EXPECT_NEAR(layout.length, 100, 1e-6);
  EXPECT_EQ(layout.ascent, 0);
  EXPECT_EQ(layout.steepest, 0);
}

TEST(road_layout, aLoopComesBackToItsStart) {
  const Path road = smoothRoad({{1000, 1000}, {2000, 1000}, {2000, 2000}, {1000, 2000}}, true, 10);
  const auto gap = std::hypot(road.front().x - road.back().x, road.front().y - road.back().y);
  EXPECT_GT(gap, 1);
  EXPECT_LT(gap, 15);
  const RoadLayout layout = layoutRoad(road, true, 0.2, [](double x, double) { return 300 + x * 0.05; });
  EXPECT_NEAR(layout.samples.back().x, layout.samples.front().x, 1e-6);
  EXPECT_EQ(layout.profile.back(), layout.profile.front());
}

TEST(road_layout, aCliffIsCutToTheSteepestGradeAllowed) {
  const auto cliff = [](double x, double) { return x < 5000 ? 300.0 : 420.0; };
  const RoadLayout layout = layoutRoad({{2000, 5000}, {8000, 5000}}, false, 0.1, cliff);
  for (std::size_t i = 1; i < layout.profile.size(); ++i) {
    EXPECT_LE(std::fabs(layout.profile[i] - layout.profile[i - 1]), 0.1 * 10 + 1e-6);
  }
  EXPECT_NEAR(layout.ascent, 120, 15);
  EXPECT_FALSE(layout.cut.front());
  EXPECT_TRUE(layout.cut[layout.cut.size() / 2 - 5]);
}

TEST(road_layout, smallWavesAreNoClimbing) {
  EXPECT_EQ(totalAscent({300, 305, 300, 305, 300, 350}, 6), 50);
  EXPECT_EQ(totalAscent({300, 350, 300, 350}, 6), 100);
  EXPECT_EQ(totalAscent({300, 350, 346, 360, 300}, 6), 60);
  EXPECT_EQ(totalAscent({}, 6), 0);
}

}  // namespace
