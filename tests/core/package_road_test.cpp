#include "pv/route/package_road.h"

#include "pv/world/pack.h"
#include "shared/pack_writer.h"
#include "support.h"

namespace {

// A road of two meshes, 200 m along x and 20 km east of the package's (0, 0); the second one may be flipped.
// A third one leads on from its end.
void addRoadMeshes(tools::PackWriter& writer, bool flipped) {
  pv::Json chunks = pv::Json::array();
  for (int chunk = 0; chunk < 3; ++chunk) {
    std::vector<float> positions, uvs, normals;
    for (int row = 0; row <= 50; ++row) {
      const float x = 20480.0f + static_cast<float>(chunk * 100 + row * 2);
      const float v = static_cast<float>(row);
      positions.insert(positions.end(), {x, 5, -3, x, 5, 3});
      if (flipped && chunk == 1) {
        uvs.insert(uvs.end(), {1, v, 0, v});
      } else {
        uvs.insert(uvs.end(), {0, v, 1, v});
      }
      normals.insert(normals.end(), {0, 1, 0, 0, 1, 0});
    }
    const std::string prefix = "rd/" + std::to_string(chunk) + "/road/";
    writer.add(prefix + "position", positions);
    writer.add(prefix + "uv", uvs);
    writer.add(prefix + "normal", normals);
    chunks.push(pv::Json::object().set("i", chunk).set("beyond", chunk == 2));
  }
  writer.meta().set("roadChunks", chunks);
}

pv::PackageRoad roadOf(const tools::PackWriter& writer, const pv::Json& document) {
  const auto pack = writer.open();
  return pv::buildPackageRoad(*pack, document, pv::PhysicalRoads::use, pv::roadMeshCentre(*pack));
}

const pv::Json document = pv::Json::parse(std::string_view(R"({"totalDistance": 200,
  "points": [{"x": 20480, "y": 0, "z": 5}, {"x": 20680, "y": 0, "z": 5}],
  "physical": {"segments": [{"d0": 0, "d1": 100}], "traversals": [
    {"segment": 0, "s0": 0, "s1": 100, "routeD0": 0, "routeD1": 100},
    {"segment": 0, "s0": 100, "s1": 0, "routeD0": 100, "routeD1": 200, "direction": -1}]}})"));

TEST(package_road, comesFromTheMeshes) {
  tools::PackWriter writer;
  addRoadMeshes(writer, false);
  const auto road = roadOf(writer, document);
  EXPECT_EQ(road.line.kind, "road");
  EXPECT_EQ(road.origin, (pv::float3{20480, 0, 0}));
  EXPECT_NEAR(road.line.length(), 200, 0.01);
  EXPECT_EQ(road.line.pointAt(150), (pv::float3{150, 5, 0}));
  EXPECT_TRUE(road.notes.empty());
}

TEST(package_road, aFlippedMeshIsNotedAndTheDocumentRidden) {
  tools::PackWriter writer;
  addRoadMeshes(writer, true);
  const auto road = roadOf(writer, document);
  EXPECT_EQ(road.line.kind, "route");
  EXPECT_EQ(road.notes.size(), 1u);
  EXPECT_EQ(road.line.pointAt(200), (pv::float3{200, 5, 0}));
}

TEST(package_road, aPhysicalRoadGoesFirst) {
  tools::PackWriter writer;
  addRoadMeshes(writer, false);
  std::vector<double> path;
  for (int i = 0; i <= 200; ++i) path.insert(path.end(), {20480.0 + (i <= 100 ? i : 200 - i), 5, 7});
  writer.add("path/centre", path);
  writer.meta().set("physicalRoads", pv::Json::object());
  const auto road = roadOf(writer, document);
  EXPECT_EQ(road.line.kind, "centre");
  EXPECT_EQ(road.line.breaks, std::vector<float>{100});
  EXPECT_EQ(road.line.pointAt(150), (pv::float3{50, 5, 7}));
  ASSERT_TRUE(road.traversals);

  const auto meshes = roadOf(writer, pv::Json::object());  // nothing says how it is ridden
  EXPECT_EQ(meshes.line.kind, "road");
  EXPECT_EQ(meshes.notes.size(), 1u);
}

}  // namespace
