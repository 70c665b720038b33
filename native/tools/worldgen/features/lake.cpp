#include "worldgen/features/lake.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <unordered_map>

#include "shared/noise.h"

namespace worldgen {
namespace {
constexpr float level = 406;
constexpr int quad = 16;

class Lake : public LandFeature {
 public:
  Lake(float inside, std::uint32_t seed) : inside_(inside), seed_(seed) {}

  void shape(double x, double z, Ground& ground) const override {
    const RoadView& road = ground.road;
    const float within = road.side == inside_ ? road.distance : -road.distance;
    // Where the road climbs, the shore keeps away from it.
    const float offset =
        11 + 2 * std::max(0.0f, road.near - 408.5f) + 9 * tools::valueNoise(x / 60, z / 60, seed_ + 6);
    const float shore = within - offset;
    constexpr float longestBank = 95;  // where there is room, or the far shore would be a cliff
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

struct Surface {
  std::vector<float> positions, normals, uvs, flows, water;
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

void addLake(const Land& land, const Road& road, double shift, tools::PackWriter& pack) {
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
  Surface surface;
  std::unordered_map<int, std::uint32_t> vertexAt;
  const auto vertex = [&](int i, int j) {
    const auto [place, added] =
        vertexAt.try_emplace(j * across + i, static_cast<std::uint32_t>(vertexAt.size()));
    if (!added) return place->second;
    const Ground& ground = grounds[static_cast<std::size_t>(j * across + i)];
    const auto x = static_cast<float>((i + left) * quad + shift),
               z = static_cast<float>((j + top) * quad + shift);
    surface.positions.insert(surface.positions.end(), {x, level, z});
    surface.normals.insert(surface.normals.end(), {0, 1, 0});
    surface.uvs.insert(surface.uvs.end(), {x, z});
    surface.flows.insert(surface.flows.end(), {0.05f, 0.02f});
    surface.water.insert(surface.water.end(), {level - ground.height, ground.shore, 0, 0});
    return place->second;
  };
  const float reach = quad * 1.5f;  // a little under the bank, so that the shoreline is the land's
  for (int j = 0; j < bottom - top; ++j) {
    for (int i = 0; i < right - left; ++i) {
      const std::size_t at = static_cast<std::size_t>(j * across + i),
                        below = at + static_cast<std::size_t>(across);
      const float wettest = std::max(
          {grounds[at].shore, grounds[at + 1].shore, grounds[below].shore, grounds[below + 1].shore});
      if (wettest < -reach) continue;
      const std::uint32_t a = vertex(i, j), b = vertex(i + 1, j), c = vertex(i, j + 1),
                          d = vertex(i + 1, j + 1);
      surface.indices.insert(surface.indices.end(), {a, c, b, b, c, d});
    }
  }
  if (surface.indices.empty()) return;
  pack.addJson(
      "water/meta",
      pv::Json::object()
          .set("version", 1)
          .set("style", "clear")
          .set("meshes", pv::Json::array().push(
                             pv::Json::object().set("i", 0).set("kind", "lake").set("body", "lake"))));
  pack.add("water/0/position", surface.positions);
  pack.add("water/0/normal", surface.normals);
  pack.add("water/0/uv", surface.uvs);
  pack.add("water/0/flow", surface.flows);
  pack.add("water/0/water", surface.water);
  pack.add("water/0/index", surface.indices);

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
