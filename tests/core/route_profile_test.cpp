#include "pv/route/joined_route.h"
#include "pv/route/route_map.h"
#include "pv/route/stage_spans.h"
#include "pv/route/trainer_grade.h"
#include "support.h"

namespace {

pv::Json json(const char* text) {
  return pv::Json::parse(std::string_view(text));
}

TEST(route_profile, stagesBecomeOneRoad) {
  const auto first = json(R"({"totalDistance":1000,"elevationGain":100,"minElevation":100,"maxGrade":7,
    "profile":{"ele":[100,200]},"track":[[47,8],[47.1,8]],
    "climbs":[{"startDistance":10},{"name":"Alpe","category":"HC"}]})");
  const auto second = json(R"({"totalDistance":3000,"elevationGain":5,"minElevation":90,"maxGrade":3,
    "profile":{"ele":[200,260,null]},"track":[[47.1,8],[47.2,8],[3],["a",5]],
    "climbs":[{"name":"Climb 4","startDistance":500,"summitDistance":900},{"name":"Climb 2b"},{"name":"Climb 9"}]})");
  const auto profile = pv::readJoinedRoute({first, second});
  EXPECT_EQ(profile.totalDistance, 4000);
  EXPECT_EQ(profile.elevationGain, 105);
  EXPECT_EQ(profile.minElevation, 90);
  EXPECT_EQ(profile.maxGrade, 7);
  ASSERT_EQ(profile.elevations.size(), 1201u);
  EXPECT_FLOAT_EQ(profile.elevations[150], 150);
  EXPECT_FLOAT_EQ(profile.elevations[300], 200);  // the border
  EXPECT_FLOAT_EQ(profile.elevations[1200], 0);
  std::string names;
  for (const auto& climb : profile.climbs) names += climb.name + "|";
  EXPECT_EQ(names, "Climb 1|Alpe|Climb 2|Climb 2b|Climb 3|");
  EXPECT_EQ(profile.climbs[2].startDistance, 1500);
  EXPECT_EQ(profile.track, (std::vector<pv::TrackPoint>{{47, 8, true}, {47.1, 8, true}, {47.2, 8, true}}));

  EXPECT_EQ(pv::readJoinedRoute({}).totalDistance, 0);
  for (const char* damaged :
       {R"({"totalDistance":5,"profile":{"ele":[1]}})", R"({"totalDistance":1e999,"profile":{"ele":[1,2]}})"})
    EXPECT_EQ(pv::readJoinedRoute({first, json(damaged)}).totalDistance, 0);
}

TEST(route_profile, spansFindTheStage) {
  const pv::StageSpans spans({1000, -5, 3000});
  using Place = std::pair<std::int32_t, double>;
  EXPECT_EQ(spans.locate(-3), Place(0, 0));
  EXPECT_EQ(spans.locate(999), Place(0, 999));
  EXPECT_EQ(spans.locate(1000), Place(2, 0));
  EXPECT_EQ(spans.locate(9000), Place(2, 3000));
  EXPECT_EQ(spans.routeDistance(2, 100, 2), 1050);
  EXPECT_EQ(spans.routeDistance(0, 3000, 2), 1000);
  EXPECT_EQ(spans.routeDistance(3, 1, 1), 0);
  EXPECT_EQ(pv::StageSpans().locate(5), Place(0, 0));
  EXPECT_EQ(pv::StageSpans({0, 0}).locate(5), Place(0, 0)) << "a road that nobody has measured";
}

TEST(route_profile, mapPixels) {
  const auto plain = pv::readRouteMap(json(R"({"track":[[0,0],[0,1],[89,1]],"totalDistance":7})"));
  ASSERT_EQ(plain.points.size(), 3u);
  EXPECT_NEAR(plain.points[0].x, 40, 1e-6);
  EXPECT_NEAR(plain.lengths[1], 23301.69, 0.01);
  EXPECT_NEAR(plain.points[2].y, 40, 1e-6);  // the northernmost point, drawn at the map's end
  EXPECT_EQ(plain.track[1].longitude, 1);

  const auto picture = pv::readRouteMap(
      json(R"({"track":[[0,-180],[0,0]],"map":{"url":"a","w":9,"x0":100,"y0":200,"zoom":1e999}})"));
  EXPECT_NEAR(picture.points[0].x, -100, 1e-6);
  EXPECT_NEAR(picture.points[0].y, 8388608 / 2 - 200, 1e-6);

  EXPECT_TRUE(pv::readRouteMap(json(R"({"track":[[0,0],[0,1],["a",7]]})")).points.empty());
  EXPECT_TRUE(pv::readRouteMap(json(R"({"track":[[0,0]]})")).points.empty());
}

TEST(route_profile, trainerFeelsTheRoad) {
  pv::RouteLine line;  // a steady 6 percent
  line.positions = {{0, 0, 0}, {1000, 60, 0}};
  line.measure();
  line.surfaces = {{"cobble", 100, 200, 3}};
  struct Row {
    const char* name;
    float distance;
    double difficulty;
    double grade;
  };
  const Row rows[] = {{"asphalt", 50, 1, 0.06},
                      {"half as hard", 50, 0.5, 0.03},
                      {"cobbles begin", 100, 1, 0.068},
                      {"cobbles end", 200, 1, 0.06},
                      {"flat for the legs", 150, 0, 0}};
  support::forEachRow(rows, [&](const Row& row) {
    EXPECT_NEAR(pv::trainerGrade({.line = &line, .distanceM = row.distance, .difficulty = row.difficulty}),
                row.grade, 1e-5);
  });
  EXPECT_DOUBLE_EQ(pv::trainerGrade({.setGradePercent = 5, .difficulty = 0.5}), 0.025);
}

}  // namespace
