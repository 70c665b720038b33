/*
 * Computes the height of a place from its distance to the roads, layers of noise and the features.
 * at() builds the height and then lets each feature reshape it; normal, the treeline and checkRoad
 * ask for heights through it, so a change there reaches them all. The constructor fills the lists
 * of alps and features, and the other methods write no member.
 */
#include "worldgen/land.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "pv/base/text.h"
#include "shared/noise.h"
#include "worldgen/features/lake.h"
#include "worldgen/features/stream.h"

namespace worldgen {
namespace {
std::vector<Road> leadingOn(const Preset& preset) {
  std::vector<Road> roads;
  const RoadsBeyond beyond = roadsBeyond(preset);
  for (const std::optional<Road>& road : {beyond.start, beyond.finish}) {
    if (road) roads.push_back(*road);
  }
  return roads;
}
std::vector<Road> allRoads(const Preset& preset) {
  std::vector<Road> roads = leadingOn(preset);
  roads.insert(roads.begin(), preset.road);
  roads.insert(roads.end(), preset.roadsNearby.begin(), preset.roadsNearby.end());
  return roads;
}
float lowestPoint(const Preset& preset) {
  double lowest = 1e9;
  for (const Road& road : allRoads(preset)) {
    for (const pv::double3& p : road.points) lowest = std::min(lowest, p.y);
  }
  return static_cast<float>(lowest);
}
}  // namespace

Land::Land(const Preset& preset)
    : roads_(allRoads(preset)),
      ownRoad_({preset.road}),
      leadingOn_(leadingOn(preset)),
      seed_(preset.seed),
      valley_(lowestPoint(preset)),
      treeline_(preset.treeline),
      mountainsWithin_(preset.mountainsWithin),
      lake_(preset.lake) {
  for (const std::size_t at : preset.alpsAt) {
    if (at + 110 < preset.road.points.size()) alps_.push_back(preset.road.points[at + 110]);
  }
  if (lake_) features_.push_back(makeLake(preset.road, preset.seed));
  if (preset.streamAt > 0) {
    // The stream is not yet in features_ while it is built, so heights asked for during that time
    // include the lake but not the stream itself.
    auto stream = std::make_unique<Stream>(preset.road, preset.streamAt,
                                           [this](double x, double z) { return height(x, z); });
    stream_ = stream.get();
    features_.push_back(std::move(stream));
  }
}

float Land::detailDistance(double x, double z) const {
  constexpr float seenFromAfar = 30;  // where nobody rides larger ones do
  float nearest = std::min(roadDistance(x, z), leadingOn_.distance(x, z) + seenFromAfar);
  for (const auto& feature : features_) nearest = std::min(nearest, feature->distance(x, z));
  // A lake's shore, where riders see it end in gravel and grass.
  constexpr float seenOverWater = 12, inSight = 240;
  // at() runs all the noise, so the shore is asked for only where it could matter. Its default of
  // -1e6 leaves nearest as it is, and a shore 3 m away counts as 12.
  if (lake_ && nearest > seenOverWater && nearest < inSight)
    nearest = std::min(nearest, std::max(seenOverWater, std::abs(at(x, z).shore)));
  return nearest;
}

// Where mountains are close one would see that their crests follow the squares of the noise.
pv::double2 Land::folded(double x, double z) const {
  if (mountainsWithin_ > 3000) return {x, z};
  return {x + 1300 * (tools::fbm(x / 1500, z / 1500, 3, seed_ + 10) - 0.5f),
          z + 1300 * (tools::fbm(x / 1500, z / 1500, 3, seed_ + 11) - 0.5f)};
}

Ground Land::at(double x, double z) const {
  using pv::smoothstep01;
  Ground ground;
  ground.road = roads_.at(x, z);
  const float d = ground.road.distance;
  // Level beside the road, then banks, then hills, then mountains: each begins further away from it.
  float y = pv::mix(ground.road.near, ground.road.wide, smoothstep01((d - 150) / 700));
  // Up to 9 m from the road the ground lies 0.4 m lower, which fades out at 23 m; checkRoad
  // demands at least 0.1 m under the road.
  y -= 0.4f * (1 - smoothstep01((d - 9) / 14));
  // The tests on d only spare the noise where its weight would be zero.
  if (d > 10) y += 1.6f * (tools::valueNoise(x / 17, z / 17, seed_) - 0.5f) * smoothstep01((d - 10) / 30);
  if (d > 9) y += 44 * (tools::fbm(x / 170, z / 170, 4, seed_ + 1) - 0.46f) * smoothstep01((d - 9) / 150);
  if (d > 40) y += 210 * (tools::fbm(x / 560, z / 560, 4, seed_ + 2) - 0.42f) * smoothstep01((d - 40) / 560);
  if (d > 450) {
    const auto [mx, mz] = folded(x, z);
    const float high =
        tools::ridges(mx / 2700, mz / 2700, 5, seed_ + 3) * smoothstep01((d - 450) / mountainsWithin_);
    // Buttresses with gullies between them: the higher, the deeper.
    y += high * (1150 + 330 * (tools::ridges(mx / 460, mz / 460, 3, seed_ + 13) - 0.4f));
  }
  ground.height = y;
  for (const auto& feature : features_) feature->shape(x, z, ground);
  return ground;
}

pv::float3 Land::normal(double x, double z, double reach) const {
  // Three places around the point: one fewer than in a cross.
  const auto r = static_cast<float>(reach);
  // The places are 120 degrees apart on a circle. b and c lie sqrt(3) * reach from each other, and
  // a lies 1.5 * reach from the middle between them; these are the two divisors below.
  const float a = height(x, z - reach), b = height(x - 0.8660254 * reach, z + 0.5 * reach);
  const float c = height(x + 0.8660254 * reach, z + 0.5 * reach);
  return pv::normalize({(b - c) / (1.7320508f * r), 1, (a - (b + c) * 0.5f) / (1.5f * r)});
}

float Land::wood(double x, double z) const {
  const float n =
      0.75f * tools::fbm(x / 260, z / 260, 3, seed_ + 4) + 0.25f * tools::fbm(x / 70, z / 70, 3, seed_ + 5);
  float share = pv::smoothstep01((n - 0.40f) / 0.10f);
  for (const pv::double3& alp : alps_)
    share *= pv::smoothstep01((static_cast<float>(std::hypot(x - alp.x, z - alp.z)) - 100) / 60);
  // Leaves before the height is worked out; a treeline above 1e5 counts as none.
  if (share <= 0 || treeline_ > 1e5f) return share;
  // The last trees stand where the wood is thickest.
  return share * pv::smoothstep01((treeline_ + 300 * (n - 0.5f) - height(x, z)) / 90);
}

void checkRoad(const Preset& preset, const Land& land) {
  const auto& points = preset.road.points;
  const auto refuse = [&](std::size_t i, const char* what) {
    throw std::runtime_error(pv::formatString("%s: at %d m (x %.0f, z %.0f) %s", preset.id.c_str(),
                                              static_cast<int>(i), points[i].x, points[i].z, what));
  };
  const std::size_t count = points.size();
  // Every fourth point is tested, in the middle and 3.2 m to either side; (t.y, -t.x) is the
  // direction turned by a right angle.
  for (std::size_t i = 0; i < count; i += 4) {
    const pv::double2 t = preset.road.direction(i);
    for (const double side : {-3.2, 0.0, 3.2}) {
      if (land.height(points[i].x + t.y * side, points[i].z - t.x * side) > points[i].y - 0.1) {
        refuse(i, "the ground rises above the road");
      }
    }
    // Points less than 160 apart along the road are near each other anyway, so they are not
    // compared.
    for (std::size_t j = i + 160; j < count; j += 4) {
      // On a closed road they also meet over the seam: of 2000 points, 40 and 1960 are only 80
      // apart.
      if (preset.road.closed && i + count - j < 160) continue;
      if (std::hypot(points[i].x - points[j].x, points[i].z - points[j].z) < 40)
        refuse(i, "the road comes too close to itself");
    }
  }
}

}  // namespace worldgen
