#include "pv/stage/road_stage.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "made_roads.h"
#include "pv/route/gpx_import.h"
#include "pv/stage/scene.h"
#include "pv/stage/triangles.h"
#include "pv/world/files.h"
#include "support.h"

namespace {

const pv::Json& look() {
  static const pv::Json document =
      pv::readJsonFile(support::sourceFolder() + "/assets/looks/gpx-ribbon.json");
  return document;
}

std::unique_ptr<pv::SceneData> build(const std::vector<pv::float3>& points, const pv::Json& with = look()) {
  return pv::buildRouteStage(pv::importGpxRoute(support::gpxOf(points), ""), with);
}

template <typename Mesh>
int trianglesAgainstTheirNormals(const Mesh& mesh) {
  int wrong = 0;
  pv::forEachTriangle(mesh, [&](std::uint32_t a, std::uint32_t b, std::uint32_t c) {
    const auto at = [&](std::uint32_t i) { return pv::readAt<pv::float3>(mesh.positions, i); };
    const pv::float3 face = pv::cross(at(b) - at(a), at(c) - at(a));
    for (const std::uint32_t i : {a, b, c})
      wrong += !(dot(face, pv::readAt<pv::float3>(mesh.normals, i)) > 0);
  });
  return wrong;
}

// Heights of land from above, for many places at once.
class Land {
 public:
  void add(const pv::TileMesh& mesh) {
    pv::forEachTriangle(mesh, [&](std::uint32_t a, std::uint32_t b, std::uint32_t c) {
      const auto at = [&](std::uint32_t i) { return pv::readAt<pv::float3>(mesh.positions, i); };
      triangles.push_back({at(a), at(b), at(c)});
    });
  }

  // The highest land at a place, lowest() where there is none.
  float heightAt(float x, float z) const {
    float highest = lowest();
    for (const auto& [a, b, c] : triangles) {
      if (x < std::min({a.x, b.x, c.x}) || x > std::max({a.x, b.x, c.x})) continue;
      if (z < std::min({a.z, b.z, c.z}) || z > std::max({a.z, b.z, c.z})) continue;
      const float area = (b.x - a.x) * (c.z - a.z) - (c.x - a.x) * (b.z - a.z);
      const float v = ((x - a.x) * (c.z - a.z) - (c.x - a.x) * (z - a.z)) / area;
      const float w = ((b.x - a.x) * (z - a.z) - (x - a.x) * (b.z - a.z)) / area;
      if (v < -1e-4f || w < -1e-4f || v + w > 1.0001f) continue;
      highest = std::max(highest, a.y + v * (b.y - a.y) + w * (c.y - a.y));
    }
    return highest;
  }
  static float lowest() { return std::numeric_limits<float>::lowest(); }

 private:
  struct Triangle {
    pv::float3 a, b, c;
  };
  std::vector<Triangle> triangles;
};

// The share of the asphalt that lies under the land, in percent.
float buriedPercent(const pv::SceneData& scene, const Land& land) {
  int places = 0, buried = 0;
  for (const pv::RoadMesh& road : scene.roadMeshes) {
    for (std::uint64_t i = 0; i < road.vertexCount; i += 3) {
      const auto place = pv::readAt<pv::float3>(road.positions, i);
      ++places;
      buried += land.heightAt(place.x, place.z) > place.y;
    }
  }
  return 100.0f * static_cast<float>(buried) / static_cast<float>(places);
}

TEST(road_stage, landLiesUnderTheRoadAndRunsOutIntoTheHorizon) {
  struct Row {
    const char* name;
    std::vector<pv::float3> points;
    float buried;  // percent
  };
  const Row rows[] = {
      {"loop", support::hillyLoop(), 0},
      {"there and back with drifting heights", support::thereAndBack(), 0.5f},
      {"hairpins 24 m apart", support::hairpins(24), 0.5f},
      {"hairpins 40 m apart", support::hairpins(40), 0.5f},
      {"steeper in space than on the map", support::steepRoad(), 0},
  };
  support::forEachRow(rows, [](const Row& row) {
    const auto scene = build(row.points);
    ASSERT_FALSE(scene->roadMeshes.empty());
    Land ground, far;
    int wrong = 0;
    for (const pv::RoadMesh& mesh : scene->roadMeshes) wrong += trianglesAgainstTheirNormals(mesh);
    for (const pv::TileMesh& mesh : scene->ribbonTiles) {
      wrong += trianglesAgainstTheirNormals(mesh);
      if (mesh.name == "ground") ground.add(mesh);
    }
    for (const pv::TileMesh& mesh : scene->backdropTiles) {
      wrong += trianglesAgainstTheirNormals(mesh);
      far.add(mesh);
    }
    EXPECT_EQ(wrong, 0);
    EXPECT_LE(buriedPercent(*scene, ground), row.buried);
    EXPECT_EQ(buriedPercent(*scene, far), 0);

    // Walking away from the road to the south, the ground never drops off before it has met the far land.
    const pv::float3 start = scene->roadLine.pointAt(scene->roadLine.length() / 2);
    float last = start.y, z = start.z;
    for (float height; (height = ground.heightAt(start.x, z)) != Land::lowest(); z += 6) last = height;
    EXPECT_GT(z - start.z, 250);
    EXPECT_NEAR(last, far.heightAt(start.x, z - 6), 2);
  });
}

TEST(road_stage, theSameRoadGetsTheSameLand) {
  const auto bytesOf = [](const pv::SceneData& scene) {
    std::string all;
    for (const auto* meshes : {&scene.ribbonTiles, &scene.backdropTiles}) {
      for (const pv::TileMesh& mesh : *meshes) {
        for (const pv::ByteView* view :
             {&mesh.positions, &mesh.normals, &mesh.colours, &mesh.indices.bytes}) {
          all.append(reinterpret_cast<const char*>(view->data), view->bytes);
        }
      }
    }
    return all;
  };
  const std::string once = bytesOf(*build(support::hillyLoop()));
  EXPECT_TRUE(once == bytesOf(*build(support::hillyLoop())));
  pv::ImportedRoute other = pv::importGpxRoute(support::gpxOf(support::hillyLoop()), "");
  other.id = "gpx-0000000000000000";
  EXPECT_FALSE(once == bytesOf(*pv::buildRouteStage(other, look())));
}

TEST(road_stage, looksWithoutSizesOrWithNoneAtAllAreBuilt) {
  const pv::Json zeros = pv::Json::parse(
      std::string_view(R"({"ribbon":{"cell":0,"farCell":0,"markerEvery":0,"gradeColours":[[1,2],"x"]}})"));
  for (const pv::Json& document : {zeros, pv::Json()}) {
    const auto scene = build(support::steepRoad(), document);
    EXPECT_EQ(scene->statistics.at("lengthM"), static_cast<int>(scene->roadLine.length()));
    EXPECT_GT(scene->statistics.at("posts"), 10);
    EXPECT_GT(scene->triangleCount, 10'000u);
  }
}

}  // namespace
