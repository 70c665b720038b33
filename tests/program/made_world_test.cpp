/*
 * Makes small worlds with the worldgen tool and checks the geometry that comes out, not the tool's
 * own report. The road line is rebuilt from the package's mesh, and Ground finds the height of the
 * land at sample points, which shows holes, land above the road and plants that float. The last
 * test makes the shared content as well, compares it with the world's manifest in both directions
 * and builds the whole stage from the two. For Ground the order counts: first the points, then a
 * resize of the heights, then the meshes.
 */
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <set>

#include "pv/base/file.h"
#include "pv/route/package_road.h"
#include "pv/route/route_line.h"
#include "pv/stage/scene.h"
#include "pv/stage/stage_build.h"
#include "pv/world/files.h"
#include "pv/world/pack.h"
#include "support.h"

namespace {
using pv::float3;

// The world package that the tool made for its folder.
std::shared_ptr<pv::Pack> makeWorld(const std::string& folder, const std::string& options) {
  const std::string command = support::programFolder() + "/worldgen " + options + " --short --out " + folder;
  EXPECT_EQ(std::system((command + " >/dev/null").c_str()), 0) << command;
  const pv::Json manifest = pv::readJsonFile(pv::joinPath(folder, "manifest.json"));
  // The package lies in a folder named after the version, which is known only from the manifest
  // that the tool has written.
  const std::string version = pv::jsonStringOr(manifest["version"], "?");
  return pv::Pack::open(pv::joinPath(folder, version, "world.bin"));
}

// Moves the centre of the road's mesh by the origin before the line is made. With an origin of
// zero it stays in the package's own coordinates, in which the ground and the bushes are compared
// with it.
pv::RouteLine roadOf(const pv::Pack& pack, float3 origin) {
  std::vector<float3> centre = pv::roadMeshCentre(pack);
  for (float3& p : centre) p = p - origin;
  return pv::routeLineFromDocument(centre, pack.json("route"), origin);
}

// The heights of all triangles that lie over or under the points.
struct Ground {
  std::vector<float3> points;
  // Sized when the struct is made, while there are no points yet. It has to be resized once they
  // are filled in, or add() writes past its end.
  std::vector<std::optional<float>> highest = std::vector<std::optional<float>>(points.size());

