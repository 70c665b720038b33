#include "worldgen/features/lake.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <unordered_map>

#include "shared/noise.h"
#include "worldgen/ground_mesh.h"

namespace worldgen {
namespace {
constexpr float level = 406;
constexpr int quad = 16, fine = 4;  // metres; the fine ones along the shore, where the water is seen to end

class Lake : public LandFeature {
 public:
  Lake(float inside, std::uint32_t seed) : inside_(inside), seed_(seed) {}

  void shape(double x, double z, Ground& ground) const override {
    const RoadView& road = ground.road;
    const float within = road.side == inside_ ? road.distance : -road.distance;
    // Where the road climbs, the shore keeps away from it, or its bank would be a cliff.
    const float offset =
        13 + 4 * std::max(0.0f, road.near - 408.5f) + 8 * tools::valueNoise(x / 60, z / 60, seed_ + 6);
    const float shore = within - offset;
    constexpr float longestBank = 260;
    if (shore < -longestBank - 5) return;
    ground.shore = shore, ground.waterLevel = level;
    if (shore >= 0) {
      ground.height = level - 0.15f - std::min(0.09f * shore, 9.0f);
      return;
    }
    // The bank has become the land before the road's verge begins.
    const float bank = level - 0.15f - 0.1f * shore;
    const float width = std::clamp(offset - 9, 2.0f, longestBank);
    ground.height = pv::mix(bank, ground.height, pv::smoothstep01((-shore - 2) / width));
  }

 private:
  float inside_;
  std::uint32_t seed_;
};

struct Water {
  std::vector<float> positions, normals, uvs, flows, depths;
  std::vector<std::uint32_t> indices;
};
}  // namespace

std::unique_ptr<LandFeature> makeLake(const Road& road, std::uint32_t seed) {
  double area = 0;
  for (std::size_t i = 0; i + 1 < road.points.size(); ++i) {
    area += road.points[i].x * road.points[i + 1].z - road.points[i + 1].x * road.points[i].z;
  }
  return std::make_unique<Lake>(area > 0 ? -1.0f : 1.0f, seed);
}

void addLake(const Land& land, const GroundMesh& surface, const Road& road, double shift,
             tools::PackWriter& pack) {
  const Extent extent = extentOf(road);
  const int left = static_cast<int>(std::floor(extent.left / quad)) - 1;
  const int right = static_cast<int>(std::ceil(extent.right / quad)) + 1;
  const int top = static_cast<int>(std::floor(extent.top / quad)) - 1;
  const int bottom = static_cast<int>(std::ceil(extent.bottom / quad)) + 1;
  const int across = right - left + 1;
  std::vector<Ground> grounds;
  for (int j = top; j <= bottom; ++j) {
    for (int i = left; i <= right; ++i) grounds.push_back(land.at(i * quad, j * quad));
  }
  Water water;
  std::unordered_map<std::int64_t, std::uint32_t> vertexAt;
  const auto vertex = [&](int x, int z) {
    const auto [place, added] =
        vertexAt.try_emplace(static_cast<std::int64_t>(x) << 32 ^ static_cast<std::uint32_t>(z),
                             static_cast<std::uint32_t>(vertexAt.size()));
    if (!added) return place->second;
    const auto shownX = static_cast<float>(x + shift), shownZ = static_cast<float>(z + shift);
    water.positions.insert(water.positions.end(), {shownX, level, shownZ});
    water.normals.insert(water.normals.end(), {0, 1, 0});
    water.uvs.insert(water.uvs.end(), {shownX, shownZ});
    water.flows.insert(water.flows.end(), {0.05f, 0.02f});
    // It fades where it gets shallow over the ground that is drawn.
    water.depths.insert(water.depths.end(), {level - surface.height(x, z), land.at(x, z).shore, 0, 0});
    return place->second;
  };
  const auto addSquare = [&](int x, int z, int size) {
    const std::uint32_t a = vertex(x, z), b = vertex(x + size, z), c = vertex(x, z + size),
                        d = vertex(x + size, z + size);
    water.indices.insert(water.indices.end(), {a, c, b, b, c, d});
  };
  const float reach = quad * 1.5f;  // a little under the bank, so that the shoreline is the land's
  for (int j = 0; j < bottom - top; ++j) {
    for (int i = 0; i < right - left; ++i) {
      const std::size_t at = static_cast<std::size_t>(j * across + i),
                        below = at + static_cast<std::size_t>(across);
      const auto [driest, wettest] = std::minmax(
          {grounds[at].shore, grounds[at + 1].shore, grounds[below].shore, grounds[below + 1].shore});
      if (wettest < -reach) continue;
      const int x = (i + left) * quad, z = (j + top) * quad, size = driest < 6 && wettest > -6 ? fine : quad;
      for (int square = 0; square < quad * quad / (size * size); ++square)
        addSquare(x + square % (quad / size) * size, z + square / (quad / size) * size, size);
    }
  }
  if (water.indices.empty()) return;
  pack.addJson(
      "water/meta",
      pv::Json::object()
          .set("version", 1)
          .set("style", "clear")
          .set("palette", pv::Json::object()
                              .set("style", "clear")
                              .set("shallow", pv::Json::array().push(0.13).push(0.25).push(0.21)))
          .set("meshes", pv::Json::array().push(
                             pv::Json::object().set("i", 0).set("kind", "lake").set("body", "lake"))));
  pack.add("water/0/position", water.positions);
  pack.add("water/0/normal", water.normals);
  pack.add("water/0/uv", water.uvs);
  pack.add("water/0/flow", water.flows);
  pack.add("water/0/water", water.depths);
  pack.add("water/0/index", water.indices);

  for (std::size_t i = 0; i < road.points.size(); i += 10) {
    const pv::double2 t = road.direction(i);
    const pv::double3 p = road.points[i];
    if (land.at(p.x + t.y * 40, p.z - t.x * 40).shore > 0 ||
        land.at(p.x - t.y * 40, p.z + t.x * 40).shore > 0) {
      std::printf("  lake beside the road from %d m\n", static_cast<int>(i));
      break;
    }
  }
}

}  // namespace worldgen
