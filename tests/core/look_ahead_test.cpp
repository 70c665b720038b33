#include "pv/ride/look_ahead.h"

#include "pv/route/route_line.h"
#include "pv/route/traversals.h"
#include "support.h"

namespace {

TEST(look_ahead, reachesFartherTheFasterOneRides) {
  struct Row {
    const char* name;
    float distance, speed;
    bool reversed;
    int ahead, kept;
    float farEdge;
  };
  const Row rows[] = {
      {"at rest", 1234, 0, false, 1, 3, 758},   {"36 km/h", 1234, 36, false, 2, 3, 758},
      {"72 km/h", 1234, 72, false, 3, 3, 758},  {"90 km/h", 1234, 90, false, 4, 4, 958},
      {"ridden back", 100, 0, true, 1, 3, 692},
  };
  support::forEachRow(rows, [](const Row& row) {
    pv::LookAhead look;
    look.reversed = row.reversed;
    look.update({}, nullptr, row.distance, row.speed);
    EXPECT_EQ(look.ahead(), row.ahead);
    EXPECT_EQ(look.kept(), row.kept);
    EXPECT_FLOAT_EQ(look.farEdge(), row.farEdge);
  });
}

// The segments from 0 to 19 for which shows answers yes.
template <typename Shows>
std::string segments(Shows shows) {
  std::string text;
  for (int i = 0; i < 20; ++i) {
    if (shows(i)) text += std::to_string(i) + " ";
  }
  return text;
}

TEST(look_ahead, windowTurnsWithTheRider) {
  pv::LookAhead look;
  look.update({}, nullptr, 2100, 0);
  EXPECT_EQ(segments([&](int i) { return look.showsCards(i); }), "9 10 11 12 13 ");
  EXPECT_EQ(segments([&](int i) { return look.showsModels(i); }), "9 10 11 ");
  EXPECT_EQ(segments([&](int i) { return look.castsCards(i); }), "9 10 11 12 ");
  EXPECT_TRUE(look.nearDrape(1701));
  EXPECT_FALSE(look.nearDrape(1700));
  look.reversed = true;
  look.update({}, nullptr, 2100, 0);
  EXPECT_EQ(segments([&](int i) { return look.showsCards(i); }), "7 8 9 10 11 ");
  EXPECT_TRUE(look.nearDrape(1600));
  EXPECT_FALSE(look.nearDrape(2500));
}

// The land beyond the finish was bare until the next lap began.
TEST(look_ahead, aLoopGoesOnAtItsStart) {
  pv::RouteLine loop;
  loop.positions = {{0, 0, 0}, {1000, 0, 0}, {1000, 0, 950}, {0, 0, 950}, {0, 0, 0}};
  loop.measure();  // 3900 m
  pv::LookAhead look;
  look.update(loop, nullptr, 3850, 0);
  EXPECT_EQ(segments([&](int i) { return look.showsCards(i); }), "0 1 2 18 19 ");
  EXPECT_EQ(segments([&](int i) { return look.showsModels(i); }), "0 18 19 ");
  EXPECT_FLOAT_EQ(look.farEdge(), 642);
  EXPECT_TRUE(look.nearDrape(500));
  EXPECT_FALSE(look.nearDrape(600));
  look.update(loop, nullptr, 10, 0);
  EXPECT_EQ(segments([&](int i) { return look.showsCards(i); }), "0 1 2 3 19 ");
  EXPECT_TRUE(look.nearDrape(3600));
  look.reversed = true;
  look.update(loop, nullptr, 10, 0);
  EXPECT_EQ(segments([&](int i) { return look.showsCards(i); }), "0 1 17 18 19 ");
}

TEST(look_ahead, aRoadRiddenTwiceShowsTheSameSegments) {
  std::vector<pv::double3> points;  // 2000 m out, 2000 m back
  for (int i = 0; i <= 4000; ++i) points.push_back({i <= 2000 ? i * 1.0 : 4000.0 - i, 0, 0});
  const auto route = pv::roadCentreLine(points, 1, 4000, {2000}, {});
  const auto road = pv::parseTraversals(pv::Json::parse(std::string_view(R"({"segments":[{"d0":0,"d1":2000}],
    "traversals":[{"segment":0,"s0":0,"s1":2000,"routeD0":0,"routeD1":2000},
                  {"segment":0,"s0":2000,"s1":0,"routeD0":2000,"routeD1":4000,"direction":-1}]})")));
  pv::LookAhead look;
  look.update(route, &*road, 500, 0);
  EXPECT_EQ(segments([&](int i) { return look.showsCards(i); }), "1 2 3 4 5 ");
  look.update(route, &*road, 3100, 0);  // at 900 on the road, towards its start
  EXPECT_EQ(segments([&](int i) { return look.showsCards(i); }), "1 2 3 4 5 ");
  EXPECT_TRUE(look.nearDrape(400));
  EXPECT_FALSE(look.nearDrape(1400));
  look.update(route, &*road, 3900, 0);  // at 100 before the start, where the next lap begins
  EXPECT_EQ(segments([&](int i) { return look.showsCards(i); }), "0 1 2 ");

  // "Loop this stage": the whole ride back, which passes the same place again.
  look.reversed = true;
  look.update(route.reversed(), &*road, 3500, 0);  // at 500 on the road, towards the turn
  EXPECT_EQ(segments([&](int i) { return look.showsCards(i); }), "1 2 3 4 5 ");
  look.update(route.reversed(), &*road, 900, 0);
  EXPECT_EQ(segments([&](int i) { return look.showsCards(i); }), "1 2 3 4 5 ");
  EXPECT_TRUE(look.nearDrape(400));
  EXPECT_FALSE(look.nearDrape(1400));
}

}  // namespace
