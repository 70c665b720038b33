/*
 * Compares the texts shown after a stage, and the places a StageScale gives, with fixed
 * expectations. The first two tests fill a StageResult by hand, pass it to stageLines with the
 * leaders and a table of names, and read single strings of what comes back. The last one asks the
 * scale directly, without any result.
 */
#include "races/stage_finish.h"

#include <gtest/gtest.h>

namespace {

using pv::tours::StageRider;

const std::map<std::string, std::string> names = {{"me", "You"}, {"b-1", "Ann Berg"}};

// The rider behind or before the only other one.
std::string timeLine(double mine, double other, std::optional<std::string> combative = {}) {
  // Ann is listed first whoever won, so the lines have to go by id and place, not by position in
  // the list.
  const pv::tours::StageResult result{
      .kind = "flat",
      .riders = {{.id = "b-1", .timeS = other, .gcTimeS = other, .place = mine < other ? 2 : 1},
                 {.id = "me", .timeS = mine, .gcTimeS = mine, .place = mine < other ? 1 : 2}},
      .combative = std::move(combative)};
  return pvw::stageLines({0, result, {}, names}).time;
}

}  // namespace

TEST(stage_finish, theTimeLineSaysHowFarTheWinnerWas) {
  EXPECT_EQ(timeLine(600, 601), "10:00  ·  stage winner");
  // 0.4 s behind, the rider is second but gets no gap.
  EXPECT_EQ(timeLine(600.4, 600), "10:00  ·  same time");
  // 3683 s is 1:01:23, and 83 s behind the winner is +1:23. The id x-9 has no entry in names, so
  // it appears as it is.
  EXPECT_EQ(timeLine(3683, 3600, "x-9"), "1:01:23  ·  +1:23 on Ann Berg  ·  most combative: x-9");
}

TEST(stage_finish, jerseysComeInTheirOrder) {
  const pv::tours::StageResult result{
      .kind = "flat", .riders = {{.id = "me", .timeS = 9, .gcTimeS = 9, .place = 1}}, .combative = {}};
  const std::map<std::string, std::string> leaders = {{"kom", "me"}, {"gc", "b-1"}};
  const pvw::StageLines lines = pvw::stageLines({2, result, leaders, names});
  // The stage is counted from zero: 2 reads as Stage 3.
  EXPECT_EQ(lines.stage, "Stage 3 · 1st of 1");
  EXPECT_EQ(lines.jerseys, "Yellow: Ann Berg  ·  Polka dot: You");
}

// Road and document differ in length; both ends are where the race has them.
TEST(stage_finish, placesOfTheRaceArePlacesOfThePlan) {
  // 4000 of the race, begun at 20, cover 5000 of the plan: 4020 gives (4020 - 20) * 5000 / 4000 =
  // 5000.
  const pvw::StageScale scale(5000, 4000, 20);
  EXPECT_EQ(scale.place(20), 0);
  EXPECT_EQ(scale.place(5), 0);  // behind the line
  EXPECT_EQ(scale.place(4020), 5000);
  EXPECT_FALSE(scale.place({}));
}
