/*
 * Reads a tour from the JSON of a server reply, with odd and damaged parts in it, and writes a new
 * one with its optional members left out.
 */
#include <gtest/gtest.h>

#include "pv/social/tour.h"

namespace {

using namespace pv::social;

TEST(tour_records, anOpenTourHasItsStagesInRidingOrder) {
  const TourView view = readTourView(pv::Json::parse(R"({
    "tour": {"id": "t", "seed": 4294967295, "stages": [{"world": "a", "tt": true}, 7]},
    "results": [{"stage": 2, "place": 3}, {"stage": 0, "category": "B", "field": {"kind": "flat", "riders": []}}],
    "board": {"gc": [{"timeS": 3725.5, "stages": 3, "you": true}], "points": [{"points": 12.9}], "kom": {},
              "combative": [{"name": "Tavi", "frontS": 59.5}]}})"));
  // The seed is kept as a signed number of 32 bits, so 4294967295 wraps to -1.
  EXPECT_EQ(view.tour.seed, -1);
  EXPECT_EQ(stageKindOf(view.tour.stages.at(0)), "tt");
  // The 7 isn't a stage, but it keeps its place as an empty one, so the stage numbers in the
  // results still fit.
  EXPECT_EQ(stageKindOf(view.tour.stages.at(1)), "");
  ASSERT_EQ(view.results.size(), 2u);
  // Results are sorted by stage, so the second one sent comes first. Its field has no riders and
  // counts as absent.
  EXPECT_EQ(view.results[0].category, "B");
  EXPECT_FALSE(view.results[0].field);
  // Times are rounded, 3725.5 to 3726 s, but points are cut: 12.9 shows as 12.
  EXPECT_EQ(view.boards[0].at(0).text, "3 st  ·  1:02:06");
  EXPECT_TRUE(view.boards[0][0].mine);
  EXPECT_EQ(view.boards[1].at(0).text, "12 pts");
  EXPECT_TRUE(view.boards[2].empty());
  EXPECT_EQ(view.boards[3].at(0).text, "1:00 clear");
}

TEST(tour_records, whatIsSentLeavesOutWhatIsNotThere) {
  // The about text is written even when empty, but an empty group, an empty title and a false time
  // trial flag are left out.
  EXPECT_EQ(writeNewTour({.title = "T",
                          .about = "",
                          .stages = {{.world = "a"}, {.world = "b", .title = "B", .timeTrial = true}},
                          .groupId = ""})
                .dump(),
            R"({"title":"T","about":"","stages":[{"world":"a"},{"world":"b","title":"B","tt":true}]})");
}

}  // namespace
