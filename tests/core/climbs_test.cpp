/*
 * Roads are put together from pieces of steady slope, and the climbs detected on them are compared
 * with short texts of category, start and summit. The rows cover the limits of length and
 * steepness, the categories, and how long a descent may be before it parts two climbs.
 */
#include "pv/route/climbs.h"

#include "support.h"

namespace {

// A road of pieces with a steady slope, a sample every 5 m.
struct Slope {
  double metres;
  double percent;
};

std::vector<pv::Climb> climbsOf(const std::vector<Slope>& slopes) {
  std::vector<double> distances = {0};
  std::vector<double> elevations = {0};
  std::vector<double> grades;
  for (const Slope& slope : slopes) {
    // Starts at 5 because the last sample of the piece before is also the first of this one.
    // Lengths should be multiples of 5, or the rest is lost.
    for (double at = 5; at <= slope.metres; at += 5) {
      distances.push_back(distances.back() + 5);
      // Five metres at p percent rise 5 * p / 100 = p / 20, so 6 percent gives 0.3 m a sample.
      elevations.push_back(elevations.back() + slope.percent / 20);
      grades.push_back(slope.percent);
    }
  }
  // Grades belong to the stretches between samples and are one short, so the last is repeated.
  // This needs at least one piece of 5 m.
  grades.push_back(grades.back());
  return pv::detectClimbs(distances, elevations, grades);
}

TEST(climbs, whatCountsAsOne) {
  struct Row {
    const char* name;
    std::vector<Slope> road;
    std::vector<std::string> found;  // category @ start - summit
  };
  // Scores in the names are metres times percent squared over 100, so 10000 m at 8 percent make
  // 6400.
  const Row rows[] = {
      {"gentle enough for a category", {{1000, 3.001}}, {"Cat 4 @ 0-1000"}},
      {"too gentle", {{1000, 2.9}}, {}},
      {"too short", {{495, 10}}, {}},
      {"flat", {{5000, 0.4}}, {}},
      {"score 2000", {{2000, 10.001}}, {"Cat 2 @ 0-2000"}},
      {"score 6400", {{10000, 8}}, {"Cat 1 @ 0-10000"}},
      {"score 9800", {{20000, 7}}, {"HC @ 0-20000"}},
      {"a dip of ten samples stays inside", {{500, 6}, {50, -2}, {500, 6}}, {"Cat 4 @ 0-1050"}},
      {"a longer dip is joined again", {{500, 6}, {150, -2}, {500, 6}}, {"Cat 4 @ 0-1150"}},
      {"300 m of descent part two", {{600, 6}, {300, -2}, {600, 6}}, {"Cat 4 @ 0-600", "Cat 4 @ 900-1500"}},
      {"a dropped one is not counted", {{300, 6}, {300, -2}, {600, 6}}, {"Cat 4 @ 600-1200"}},
  };
  support::forEachRow(rows, [](const Row& row) {
    const auto climbs = climbsOf(row.road);
    ASSERT_EQ(climbs.size(), row.found.size());
    for (std::size_t i = 0; i < climbs.size(); ++i) {
      const pv::Climb& climb = climbs[i];
      // Numbers are given after short climbs are dropped, so the last row's only climb is the
      // first.
      EXPECT_EQ(climb.name, "Climb " + std::to_string(i + 1));
      // Where slopes meet, the summit may lie on either side of the last sample.
      const auto dash = row.found[i].rfind('-');
      const auto at = row.found[i].find('@');
      // Leaves out the space before the @ sign.
      EXPECT_EQ(climb.category, row.found[i].substr(0, at - 1));
      // stod stops at the hyphen, so "0-1000" reads as 0. The tolerance is one sample.
      EXPECT_NEAR(climb.startDistance, std::stod(row.found[i].substr(at + 2)), 5);
      EXPECT_NEAR(climb.summitDistance, std::stod(row.found[i].substr(dash + 1)), 5);
    }
  });
}

}  // namespace