  // Looks from above: each point is written as a + u * ab + v * ac in x and z, and lies in the
  // triangle if u and v are not negative and their sum is at most 1. With ab = (0, 10) and ac =
  // (10, 0) the area is -100, and the point (2, 3) gets u = 0.3 and v = 0.2. Its height is then
  // a.y + 0.3 * ab.y + 0.2 * ac.y.
  void add(const pv::Pack& pack, const std::string& mesh) {
    const std::vector<float> p = pack.find(mesh + "/position")->toFloats();
    const std::vector<float> indices = pack.find(mesh + "/index")->toFloats();
    const auto corner = [&](std::size_t i) {
      const std::size_t v = static_cast<std::size_t>(indices[i]) * 3;
      return float3{p.at(v), p.at(v + 1), p.at(v + 2)};
    };
    for (std::size_t t = 0; t + 2 < indices.size(); t += 3) {
      const float3 a = corner(t), ab = corner(t + 1) - a, ac = corner(t + 2) - a;
      const float area = ab.x * ac.z - ac.x * ab.z;
      // The sign tells the winding: negative means that the normal of ab and ac points up. An area
      // of 0 fails too, and would make the divisions below useless.
      EXPECT_LT(area, 0) << mesh << " has a triangle that faces down";
      for (std::size_t i = 0; i < points.size(); ++i) {
        const float3 way = points[i] - a;
        const float u = (way.x * ac.z - ac.x * way.z) / area, v = (ab.x * way.z - way.x * ab.z) / area;
        // The small margin keeps a point on the edge between two triangles from being missed by
        // both through rounding.
        if (u < -1e-4f || v < -1e-4f || u + v > 1.0001f) continue;
        const float height = a.y + ab.y * u + ac.y * v;
        highest[i] = std::max(highest[i].value_or(height), height);
      }
    }
  }
};

TEST(made_world, hasItsRoadOnTopOfTheLand) {
  const support::TemporaryHome home;
  // The lake world lies far from the package's origin.
  for (const std::string preset : {"six-gap-choestoe", "td-banff-water-start"}) {
    SCOPED_TRACE(preset);
    const auto pack = makeWorld(home.file(preset), "--world " + preset);
    EXPECT_LT(pack->byteSize, 4'400'000);  // 1.2 km and 120 m beyond either end, with the shore of a lake
    const pv::Json route = pack->json("route");
    const pv::RouteLine road = roadOf(*pack, {});
    EXPECT_EQ(road.kind, "road");
    EXPECT_NEAR(road.length(), route["totalDistance"].asNumber().value_or(0), 5);

    Ground ground;
    // Stays 5 m away from the ends, so that the points 1 m before and behind, which give the
    // direction, are on the road. Turning that direction by 90 degrees in the plane gives the
    // points 3 m to either side.
    for (float d = 5; d < road.length() - 5; d += 25) {
      const float3 ahead = pv::levelDirection(road.pointAt(d - 1), road.pointAt(d + 1)), p = road.pointAt(d);
      for (const float side : {-3.0f, 0.0f, 3.0f})
        ground.points.push_back(p + float3{ahead.z, 0, -ahead.x} * side);
    }
    ground.highest.resize(ground.points.size());
    for (const pv::Json& tile : pack->meta["backdropTiles"].items())
      ground.add(*pack, "bt/" + *tile["key"].asString());
    for (const pv::Json& chunk : pack->meta["ribbonChunks"].items()) {
      ground.add(*pack, "rb/" + std::to_string(*chunk["i"].asInt()));
    }
    for (std::size_t i = 0; i < ground.points.size(); ++i) {
      ASSERT_TRUE(ground.highest[i]) << "a hole under the road at point " << i;
      // Under a road point at 100 m the highest ground has to lie between 98.5 and 99.95 m. The
      // highest one counts, as a single triangle above the road would cover it.
      EXPECT_LT(*ground.highest[i], ground.points[i].y - 0.05f)
          << "the ground covers the road at point " << i;
      EXPECT_GT(*ground.highest[i], ground.points[i].y - 1.5f) << "the road hangs in the air at point " << i;
    }

    const auto x = *pack->floatsColumn("forest/plan/cards", "x"),
               z = *pack->floatsColumn("forest/plan/cards", "z");
    ASSERT_GT(x.size(), 100u);
    float nearest = 1e9f;
    for (std::size_t i = 0; i < x.size(); ++i) {
      // Measured in the plane and to the points of the road line, not to the stretches between
      // them.
      for (const float3& p : road.positions) nearest = std::min(nearest, std::hypot(p.x - x[i], p.z - z[i]));
    }
    EXPECT_GT(nearest, 8) << "a bush stands on the road";
  }
}

TEST(made_world, paintedLandIsReadWhole) {
  const support::TemporaryHome home;
  pv::SceneData stage;
  stage.pack = makeWorld(home.file("painted"), "--world sample-pass");
  pv::readEnvironment(stage);
  EXPECT_TRUE(stage.environment.present);
  EXPECT_EQ(stage.notes, std::vector<std::string>());
  EXPECT_FALSE(stage.environment.roads.empty());
  EXPECT_FALSE(stage.environment.meshes.empty());
  EXPECT_GT(stage.environment.plantChunks.size(), 10u);
}

// What a kept world does not list is deleted with the next one, and a file that nobody makes is asked for in
// vain.
void expectSharedFiles(const std::string& content, const std::string& world) {
  std::set<std::string> listed;
  const pv::Json shared = pv::readJsonFile(pv::joinPath(world, "manifest.json"))["shared"];
  for (const pv::Json& path : shared.items()) {
    listed.insert(*path.asString());
    EXPECT_TRUE(pv::isFile(content + *path.asString())) << *path.asString();
  }
  for (const std::string folder :
       {"/textures/forest/cards", "/textures/alpine/cards", "/textures/scenery/cards", "/textures/terrain",
        "/textures/meadow", "/assets/alpine"}) {
    for (const pv::FolderEntry& entry : pv::listFolder(content + folder)) {
      EXPECT_TRUE(listed.contains(folder + "/" + entry.name)) << folder + "/" + entry.name;
    }
  }
}

// Nothing is left out, and what grows along the road stands on the ground.
void expectWholeStage(const std::string& content, const std::string& world,
                      const std::shared_ptr<pv::Pack>& pack) {
  pv::FolderFiles files(content);
  const auto stage =
      pv::buildStage("lake", pack, pv::readJsonFile(pv::joinPath(world, "look.json")), files, {});
  EXPECT_EQ(stage->notes, std::vector<std::string>());
  EXPECT_EQ(stage->missingCards, std::vector<std::string>());
  EXPECT_FALSE(stage->waterMeshes.empty());
  EXPECT_FALSE(stage->drapes.empty());
  EXPECT_GT(stage->forestField.texture.width, 0);

  Ground ground;
  // One sample for each batch, the instance in its middle. An empty batch makes at() throw and so
  // fails the test.
  const auto take = [&](const auto& batch) {
    const pv::float4 foot = batch.instances.at(batch.instances.size() / 2).position;
    ground.points.push_back({foot.x, foot.y, foot.z});
  };
  for (const pv::CardBatch& batch : stage->cardBatches) {
    if (batch.bucket) take(batch);
  }
  // Points before this index come from cards, those from it on from models; the loop at the end
  // picks the surface by it.
  const std::size_t cards = ground.points.size();
  for (const pv::ModelBatch& batch : stage->modelBatches) take(batch);
  ground.highest.resize(ground.points.size());
  for (const pv::TileMesh& mesh : stage->backdropTiles) ground.add(*pack, mesh.name);
  for (const pv::TileMesh& mesh : stage->ribbonTiles) ground.add(*pack, mesh.name);
  // Copied after the land is in, so the water counts in the copy alone. With a lake bed at 98 m
  // and water at 100, a reed has to begin at 100 and a boulder at 98, each within 0.25.
  Ground withLake = ground;  // reeds begin where they come out of it, boulders lie in it
  withLake.add(*pack, "water/0");
  for (std::size_t i = 0; i < ground.points.size(); ++i) {
    const auto& highest = i < cards ? withLake.highest[i] : ground.highest[i];
    ASSERT_TRUE(highest) << "a plant stands beside the land";
    EXPECT_NEAR(ground.points[i].y, *highest, 0.25) << "a plant floats or sinks";
  }
}

TEST(made_world, fitsItsContentAndTheStage) {
  const support::TemporaryHome home;
  const std::string content = home.file("content"), world = home.file("content/worlds/lake");
  ASSERT_EQ(std::system((support::programFolder() + "/make_assets content " + content).c_str()), 0);
  const auto pack = makeWorld(world, "--world td-banff-water-start");
  expectSharedFiles(content, world);
  expectWholeStage(content, world, pack);
}

}  // namespace
