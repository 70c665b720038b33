#include "worldgen/features/animals.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "pv/stage/animals.h"
#include "shared/noise.h"

namespace worldgen {
namespace {
constexpr double pi = 3.14159265358979;
constexpr int elkCow = 1, goat = 2;  // of pv::animals::species

// One animal's row: its way and the ground below it.
bool addRow(const Preset& preset, const Land& land, int species, pv::double2 at, double heading, double way,
            tools::Random& random, std::vector<float>& rows) {
  const double scale = random.between(0.92f, 1.08f);
  const double reach = 0.4 * pv::animals::species()[static_cast<std::size_t>(species)].bodyLengthM * scale;
  std::vector<float> ground;
  for (int i = 0; i < 5; ++i) {
    const double d = -reach + (way + 2 * reach) * i / 4;
    const double x = at.x + std::sin(heading) * d, z = at.y + std::cos(heading) * d;
    const Ground place = land.at(x, z);
    if (place.road.distance < 9 || place.shore > (preset.lake ? -13 : -3) || land.wood(x, z) > 0.3f)
      return false;
    ground.push_back(place.height + static_cast<float>(preset.lift));
  }
  const auto [low, high] = std::ranges::minmax(ground);
  if (high - low > 0.35 * (way + 2 * reach)) return false;
  for (const double v : {double(species), at.x + preset.shift, at.y + preset.shift, heading, way})
    rows.push_back(static_cast<float>(v));
  rows.insert(rows.end(), ground.begin(), ground.end());
  for (const double v : {scale, double(random.unit()), double(random.between(14, 30)), 0.0, 0.0, 0.0})
    rows.push_back(static_cast<float>(v));
  return true;
}

// Tries places beside a stretch of road until the herd is complete.
void addHerd(const Preset& preset, const Land& land, int species, std::size_t from, int count,
             std::vector<float>& rows) {
  tools::Random random(preset.seed + from);
  const auto& points = preset.road.points;
  std::vector<pv::double2> herd;
  for (int tries = 0; tries < 6000 && static_cast<int>(herd.size()) < count; ++tries) {
    // A whole herd stands together; until its first one has a place, the search goes along the road.
    const std::size_t i = std::min(from + static_cast<std::size_t>(tries) / 4, points.size() - 1);
    const pv::double2 t = preset.road.direction(i);
    const double right = (random.chance(0.5f) ? 1 : -1) * random.between(13, 26);
    pv::double2 at = {points[i].x - t.y * right, points[i].z + t.x * right};
    if (!herd.empty()) at = {herd[0].x + random.between(-13, 13), herd[0].y + random.between(-13, 13)};
    const bool crowded = std::ranges::any_of(
        herd, [&](pv::double2 other) { return std::hypot(other.x - at.x, other.y - at.y) < 4.5; });
    const double way = herd.size() % 2 ? 0 : random.between(3, 7), heading = random.unit() * 2 * pi;
    if (crowded || !addRow(preset, land, species, at, heading, way, random, rows)) continue;
    if (herd.empty()) std::printf("  animals beside the road at %zu m\n", i);
    herd.push_back(at);
  }
}
}  // namespace

void addAnimals(const Preset& preset, const Land& land, tools::PackWriter& pack) {
  std::vector<float> rows;
  const std::size_t length = preset.road.points.size();
  addHerd(preset, land, elkCow, length / 20, 4, rows);
  addHerd(preset, land, elkCow, length * 6 / 10, 4, rows);
  addHerd(preset, land, goat, length * 4 / 10, 3, rows);
  for (const std::size_t alp : preset.alpsAt) addHerd(preset, land, goat, alp + 90, 7, rows);
  pack.add("animals/rows", rows);
  pack.addJson("animals/meta", pv::Json::object().set("format", "pelvantir-animals/1").set("stride", 16));
}

}  // namespace worldgen
