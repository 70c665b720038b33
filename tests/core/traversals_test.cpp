/*
 * Checks how a route that rides a road more than once is laid onto that road. parse() turns JSON
 * into RoadTraversals or into nothing, and the first two tests ask the same up-and-down route for
 * places, passes, overlaps and cells. Distance on the route grows from 0 to 2500 m, while the
 * place on the road runs backwards when the rider returns.
 */
#include "pv/route/traversals.h"

#include <cmath>
#include <limits>

#include "support.h"

namespace {

std::optional<pv::RoadTraversals> parse(const std::string& text) {
  return pv::parseTraversals(pv::Json::parse(std::string_view(text)));
}

// Up a road of 1000 m, back down, then over a second road that begins at 1000 on the axis.
const char* const upAndDown = R"({
  "segments": [{"d0": 0, "d1": 1000}, {"d0": 1000, "d1": 1500}],
  "traversals": [
    {"segment": 0, "s0": 0, "s1": 1000, "routeD0": 0, "routeD1": 1000},
    {"segment": 0.9, "s0": 1000, "s1": 0, "routeD0": 1000, "routeD1": 2000, "direction": -1, "owner": false},
    {"segment": 1, "s0": 0, "s1": 500, "routeD0": 2000, "routeD1": 2500, "direction": 0}]})";

TEST(traversals, knowWhereARoadIsRiddenAgain) {
  // The segment 0.9 in the text is cut to 0, and the direction 0 becomes 1.
  const auto road = parse(upAndDown);
  ASSERT_TRUE(road);
  EXPECT_EQ(road->totalDistance, 2500);
  EXPECT_EQ(road->turnarounds, std::vector<double>{1000});  // other segments are no turn-round
  EXPECT_EQ(road->traversals[2].direction, 1);

  // The second traversal runs from 1000 down to 0, so 700 m into it the place is 1000 - 700 = 300.
  const auto place = road->locate(1700);
  EXPECT_EQ(place.traversal, 1);
  EXPECT_EQ(place.direction, -1);
  EXPECT_EQ(place.s, 300);
  EXPECT_FALSE(place.owner);
  EXPECT_EQ(road->locate(-50).s, 0);
  EXPECT_EQ(road->locate(std::numeric_limits<double>::quiet_NaN()).traversal, 2);  // any, but no crash

  EXPECT_EQ(road->passesAt(0, 300), (std::vector<double>{300, 1700}));
  EXPECT_EQ(road->nearestPass(1700, 310), 10);  // side by side on the road, 1390 m apart on the route
  // The argument counts back from the end of the route: 2500 - 800 = 1700, and 2500 - 2000 = 500.
  EXPECT_EQ(road->earlierPass(800), 340);       // at 1700: passed before at 300
  EXPECT_EQ(road->earlierPass(2000), 0);        // at 500: for the first time
  // One range for each traversal touched, with the lower end first even on the way down. The
  // second road adds its d0, so 0 to 100 become 1000 to 1100.
  EXPECT_EQ(road->overlaps(900, 2100),
            (std::vector<std::pair<double, double>>{{900, 1000}, {0, 1000}, {1000, 1100}}));
}

TEST(traversals, cellsOfTheRoadNotOfTheRide) {
  struct Row {
    const char* name;
    double from, to;
    bool exact;
    std::set<std::int32_t> cells;
  };
  // Cells are 100 m long, so cell 2 reaches from 200 to 300 and has its middle at 250. Exact wants
  // the middle inside the range; otherwise a part is enough, but a range that ends at 400 does not
  // take in cell 4. Route 1600 to 1800 is road 400 to 200.
  const Row rows[] = {
      {"beside the middle", 270, 290, true, {}},
      {"beside the middle, roughly", 270, 290, false, {2}},
      {"over the middle", 250, 260, true, {2}},
      {"up", 200, 400, false, {2, 3}},
      {"the same on the way down", 1600, 1800, false, {2, 3}},
  };
  const auto road = parse(upAndDown);
  support::forEachRow(rows, [&](const Row& row) {
    EXPECT_EQ(road->segmentCells(row.from, row.to, 100, row.exact), row.cells);
  });
}

TEST(traversals, areAbsentWhenOneIsUnsound) {
  // One unsound entry discards the whole result, even a segment without d1 that no traversal uses.
  // An empty list of traversals gives nothing either.
  const auto with = [](const char* segment, const char* traversal) {
    return parse(std::string(R"({"segments":[{"d0":0,"d1":9})") + segment + R"(],"traversals":[)" +
                 traversal + "]}");
  };
  const char* const good = R"({"segment":0,"s0":0,"s1":9,"routeD0":0,"routeD1":9})";
  EXPECT_TRUE(with("", good));
  EXPECT_FALSE(with(R"(,{"d0":1})", good));
  EXPECT_FALSE(with("", ""));
  EXPECT_FALSE(with("", R"({"segment":1,"s0":0,"s1":9,"routeD0":0,"routeD1":9})"));
  EXPECT_FALSE(with("", R"({"segment":0,"s0":0,"s1":1e999,"routeD0":0,"routeD1":9})"));
  EXPECT_FALSE(with("", R"({"segment":0,"s0":0,"s1":9,"routeD0":0,"routeD1":3e6})"));
}

}  // namespace
