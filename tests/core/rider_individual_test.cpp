/*
 * Checks that riders made from an id differ from one another yet come out the same each time, and
 * that their posture and glances suit the road. individualOf makes the rider; postureOf and
 * glanceOf then answer for a given second, so an hour can be sampled without stepping through a
 * ride.
 */
#include "pv/rider/individual.h"

#include <cmath>
#include <set>

#include "support.h"

namespace {

TEST(rider_individual, aBunchIsNobodyTwice) {
  std::set<std::int32_t> skins, hair;
  std::set<float> heights;
  for (std::uint32_t id = 1; id <= 12; ++id) {
    const pv::Individual rider = pv::individualOf(id), again = pv::individualOf(id);
    EXPECT_EQ(rider.skin, again.skin);
    EXPECT_EQ(rider.crankAngle, again.crankAngle);
    skins.insert(rider.skin);
    hair.insert(rider.hair);
    heights.insert(rider.height);
  }
  // Heights must differ for all twelve, while skins and hair may repeat now and then.
  EXPECT_EQ(heights.size(), 12u);
  EXPECT_GT(skins.size(), 8u);
  EXPECT_GT(hair.size(), 2u);
}

// Each for a while: who never sat down again, or never looked ahead, would be no rider.
TEST(rider_individual, postureFollowsTheRoad) {
  struct Row {
    const char* name;
    double speed, grade;
    double fewestStanding, mostStanding, fewestDrops, mostDrops;  // shares of an hour
  };
  const Row rows[] = {{"on the flat", 9, 0, 0, 0, 0.05, 0.4},
                      {"on a climb", 4, 0.08, 0.03, 0.4, 0, 0},
                      {"down a hill", 16, -0.06, 0, 0, 0.5, 0.95}};
  support::forEachRow(rows, [](const Row& row) {
    double standing = 0, drops = 0, aside = 0;
    constexpr int riders = 10, seconds = 3600;
    for (std::uint32_t id = 1; id <= riders; ++id) {
      const pv::Individual rider = pv::individualOf(id);
      for (int s = 0; s < seconds; ++s) {
        const pv::Posture posture =
            pv::postureOf(rider, {.seconds = s + 0.5, .speed = row.speed, .grade = row.grade});
        // Dividing by riders and seconds makes each sum a share of the time, averaged over ten
        // riders.
        standing += posture.standing / riders / seconds;
        // drops can fall below zero for another hold, which must not cancel time spent in the
        // drops.
        drops += std::fmax(posture.drops, 0) / riders / seconds;
        aside += (pv::glanceOf(rider, s + 0.5) != 0 ? 1.0 : 0.0) / riders / seconds;
      }
    }
    EXPECT_GE(standing, row.fewestStanding);
    EXPECT_LE(standing, row.mostStanding);
    EXPECT_GE(drops, row.fewestDrops);
    EXPECT_LE(drops, row.mostDrops);
    EXPECT_GT(aside, 0.02);
    EXPECT_LT(aside, 0.2);
  });
}

}  // namespace
