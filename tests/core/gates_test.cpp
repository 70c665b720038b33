#include "pv/stage/gates.h"

#include <map>

#include "pv/stage/birds.h"
#include "pv/stage/scene.h"
#include "support.h"

namespace {

pv::SceneData stageOf(float metres) {
  pv::SceneData scene;
  scene.origin = {20480, 0, 0};
  scene.roadLine.positions = {{0, 0, 0}, {metres / 2, 0, 0}, {metres, 0, 0}};
  scene.roadLine.measure();
  return scene;
}

// How many vertices of each colour a mesh has within 4 m of a distance along the road.
std::map<std::string, int> coloursAt(const pv::TileMesh& mesh, float distance) {
  const std::map<std::uint32_t, std::string> names = {
      {0xff1e21bc, "red"}, {0xffced8db, "stone"}, {0xff93b5ff, "peach"}};
  std::map<std::string, int> found;
  for (std::size_t i = 0; i < mesh.vertexCount; ++i) {
    if (std::abs(pv::readAt<pv::float3>(mesh.positions, i).x - 20480 - distance) > 4) continue;
    const auto name = names.find(pv::readAt<std::uint32_t>(mesh.colours, i));
    if (name != names.end()) ++found[name->second];
  }
  return found;
}

TEST(gates, standWhereThereIsRoom) {
  struct Row {
    const char* name;
    float road;
    pv::RoadClimb climb;
    bool start, summit, finish;
  };
  const Row rows[] = {
      {"begins with the road", 5000, {10, 500}, false, true, true},
      {"short", 5000, {100, 180}, false, false, true},
      {"ends with the road", 5000, {4000, 4980}, true, false, true},
      {"goes on behind the road", 5000, {4000, 5002}, false, false, true},
      {"in the middle", 5000, {1000, 2000}, true, true, true},
      {"60 m of road", 60, {0, 0}, false, false, false},
      {"half a metre more", 60.5f, {0, 0}, false, false, true},
  };
  support::forEachRow(rows, [](const Row& row) {
    auto scene = stageOf(row.road);
    pv::buildGates(scene,
                   {.startDistance = 0, .withStart = false, .withFinish = true, .climbs = {row.climb}});
    EXPECT_EQ(scene.finishGateIndex, row.finish ? 0 : -1);
    const pv::TileMesh none;
    const pv::TileMesh& climbs =
        scene.gateMeshes.size() > (row.finish ? 1u : 0u) ? scene.gateMeshes.back() : none;
    EXPECT_EQ(coloursAt(climbs, row.climb.start).contains("stone"), row.start);
    EXPECT_EQ(coloursAt(climbs, row.climb.summit).contains("red"), row.summit);
  });
}

TEST(gates, finishHasTheWidthOfTheRoad) {
  auto scene = stageOf(1000);
  pv::buildGates(scene, {.startDistance = 0, .withStart = false, .withFinish = true, .climbs = {}});
  const pv::TileMesh& gate = scene.gateMeshes[0];
  // 4 post parts, 2 bars and 2 rows of 16 squares with 24 vertices, and 2 rows of 13 squares on the road.
  EXPECT_EQ(gate.vertexCount, (6u + 32) * 24 + 26 * 4);
  EXPECT_EQ(coloursAt(gate, 998)["peach"], 48);
  scene.venue.meshes.resize(1);
  pv::buildGates(scene, {.startDistance = 0, .withStart = false, .withFinish = true, .climbs = {}});
  EXPECT_TRUE(scene.gateMeshes.empty());
}

// Twice the volume that a mesh encloses, counted along one axis: negative when it is turned inside out.
TEST(gates, lookOutward) {
  auto scene = stageOf(1000);
  scene.origin = {};
  pv::buildGates(scene,
                 {.startDistance = 100, .withStart = true, .withFinish = true, .climbs = {{200, 500}}});
  ASSERT_EQ(scene.gateMeshes.size(), 3u);
  for (const pv::TileMesh& mesh : scene.gateMeshes) {
    SCOPED_TRACE(mesh.name);
    const auto at = [&](std::int64_t i) {
      return pv::readAt<pv::float3>(mesh.positions, mesh.indices.at(i));
    };
    const auto normalAt = [&](std::int64_t i) {
      return pv::readAt<pv::float3>(mesh.normals, mesh.indices.at(i));
    };
    int wrongSide = 0;
    float highest = -99, highestNormal = 0, leftmost = 99, leftmostNormal = 0;
    for (std::int64_t i = 0; i < mesh.indices.count; i += 3) {
      const pv::float3 a = at(i), b = at(i + 1), c = at(i + 2);
      const pv::float3 normal = normalAt(i);
      wrongSide += pv::dot(pv::cross(b - a, c - a), normal) <= 0;
      const pv::float3 middle = (a + b + c) * (1 / 3.0f);
      if (middle.y > highest) highest = middle.y, highestNormal = normal.y;
      if (middle.z < leftmost) leftmost = middle.z, leftmostNormal = normal.z;
    }
    EXPECT_EQ(wrongSide, 0);
    EXPECT_GT(highestNormal, 0.9f);    // the top of whatever is highest is lit from above
    EXPECT_LT(leftmostNormal, -0.9f);  // and the outermost face looks away from the road
  }
}

TEST(gates, aLoopHidesItsFinishAtFirst) {
  auto scene = stageOf(1000);
  scene.physicalRoad =
      pv::parseTraversals(pv::Json::parse(std::string_view(R"({"segments":[{"d0":0,"d1":500}],
    "traversals":[{"segment":0,"s0":0,"s1":500,"routeD0":0,"routeD1":500},
                  {"segment":0,"s0":0,"s1":500,"routeD0":500,"routeD1":1000}]})")));
  pv::buildGates(scene, {});
  EXPECT_EQ(scene.finishRevealDistance, 498 + 40);
}

TEST(gates, birdsBelongToTheRoad) {
  struct Row {
    const char* name;
    float road;
    std::vector<pv::RoadClimb> climbs;
    std::size_t soaring;
    bool flocks;
  };
  const Row rows[] = {{"199 m", 199, {{0, 199}}, 0, false},
                      {"a climb that is too short", 1000, {{100, 450}}, 0, false},
                      {"a long one", 3000, {{1000, 1500}}, 1, true},
                      {"many", 400000, std::vector<pv::RoadClimb>(20, {1000, 2000}), 12, true}};
  support::forEachRow(rows, [](const Row& row) {
    auto scene = stageOf(row.road), again = stageOf(row.road);
    pv::buildBirds(scene, row.climbs);
    pv::buildBirds(again, row.climbs);
    std::size_t soaring = 0;
    for (const pv::Bird& bird : scene.birds) soaring += bird.soaring;
    EXPECT_EQ(soaring, row.soaring);
    EXPECT_EQ(scene.birds.size() > soaring, row.flocks);
    EXPECT_LE(scene.birds.size(), 43u);
    std::vector<float> now, then;
    pv::birdPositions(scene, 77, now);
    pv::birdPositions(again, 77 + 36000, then);
    EXPECT_EQ(now, then);
  });
}

TEST(gates, birdsStayWhereTheyWere) {
  // These figures were seen by riders: a change of the sine or the dice moves every bird of every road.
  auto scene = stageOf(3000);
  pv::buildBirds(scene, {{1000, 1500}});
  ASSERT_GE(scene.birds.size(), 3u);
  const pv::Bird& eagle = scene.birds[0];
  EXPECT_NEAR(eagle.centre.x, 1372.8906, 0.001);
  EXPECT_NEAR(eagle.centre.y, 84.5312, 0.001);
  EXPECT_NEAR(eagle.centre.z, -62.3438, 0.001);
  EXPECT_NEAR(scene.birds[1].centre.x, 1862.5, 0.001);
  EXPECT_NEAR(scene.birds[1].phase, 23.3203, 0.001);
}

}  // namespace
