/*
 * Makes small flat stages in memory, joins two of them with linkStages and checks what that does
 * to both. A pair is an earlier stage whose road ends at the origin and a later one that begins
 * there, perhaps higher. Linking changes the two scenes in place and returns what it found out,
 * such as the joint, the masks and the filling meshes, or it returns nothing and leaves the reason
 * in a string. The tests therefore spoil or alter a pair first, link it once, and then read
 * heights and vertices back from the same scenes.
 */
#include "pv/stage/stage_link.h"

#include <cmath>
#include <functional>

#include "pv/stage/scene.h"
#include "support.h"

namespace {

using pv::float3;
using pv::stage::StageLink;

// Mesh and plant positions contain this offset, the points of a road line do not. At 20480
// neighbouring floats are about 2 mm apart, which limits how fine a difference in x the meshes can
// hold.
constexpr float3 origin = {20480, 0, 0};
// The distance from the middle of the road to each edge, so the road is 8 m wide.
constexpr float nearWidth = 4;

// A level rectangle of land. Its sides should be multiples of grid, since a remainder is cut off
// and the land would end short of x1 or z1.
struct Strip {
  float x0 = 0, x1 = 0, z0 = -200, z1 = 200, height = 0, grid = 5;
};

pv::TileMesh land(const Strip& s) {
  std::vector<float3> positions;
  std::vector<std::uint32_t> indices;
  // One more vertex than there are cells: from -400 to 100 at 5 m makes 101 columns.
  const auto columns = static_cast<std::uint32_t>((s.x1 - s.x0) / s.grid) + 1;
  const auto rows = static_cast<std::uint32_t>((s.z1 - s.z0) / s.grid) + 1;
  for (std::uint32_t r = 0; r < rows; ++r)
    for (std::uint32_t c = 0; c < columns; ++c) {
      const float x = s.x0 + static_cast<float>(c) * s.grid, z = s.z0 + static_cast<float>(r) * s.grid;
      positions.push_back(origin + float3{x, s.height, z});
      // Each vertex closes the cell that lies behind it, so the first row and the first column
      // have none to close.
      if (r == 0 || c == 0) continue;
      const std::uint32_t at = r * columns + c;
      // Two triangles that face upwards. With three columns, the vertex 4 gives 0, 3, 4 and 0, 4,
      // 1.
      for (const std::uint32_t i : {at - columns - 1, at - 1, at, at - columns - 1, at, at - columns})
        indices.push_back(i);
    }
  pv::TileMesh mesh;
  // The count has to be taken before the vector is moved away.
  mesh.vertexCount = positions.size();
  mesh.positions = pv::ownBytes(std::move(positions));
  mesh.indices.count = static_cast<std::int64_t>(indices.size());
  // Has to agree with the 32-bit indices that are stored below.
  mesh.indices.wide = true;
  mesh.indices.bytes = pv::ownBytes(std::move(indices));
  return mesh;
}

// A straight road from one point to another with its land and one plant 3 m beside each end.
pv::SceneData stageOf(float3 from, float3 to, const Strip& strip) {
  pv::SceneData scene;
  scene.origin = origin;
  scene.refLat = 46.7, scene.refLon = 11.4;
  scene.roadLine.positions = {from, from + (to - from) * 0.5f, to};
  scene.roadLine.measure();
  scene.ribbonTiles.push_back(land(strip));
  const float3 way = pv::normalize(to - from), side = {-way.z, 0, way.x};
  // The order matters to the tests: the two edges at the start come first, then the two at the
  // end, each time the one at -nearWidth before the other. For a road along +x that is z = -4,
  // then z = 4.
  std::vector<float3> edges;
  for (const float3 p : {from, to})
    for (const float across : {-nearWidth, nearWidth}) edges.push_back(origin + p + side * across);
  pv::RoadMesh road;
  road.vertexCount = edges.size();
  road.positions = pv::ownBytes(std::move(edges));
  scene.roadMeshes.push_back(road);
  pv::CardBatch plants;
  for (const float3 p : {from, to}) {
    const float3 at = origin + p + side * 3;
    // Instance 0 stands at the start of the road and instance 1 at its end.
    plants.instances.push_back({.position = {at.x, at.y, at.z, 1}, .params = {}});
  }
  scene.cardBatches.push_back(plants);
  return scene;
}

// The earlier road ends at the origin, where the later one begins so much higher. The lands overlap there.
struct Pair {
  // step raises the later road, landStep the later land, each without the other. overlap is how
  // far either land runs on past the joint; with 0 they just touch.
  explicit Pair(float step, float landStep = 0, float overlap = 100)
      : earlier(stageOf({-400, 100, 0}, {0, 100, 0}, {.x0 = -400, .x1 = overlap, .height = 100})),
        later(stageOf({0, 100 + step, 0}, {400, 100 + step, 0},
                      {.x0 = -overlap, .x1 = 400, .height = 100 + landStep})) {}
  std::optional<StageLink> link() {
    return pv::stage::linkStages(earlier, later, &why, [] { return 0.0; });
  }
  pv::SceneData earlier, later;
  std::string why;
};

// Finds a vertex and does not interpolate, so x and z have to lie on the 5 m grid. Both are
// relative to the origin, and only the first ribbon tile is searched.
float heightAt(const pv::SceneData& scene, float x, float z) {
  for (std::size_t i = 0; i < scene.ribbonTiles[0].vertexCount; ++i) {
    const float3 p = pv::readAt<float3>(scene.ribbonTiles[0].positions, i) - origin;
    if (std::abs(p.x - x) < 0.1f && std::abs(p.z - z) < 0.1f) return p.y;
  }
  ADD_FAILURE() << "no vertex at " << x << ", " << z;
  return 0;
}

TEST(stage_link, refusesWhatDoesNotMeet) {
  const struct Row {
    const char* name;
    // Each row breaks one condition of a pair that could be linked otherwise.
    void (*spoil)(Pair&);
    const char* why;
  } rows[] = {
      {"another datum", [](Pair& p) { p.later.refLon = 11.4 + 2e-9; }, "different datums"},
      {"no datum", [](Pair& p) { p.later.refLat.reset(); }, "different datums"},
      {"another origin", [](Pair& p) { p.later.origin.x += 1024; }, "different rendering origins"},
      {"ridden back", [](Pair& p) { p.earlier.reversed = true; }, "not a compiled stage pair"},
      {"a gap",
       [](Pair& p) {
         // The roads also differ by 2 m in height, yet the message says 1.0 m: the gap is measured
         // on the level, and the step in height does not count as one.
         for (float3& at : p.later.roadLine.positions) at.x += 1;
       },
       "the roads are 1.0 m apart at the joint"},
  };
  support::forEachRow(rows, [](const Row& row) {
    Pair pair(2);
    row.spoil(pair);
    EXPECT_FALSE(pair.link());
    EXPECT_EQ(pair.why, row.why);
    // A refused pair keeps its ground; a link would have lifted this vertex to 101.
    EXPECT_EQ(heightAt(pair.earlier, 0, 0), 100);
  });
}

TEST(stage_link, closesTheStepHalfwayOnBothSides) {
  Pair pair(2, 0, 0);
  const auto link = pair.link();
  ASSERT_TRUE(link);
  EXPECT_EQ(link->ramp, 120);
  // Halfway between the road ends at 100 and 102.
  EXPECT_NEAR(link->joint.y, 101, 1e-4);
  EXPECT_NEAR(pair.later.roadLine.pointAt(0).y, 101, 1e-4);
  EXPECT_EQ(pair.earlier.roadLine.pointAt(400).y, 100) << "the ridden line changes when the rider sees it";
  const struct Row {
    const char* name;
    // How far the earlier land rises. It fades in both directions: along the road to nothing at
    // 120 m, and to the side from full at 5 m to nothing at 30 m.
    float x, z, lift;
  } rows[] = {{"at the end", 0, 5, 1},
              {"15 m beside it", 0, 15, 0.5f},
              {"30 m beside it", 0, 30, 0},
              {"halfway up the ramp", -60, 5, 0.5f},
              {"before the ramp", -120, 5, 0}};
  support::forEachRow(rows, [&](const Row& row) {
    EXPECT_NEAR(heightAt(pair.earlier, row.x, row.z), 100 + row.lift, 1e-3);
    // The later stage is the mirror image: it lies on the other side of the joint and sinks by as
    // much as the earlier one rises. Its land began at 100, not at 102, so it ends up at 99 beside
    // the joint.
    EXPECT_NEAR(heightAt(pair.later, -row.x, row.z), 100 - row.lift, 1e-3);
  });
  EXPECT_EQ(pair.earlier.cardBatches[0].instances[1].position.y, 101) << "plants stand on the lifted ground";
  // This plant stands 400 m before the joint, well outside the ramp.
  EXPECT_EQ(pair.earlier.cardBatches[0].instances[0].position.y, 100);
  EXPECT_EQ(link->changedEarlier.cards, std::vector<std::int32_t>{0});
}

TEST(stage_link, leavesNoCrackInTheRoad) {
  Pair pair(0);
  // Two centimetres still count as meeting, unlike the metre that is refused above.
  for (float3& p : pair.later.roadLine.positions) p.x += 0.02f;
  std::vector<float3> edges;
  for (std::size_t i = 0; i < 4; ++i)
    edges.push_back(pv::readAt<float3>(pair.later.roadMeshes[0].positions, i) + (float3{0.02f, 0.01f, 0}));
  pair.later.roadMeshes[0].positions = pv::ownBytes(edges);
  // Alone, each shows the beginning of its neighbour's road.
  std::vector<pv::RoadMesh>&before = pair.earlier.roadMeshes, &after = pair.later.roadMeshes;
  // Has to happen before the insertion below, while after[0] is still the later stage's own road.
  before.push_back(after[0]);
  before[1].leadsOn = pv::RoadMesh::LeadsOn::fromFinish;
  after.insert(after.begin(), before[0]);
  after[0].leadsOn = pv::RoadMesh::LeadsOn::fromStart;
  const auto link = pair.link();
  ASSERT_TRUE(link);
  // The previews are dropped, because the real road of the neighbour is there once the stages are
  // linked.
  EXPECT_EQ(link->keepEarlier.roads, (std::vector<bool>{true, false}));
  EXPECT_EQ(link->keepLater.roads, (std::vector<bool>{false, true}));
  // The start of the later road has to equal the end of the earlier one exactly; a nearly equal
  // vertex would leave a slit.
  for (std::size_t i = 0; i < 2; ++i)
    EXPECT_EQ(pv::readAt<float3>(after[1].positions, i), pv::readAt<float3>(before[0].positions, i + 2));
}

TEST(stage_link, leavesLevelStagesAlone) {
  Pair pair(0);
  const auto bytes = pair.earlier.roadMeshes[0].positions.data;
  const auto link = pair.link();
  ASSERT_TRUE(link);
  // The same buffer as before: with nothing to move, the vertices are not even rewritten.
  EXPECT_EQ(pair.earlier.roadMeshes[0].positions.data, bytes);
  EXPECT_TRUE(link->changedEarlier.roads.empty() && link->changedLater.cards.empty());
  EXPECT_FALSE(link->wedge || link->curtains[0] || link->curtains[1]);
  using namespace pv::stage::joint;
  // zone holds the corner of the mask in x and y and the cells per metre in z; the rows of the
  // mask follow z. The casts cut towards zero, so the point must not lie before that corner.
  const auto cell = [&](float x, float z) {
    return link->mask[static_cast<std::size_t>((z - link->zone.y) * link->zone.z) * cells +
                      static_cast<std::size_t>((x - link->zone.x) * link->zone.z)];
  };
  // Both lands reach 100 m past the joint and cover this cell. Without laterOwns it belongs to the
  // earlier stage; on the other side of the joint the later one takes over.
  EXPECT_EQ(cell(-50, 10), earlierCovers | laterCovers | earlierInside | laterInside);
  EXPECT_EQ(cell(50, 10), earlierCovers | laterCovers | earlierInside | laterInside | laterOwns);
  EXPECT_EQ(cell(300, 10), laterCovers | laterInside | laterOwns);
}

TEST(stage_link, pullsBothLandsTogetherWhereTheyMeet) {
  Pair pair(0, 0.4f);
  const auto link = pair.link();
  ASSERT_TRUE(link);
  // The mean of the two lands at 100 and 100.4. It holds at the joint; 20 m before it the land is
  // back at its own height.
  EXPECT_NEAR(heightAt(pair.earlier, 0, 100), 100.2, 1e-3);
  EXPECT_NEAR(heightAt(pair.later, 0, 100), 100.2, 1e-3);
  EXPECT_EQ(heightAt(pair.earlier, 0, 5), 100) << "the ground under a road stays";
  EXPECT_EQ(heightAt(pair.earlier, 20, 100), 100);
  EXPECT_EQ(link->stats["seamBeforeMaxMm"].asInt(), 400);
  // A missing number becomes 99 and fails.
  EXPECT_LE(link->stats["seamP50Mm"].asInt().value_or(99), 1);
  // Beside the road the step stays: a curtain closes it, and what the rims of the lands leave open.
  ASSERT_TRUE(link->curtains[0]);
  // The lands end at z = -200 and 200, so beyond 190 are their rims.
  for (const float3& p : link->curtains[0]->positions)
    EXPECT_TRUE(std::abs(p.z) < 20 || std::abs(p.z) > 190) << p.z;
}

// Two kilometres before the joint the next stage's land covered the road.
TEST(stage_link, theOtherLandStaysOffTheFarRoad) {
  Pair pair(0);
  const Strip far = {.x0 = -3200, .x1 = -2800, .height = 100}, near = {.x0 = -300, .x1 = 300, .height = 100};
  pair.earlier.ribbonTiles.push_back(land(far));
  for (pv::SceneData* scene : {&pair.earlier, &pair.later}) {
    // Both stages carry the same two tiles under the same keys. The later one has to give up the
    // far tile, where the earlier stage has ribbon land of its own.
    scene->backdropTiles = {land(far), land(near)};
    scene->backdropKeys = {"far", "near"};
  }
  const auto link = pair.link();
  ASSERT_TRUE(link) << pair.why;
  EXPECT_EQ(link->keepLater.backdrop, (std::vector<bool>{false, true}));
}

TEST(stage_link, fillsTheOuterSideOfACorner) {
  Pair pair(0);
  // The later road now turns off towards +z, so the outer side of the corner is where x is
  // positive and z negative.
  pair.later =
      stageOf({0, 100, 0}, {0, 100, 200}, {.x0 = -100, .x1 = 100, .z0 = -100, .z1 = 200, .height = 100});
  const auto link = pair.link();
  ASSERT_TRUE(link && link->wedge);
  EXPECT_NEAR(link->stats["cornerDeg"].asNumber().value_or(0), 90, 0.01);
  // The first corner is the joint itself, the other two are the outer road edges. Both were made
  // with -nearWidth, which is z = -4 for a road along x and x = 4 for one along z.
  const std::vector<float3>& p = link->wedge->positions;
  EXPECT_EQ(p[0], origin + (float3{0, 100, 0}));
  EXPECT_EQ(p[1], origin + (float3{0, 100, -nearWidth})) << "of the earlier road's end";
  EXPECT_EQ(p[2], origin + (float3{nearWidth, 100, 0})) << "of the later road's start";
}

}  // namespace
