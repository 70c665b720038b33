/*
 * Checks how grades get their colours, how places and parts are found along a route by fractions
 * of its length, and when a cached shape is made anew. A RouteShapeCache is filled by routeShape
 * and then asked by pointAt and routePart with the same points, so the tests keep that order. The
 * last test draws a whole page instead, with roads and profiles that have nothing to measure.
 */
#include "ride/ride_hud.h"
#include "ui/ui_numbers.h"
#include "ui_driver.h"

namespace {

using namespace pvw;
using platform::Point;

TEST(ui_route_drawing, coloursGradesBetweenTheirKnots) {
  const struct {
    const char* name;
    float percent, red, green, blue;
  } rows[] = {
      {"steep descent", -10, 86, 123, 168}, {"first knot", -6, 86, 123, 168},
      {"on a knot", 0.5f, 91, 154, 116},    {"halfway", 2, 137.5f, 154.5f, 99},
      {"last knot", 13, 133, 101, 163},     {"beyond", 20, 133, 101, 163},
  };
  support::forEachRow(rows, [](const auto& row) {
    // Beyond the first knot at -6 and the last at 13 the end colours hold: -10 gives what -6
    // gives.
    const platform::Colour colour = gradeColour(row.percent);
    EXPECT_NEAR(colour.r * 255, row.red, 0.01);
    EXPECT_NEAR(colour.g * 255, row.green, 0.01);
    EXPECT_NEAR(colour.b * 255, row.blue, 0.01);
  });
}

TEST(ui_route_drawing, findsPlacesRoundACorner) {
  // The line is 300 + 100 = 400 long. So 0.5 lies at 200 on the first leg, heading right, and
  // 0.875 at 350, which is 50 down the second. A fraction of 7 stops at the end.
  const std::vector<Point> corner = {{0, 0}, {300, 0}, {300, 100}};
  RouteShapeCache cache;
  ASSERT_TRUE(routeShape(cache, corner));
  const RoutePlace before = pointAt(cache, corner, 0.5), after = pointAt(cache, corner, 0.875);
  EXPECT_NEAR(before.point.x, 200, 0.01);
  EXPECT_NEAR(before.heading, 1.5708, 0.001);
  EXPECT_NEAR(after.point.y, 50, 0.01);
  EXPECT_NEAR(after.heading, 3.1416, 0.001);
  EXPECT_NEAR(pointAt(cache, corner, 7).point.y, 100, 0.01);

  // The last argument is how far the ends may move before a new path is made: 0.505 is within 0.01
  // of 0.5, and 0.52 is not.
  const platform::Path part = routePart(cache, corner, 0, 0.5, 0.01);
  EXPECT_EQ(routePart(cache, corner, 0, 0.505, 0.01), part) << "a rider who moved little keeps the part";
  EXPECT_NE(routePart(cache, corner, 0, 0.52, 0.01), part);
  EXPECT_EQ(routePart(cache, corner, 0.4, 0.4, 0), nullptr);
}

TEST(ui_route_drawing, drawsAnotherRoadInTheSameMemoryAnew) {
  std::vector<Point> road = {{0, 0}, {300, 0}, {600, 0}};
  RouteShapeCache cache;
  ASSERT_TRUE(routeShape(cache, road));
  const platform::Path first = cache.whole;
  road[1] = {300, 200};  // ends, count and address stay
  ASSERT_TRUE(routeShape(cache, road));
  EXPECT_NE(cache.whole, first);
  EXPECT_EQ(cache.high.y, 200);
  EXPECT_FALSE(routeShape(cache, {{1, 1}}));
}

void drawMap(Ui&, Ui::Impl& impl, UiFrame& frame) {
  // Both caches stay in the interface's state between frames, so the changing roads and profiles
  // of the test below meet caches that are filled already.
  impl.miniMap(impl.state<RouteShapeCache>(), frame.ride->road.mapPoints, frame.ride->road.progress,
               {100, 100, 300, 300});
  if (frame.ride->road.profile)
    profileChart(impl, impl.state<ProfileCache>(), *frame.ride->road.profile, 1000, {100, 500, 300, 100},
                 0.5);
}

TEST(ui_route_drawing, standsEmptyRoadsAndBadNumbers) {
  const Registry screens({{.pages = {{.number = Page::Home, .draw = drawMap}}}});
  const std::vector<Point> onePoint = {{5, 5}}, samePoint(3, {5, 5}), notNumbers = {{NAN, 0}, {0, 0}};
  const std::vector<float> flat = {80, 80, 80}, oneSample = {80};
  support::UiDriver driver(screens);
  RideHud hud;
  driver.frame.ride = &hud;
  for (const std::vector<Point>* points : {&onePoint, &samePoint, &notNumbers}) {
    for (const std::vector<float>* profile : {&flat, &oneSample}) {
      hud.road.mapPoints = points;
      hud.road.profile = profile;
      driver.draw();
      // Three equal points are drawn without the word "Map"; a single point and a coordinate that
      // is no number bring it up.
      EXPECT_EQ(driver.canvas.shows("Map"), points != &samePoint);
    }
  }
}

}  // namespace
