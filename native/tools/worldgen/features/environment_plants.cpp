#include <algorithm>
#include <cmath>
#include <map>

#include "pv/base/parallel.h"
#include "shared/noise.h"
#include "worldgen/features/environment.h"
#include "worldgen/road_mesh.h"

namespace worldgen {
namespace {
using pv::Json;

constexpr int cell = 200;  // metres: what is drawn or left out together

enum Species : std::uint8_t { ash, maple, spruce, larch, shrub, tufts, bunchGrass, flower, sward };

// On the sheet of plants a column is a quarter of its width.
struct Look {
  int column;
  float top, bottom;  // shares of the sheet's height
  float aspect;       // width / height
  int mode;           // 0 tree, 1 tufts, 2 bunch grass, 3 as it is, 4 shrub
  pv::float3 tint, low, high;
  float palette;
};
constexpr Look looks[] = {
    {0, 0, 0.5f, 0.5f, 0, {0.58f, 0.64f, 0.52f}, {}, {}, 0},
    {1, 0, 0.5f, 0.5f, 0, {0.60f, 0.66f, 0.50f}, {}, {}, 0},
    {2, 0, 0.5f, 0.5f, 0, {1.9f, 2.0f, 1.75f}, {}, {}, 0},
    {3, 0, 0.5f, 0.5f, 0, {1.35f, 1.35f, 1.0f}, {}, {}, 0},
    {0, 0.75f, 1, 1, 4, {0.70f, 0.77f, 0.58f}, {}, {}, 0},
    {1, 0.75f, 1, 1, 1, {1, 1, 1}, {0.12f, 0.17f, 0.05f}, {0.20f, 0.20f, 0.08f}, 0.75f},
    {2, 0.75f, 1, 1, 2, {1, 1, 1}, {0.15f, 0.17f, 0.06f}, {0.26f, 0.23f, 0.11f}, 0.8f},
    {3, 0.75f, 1, 1, 3, {1.8f, 1.9f, 1.5f}, {}, {}, 0},
    {0, 0.5f, 0.5625f, 4, 1, {1, 1, 1}, {0.125f, 0.170f, 0.055f}, {0.230f, 0.220f, 0.095f}, 0.85f}};

struct Plant {
  float x, y, z, height;  // negative: mirrored
  std::uint8_t species, tint;
};

// What the ordinary plan calls a kind, with its height at scale 1.
struct Kind {
  Species species;
  float height;
};
constexpr Kind treeKinds[] = {{ash, 12},   {maple, 13},  {ash, 11},   {maple, 11},
                              {shrub, 12}, {spruce, 17}, {larch, 17}, {spruce, 14}};
constexpr Kind grassKinds[] = {
    {tufts, 0.6f}, {bunchGrass, 0.6f}, {flower, 0.6f}, {tufts, 0.6f}, {tufts, 0.6f}};

// Stands have a colour of their own, and each plant a little more.
std::uint8_t tintAt(const Preset& preset, float x, float z, float own) {
  const float stand = tools::fbm(x / 90, z / 90, 2, preset.seed + 70);
  return static_cast<std::uint8_t>(pv::clamp01(0.5f + 1.1f * (stand - 0.5f) + 0.45f * (own - 0.5f)) * 255);
}

// Meadows pale with the height, as the land's own colours do.
std::uint8_t paleness(const Preset& preset, float height, float patch) {
  return static_cast<std::uint8_t>(
      pv::clamp01(pv::smoothstep01((height - preset.treeline + 350) / 500) + 0.8f * (patch - 0.5f)) * 255);
}

template <std::size_t count>
void takePlan(const Preset& preset, const Plan& plan, const Kind (&kinds)[count], std::vector<Plant>& out) {
  for (const PlanRow& row : plan.rows) {
    const Kind& kind = kinds[row.kind % count];
    out.push_back({row.x, row.y, row.z, kind.height * row.scale * (row.flip ? -1.0f : 1.0f), kind.species,
                   tintAt(preset, row.x, row.z, row.pick)});
  }
}

// Short grass and flowers in the meadow beside the road, in patches.
void plantMeadow(const Preset& preset, const Land& land, std::vector<Plant>& out) {
  constexpr int aMetre = 26;
  constexpr float widest = 13;
  const Road& road = preset.road;
  constexpr std::size_t part = 256;
  std::vector<std::vector<Plant>> parts(road.points.size() / part + 1);
  pv::parallelFor(static_cast<int>(parts.size()), [&](int number) {
    const auto from = static_cast<std::size_t>(number) * part;
    tools::Random random(preset.seed * 131 + static_cast<std::uint32_t>(number));
    for (std::size_t i = from * aMetre; i < std::min(from + part, road.points.size()) * aMetre; ++i) {
      const pv::double3 p = road.points[i / aMetre];
      const pv::double2 t = road.direction(i / aMetre);
      const float outwards = random.unit(), size = random.unit(), own = random.unit();
      const float beside =
          (paintedHalfWidth + 0.1f + widest * outwards) * (random.chance(0.5f) ? 1.0f : -1.0f);
      const double x = p.x - t.y * beside + t.x * own, z = p.z + t.x * beside + t.y * own;
      const float patch = tools::fbm(x / 7, z / 7, 2, preset.seed + 71);
      if (patch + 0.3f * size < 0.5f || land.asphaltDistance(x, z) < paintedHalfWidth) continue;
      const float flowers = tools::valueNoise(x / 17, z / 17, preset.seed + 72);
      const Species species = own > 0.14f      ? sward
                              : flowers > 0.6f ? flower
                              : flowers < 0.4f ? bunchGrass
                                               : tufts;
      const float height = (0.13f + 0.22f * size * patch + 0.10f * outwards) * (size < 0.5f ? -1.0f : 1.0f);
      const float y = land.height(x, z);
      // The drawn ground is as fine as the land itself here.
      parts[static_cast<std::size_t>(number)].push_back(
          {static_cast<float>(x), y - 0.03f, static_cast<float>(z), height, species,
           species == sward ? paleness(preset, y, patch)
                            : tintAt(preset, static_cast<float>(x), static_cast<float>(z), size)});
    }
  });
  for (const std::vector<Plant>& more : parts) out.insert(out.end(), more.begin(), more.end());
}

// Woods go on where the ordinary plan ends, thinner the further away.
void plantFar(const Preset& preset, const Land& land, const GroundMesh& surface, std::vector<Plant>& out) {
  constexpr int spacing = 14;
  constexpr float from = 335, reach = 1700;
  const Extent extent = extentOf(preset.road);
  const double margin = std::min<double>(reach, preset.farLand * 0.8);
  const int rows = static_cast<int>((extent.bottom - extent.top + 2 * margin) / spacing);
  std::vector<std::vector<Plant>> parts(static_cast<std::size_t>(rows));
  pv::parallelFor(rows, [&](int j) {
    tools::Random random(preset.seed * 977 + static_cast<std::uint32_t>(j));
    for (double along = extent.left - margin; along < extent.right + margin; along += spacing) {
      const double x = along + random.between(-6, 6),
                   z = extent.top - margin + j * spacing + random.between(-6, 6);
      const float chance = random.unit(), size = random.unit(), own = random.unit(),
                  distance = land.roadDistance(x, z);
      if (distance < from || distance > margin || chance > 1.15f - distance / reach) continue;
      if (land.wood(x, z) < 0.35f + 0.3f * own) continue;
      const pv::float3 n = land.normal(x, z, 8);
      if (std::hypot(n.x, n.z) / n.y > 0.8f) continue;
      const float y = surface.height(x, z) - 0.3f;
      const float cold = pv::smoothstep01((land.aboveValley(y) - 40 + 90 * (own - 0.5f)) / 120);
      const Species species =
          size < cold * 0.96f ? (chance < 0.3f ? larch : spruce) : (own < 0.5f ? ash : maple);
      parts[static_cast<std::size_t>(j)].push_back(
          {static_cast<float>(x), y, static_cast<float>(z), (12 + 8 * size) * (own < 0.5f ? -1.0f : 1.0f),
           species, tintAt(preset, static_cast<float>(x), static_cast<float>(z), own)});
    }
  });
  for (const std::vector<Plant>& part : parts) out.insert(out.end(), part.begin(), part.end());
}

Json list(std::initializer_list<float> numbers) {
  Json out = Json::array();
  for (const float v : numbers) out.push(std::round(v * 1000.0) / 1000);
  return out;
}

Json speciesList() {
  Json out = Json::array();
  constexpr float inset = 0.004f;  // a neighbour must not show through at a distance
  for (const Look& look : looks) {
    const float left = 0.25f * static_cast<float>(look.column);
    out.push(Json::object()
                 .set("uv", list({left + inset, look.top + inset, left + 0.25f - inset, look.bottom - inset}))
                 .set("tint", list({look.tint.x, look.tint.y, look.tint.z}))
                 .set("aspect", look.aspect)
                 .set("mode", look.mode)
                 .set("lo", list({look.low.x, look.low.y, look.low.z}))
                 .set("hi", list({look.high.x, look.high.y, look.high.z}))
                 .set("amount", look.palette));
  }
  return out;
}
}  // namespace

Json addEnvironmentPlants(const Preset& preset, const Land& land, const GroundMesh& surface,
                          const Planting& planting, tools::PackWriter& pack) {
  std::vector<Plant> trees, verge;
  takePlan(preset, planting.trees, treeKinds, trees);
  // The last trees are small, and above them there are none.
  std::erase_if(trees, [&](const Plant& tree) { return tree.y > preset.treeline + 70; });
  for (Plant& tree : trees) tree.height *= 0.45f + 0.55f * pv::clamp01((preset.treeline + 70 - tree.y) / 160);
  plantFar(preset, land, surface, trees);
  takePlan(preset, planting.grass, grassKinds, verge);
  plantMeadow(preset, land, verge);

  std::vector<float> positions;
  std::vector<std::uint8_t> attributes;
  Json groups = Json::array();
  for (const std::vector<Plant>* plants : {&trees, &verge}) {
    std::map<std::pair<int, int>, std::vector<const Plant*>> cells;
    for (const Plant& plant : *plants) {
      const auto at = [](float v) { return static_cast<int>(std::floor(v / cell)); };
      cells[{at(plant.x), at(plant.z)}].push_back(&plant);
    }
    for (const auto& [place, inside] : cells) {
      pv::float3 low = {1e9f, 1e9f, 1e9f}, high = {-1e9f, -1e9f, -1e9f};
      const std::size_t first = attributes.size() / 4;
      for (const Plant* plant : inside) {
        const float x = plant->x + static_cast<float>(preset.shift),
                    y = plant->y + static_cast<float>(preset.lift),
                    z = plant->z + static_cast<float>(preset.shift), height = std::abs(plant->height);
        positions.insert(positions.end(), {x, y, z, plant->height});
        attributes.insert(attributes.end(), {plant->species, plant->tint, 0, 0});
        low = {std::min(low.x, x - height / 2), std::min(low.y, y), std::min(low.z, z - height / 2)};
        high = {std::max(high.x, x + height / 2), std::max(high.y, y + height),
                std::max(high.z, z + height / 2)};
      }
      groups.push(Json::object()
                      .set("box", list({low.x, low.y, low.z, high.x, high.y, high.z}))
                      .set("start", static_cast<std::int64_t>(first))
                      .set("count", static_cast<std::int64_t>(inside.size()))
                      .set("kind", plants == &verge ? "verge" : "tree"));
    }
  }
  pack.add("env/plants/pos", positions);
  pack.add("env/plants/attr", attributes);
  return Json::object().set("species", speciesList()).set("groups", groups);
}

}  // namespace worldgen
