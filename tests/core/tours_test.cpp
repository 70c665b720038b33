/*
 * Follows a tour stage from its road to the jerseys: planStage places sprints, climbs and time
 * checks, a StageTracker is stepped with the riders' distances, scoreStage turns the tracker and
 * the finish times into a result, and computeStandings adds results up. Steps must come in the
 * order of time, because crossings are worked out between two neighbouring updates. The riders'
 * indices in the tracker match those of the ids and times given to scoreStage.
 */
#include <gtest/gtest.h>

#include "pv/tours/stage_plan.h"
#include "pv/tours/stage_scoring.h"
#include "pv/tours/standings.h"

namespace {

using namespace pv::tours;

Summary road(double length, double gain, std::vector<Climb> climbs = {}) {
  Summary summary;
  summary.totalDistance = length;
  summary.elevationGain = gain;
  summary.climbs = std::move(climbs);
  return summary;
}

TEST(tours, plansOfRoads) {
  const Climb hill{.name = "Hill", .category = "Cat 4", .startDistance = 3000, .summitDistance = 4900};
  StagePlan plan = planStage(
      road(12000, 100, {hill, {.name = "", .category = "cat 4", .summitDistance = 9000}}), Raced::Together);
  EXPECT_EQ(plan.racedKind, "hilly");
  EXPECT_EQ(plan.sprintAt, 5150);  // the first place away from the climb
  ASSERT_EQ(plan.koms.size(), 1u);
  EXPECT_FALSE(plan.koms[0].summitFinish);
  EXPECT_FALSE(planStage(road(7999, 100), Raced::Together).sprintAt);

  struct Row {
    double length;
    std::vector<Climb> climbs;
    std::vector<double> checks;
  };
  // Below 2000 m there is no check, at 5000 m one halfway, and at 12000 m one at each third. With
  // the hill, its summit at 4900 takes the place of the check at 4000.
  const Row rows[] = {
      {1999, {}, {}}, {5000, {}, {2500}}, {12000, {}, {4000, 8000}}, {12000, {hill}, {4900, 8000}}};
  for (const Row& row : rows) {
    EXPECT_EQ(planStage(road(row.length, 0, row.climbs), Raced::TimeTrial).timeChecks, row.checks)
        << row.length;
  }
}

TEST(tours, checksAreTimedBetweenUpdates) {
  StagePlan plan;
  plan.totalDistance = 5000;
  plan.sprintAt = 1000;
  StageTracker tracker(plan, 4);
  // Rider 1 is already at the sprint in the first update, so there is no earlier position to time
  // a crossing from.
  tracker.step(100, {980, 1000, 400, 390});
  // Rider 0 goes from 980 to 1020 and so crosses at 101 s, rider 2 arrives at 102 s, and rider 3
  // passes 1000 about 0.4 s after that.
  tracker.step(102, {1020, 1010, 1000, 400});
  tracker.step(103, {1030, 1020, 1001, 2000});
  EXPECT_EQ(tracker.crossingOrder(0), (std::vector<int>{0, 2, 3}));  // 1 was there before anybody looked
  EXPECT_EQ(tracker.frontS(0), 0);  // two and two: the front pair counts as the bunch
  EXPECT_TRUE(tracker.timeCheckTimes({}).empty());

  // A rider without a time has no place.
  EXPECT_FALSE(placeAt({{}, 4}, 0));
  // Riders 0 and 2 tie at 10, so rider 1 is third and the first of the two is named as the best
  // other. The gap of 12.36 is rounded to 12.4.
  const auto place = placeAt({10, 22.36, 10}, 1);
  ASSERT_TRUE(place);
  EXPECT_EQ(place->place, 3);
  EXPECT_EQ(place->bestOther, 0);
  EXPECT_DOUBLE_EQ(place->gapS, 12.4);
}

// "Most combative" was who had been dropped from the break, or led the last ones home: they rode for longer.
TEST(tours, nobodyIsInFrontBehindTheFirstOneHome) {
  StagePlan plan;
  plan.totalDistance = 5000;
  StageTracker tracker(plan, 8);
  tracker.step(0, {4900, 4800, 4600, 4600, 4600, 3000, 2900, 2900});
  tracker.step(10, {5000, 4900, 4700, 4700, 4700, 3100, 3000, 3000});
  tracker.step(30, {5200, 5100, 5000, 5000, 5000, 3300, 3200, 3200});
  tracker.step(50, {5300, 5200, 5100, 5100, 5100, 3500, 3400, 3400});
  // Both led until the first of them reached 5000 m at 10 s. The steps after that add nothing, and
  // rider 5, who only leads the last group, gets none.
  EXPECT_EQ(tracker.frontS(0), 10);
  EXPECT_EQ(tracker.frontS(1), 10);
  EXPECT_EQ(tracker.frontS(5), 0);
}

TEST(tours, aStageIsScored) {
  StagePlan plan;
  plan.totalDistance = 5000;
  plan.racedKind = "mountain";
  plan.koms = {{.summitDistance = 4900, .category = "HC", .name = "", .summitFinish = true}};
  StageTracker tracker(plan, 5);
  tracker.step(0, {1000, 100, 90, 80, 70});
  tracker.step(45, {4950, 1000, 990, 980, 970});  // 0 rode ahead for 45 s
  // The last rider has no finish time, and is therefore listed last with place 0.
  const StageResult result =
      scoreStage(tracker, {"a", "b", "c", "d", riderId}, {3606.0, 3600.0, 3601.5, 3602.9, {}});
  std::string order;
  for (const StageRider& rider : result.riders) order += rider.id;
  EXPECT_EQ(order, "bcdame");
  // b, c and d finish within 2.9 s and share b's time. a comes 3.1 s after d and keeps its own,
  // but has the 40 points of the climb and the 45 s in front.
  EXPECT_EQ(result.riders[2].gcTimeS, 3600.0);
  EXPECT_EQ(result.riders[3].gcTimeS, 3606.0);
  EXPECT_EQ(result.riders[3].kom, 40);
  EXPECT_EQ(result.riders[0].bonusS, 10);
  EXPECT_EQ(result.riders[4].place, 0);
  EXPECT_EQ(result.combative, "a");

  const CheckTimes checks{.positions = {100}, .riderIds = {"b"}, .times = {{{}}}};
  const pv::Json written = writeStageResult(result, checks);
  EXPECT_EQ(written["riders"].at(0)["checks"].size(), 1u);
  EXPECT_EQ(readStageResult(written)->riders.size(), 5u);
  // A result without riders is refused, not read as an empty stage.
  EXPECT_FALSE(readStageResult(pv::Json::parse(R"({"kind": "flat", "riders": []})")));
}

TEST(tours, standingsAndJerseys) {
  const auto stage = [](std::vector<StageRider> riders) {
    return StageResult{.kind = "flat", .riders = std::move(riders), .combative = {}};
  };
  const auto rider = [](const char* id, double time, int place, int points) {
    return StageRider{.id = id, .timeS = time, .gcTimeS = time, .place = place, .points = points};
  };
  const TourStandings standings =
      computeStandings({stage({rider("a", 100, 1, 50), rider("b", 101, 2, 30), rider("c", 102, 3, 20)}),
                        stage({rider("b", 100, 1, 50), rider("a", 100, 2, 30), rider("c", 0, 0, 0)})});
  // c has place 0 on the second stage and drops out of the overall ranking, but keeps its points
  // on the other board.
  ASSERT_EQ(standings.gc.size(), 2u);
  EXPECT_EQ(standings.gc[1].gapS, 1);
  EXPECT_EQ(boardIds(standings, "points"),
            (std::vector<std::string>{"a", "b", "c"}));  // equal points and wins: by time
  // a leads both rankings but wears one jersey, so the points jersey passes to b, the next on that
  // board.
  EXPECT_EQ(jerseyHolders(standings), (std::map<std::string, std::string>{{"gc", "a"}, {"points", "b"}}));
  const auto slots = timeTrialStartOrder({"x", "a", "b", "y"}, standings.gc);
  // The ranked riders start after x and y, who have no overall place; b is third to go, and the
  // last slot begins at 90 s.
  EXPECT_EQ(slots[2].id, "b");
  EXPECT_EQ(slots[3].startOffsetS, 90);

  // Both have 2940.3 s, which isn't the same number when it is added up: the better places decide.
  const TourStandings equal =
      computeStandings({stage({rider("a", 285.7, 1, 0), rider("b", 307.9, 2, 0), rider("c", 308, 3, 0)}),
                        stage({rider("b", 2632.4, 1, 0), rider("c", 2640, 2, 0), rider("a", 2654.6, 3, 0)})});
  // The places of b are 2 and 1, those of a are 1 and 3. c needs 2948 s and is clearly last.
  EXPECT_EQ(boardIds(equal, "gc"), (std::vector<std::string>{"b", "a", "c"}));
}

}  // namespace
