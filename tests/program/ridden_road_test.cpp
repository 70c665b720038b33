#include "ride/ridden_road.h"

#include <gtest/gtest.h>

namespace {

using namespace pvw;

// The built roads are a little longer than the documents say.
TEST(ridden_road, aCourseIsMeasuredOnOneScale) {
  RiddenRoad road;
  road.begin({.road = "tour", .startM = 3500}, {"a", "b", "c"}, {3000, 2000, 1000});
  EXPECT_EQ(road.world(), "b");
  EXPECT_EQ(road.id(), "tour");
  EXPECT_DOUBLE_EQ(road.startM(), 500);
  EXPECT_DOUBLE_EQ(road.courseM(), 6000);
  EXPECT_DOUBLE_EQ(road.alongCourse(2200, 2200), 5000);  // the end of the stage
  EXPECT_DOUBLE_EQ(road.onRoad(4000, 2200), 1100);
  EXPECT_TRUE(road.hasNextStage());
  road.rideOn("c");
  EXPECT_FALSE(road.hasNextStage());
  EXPECT_DOUBLE_EQ(road.alongCourse(0, 1100), 5000);
  road.end();
  EXPECT_EQ(road.id(), "c");
}

}  // namespace
