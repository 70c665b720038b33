#include "worldgen/features/stream.h"

#include <algorithm>
#include <cmath>

namespace worldgen {
namespace {
constexpr double step = 4, reach = 380;
constexpr float deepest = 0.55f, underRoad = 3.8f, bankSlope = 0.6f, widest = 40;
}  // namespace

Stream::Stream(const Road& road, std::size_t crossing, const std::function<float(double, double)>& natural) {
  const pv::double3 bridge = road.points[crossing];
  const pv::double2 t = road.direction(crossing);
  for (double s = -reach; s <= reach; s += step) {
    const double away = pv::smoothstep01(static_cast<float>((std::abs(s) - 16) / 60));
    const double bend = away * (13 * std::sin(s / 31) + 7 * std::sin(s / 13 + 1));
    const double x = bridge.x - t.y * s + t.x * bend, z = bridge.z + t.x * s + t.y * bend;
    course_.push_back({x, z, natural(x, z) - 1});
  }
  if (course_.front().level < course_.back().level) std::ranges::reverse(course_);

  // Never uphill, and low enough for the bridge. Upstream of it the valley deepens little by little.
  const std::size_t middle = course_.size() / 2;
  course_[middle].level = std::min(course_[middle].level, static_cast<float>(bridge.y) - underRoad);
  for (std::size_t i = 1; i < course_.size(); ++i)
    course_[i].level = std::min(course_[i].level, course_[i - 1].level - 0.02f);
  for (std::size_t i = course_.size() - 1; i-- > 0;)
    course_[i].level = std::min(course_[i].level, course_[i + 1].level + 0.4f);

  extent_ = {course_[0].x, course_[0].x, course_[0].z, course_[0].z};
  for (const Point& p : course_) {
    extent_.left = std::min(extent_.left, p.x), extent_.right = std::max(extent_.right, p.x);
    extent_.top = std::min(extent_.top, p.z), extent_.bottom = std::max(extent_.bottom, p.z);
  }
}

Stream::Nearest Stream::nearest(double x, double z) const {
  const double outside = std::max({extent_.left - x, x - extent_.right, extent_.top - z, z - extent_.bottom});
  if (outside > widest) return {static_cast<float>(outside), 0};
  double best = 1e12;
  float level = 0;
  for (std::size_t i = 0; i + 1 < course_.size(); ++i) {
    const Point &a = course_[i], &b = course_[i + 1];
    const double dx = b.x - a.x, dz = b.z - a.z;
    const double share = std::clamp(((x - a.x) * dx + (z - a.z) * dz) / (dx * dx + dz * dz), 0.0, 1.0);
    const double px = a.x + dx * share - x, pz = a.z + dz * share - z;
    if (px * px + pz * pz >= best) continue;
    best = px * px + pz * pz;
    level = pv::mix(a.level, b.level, static_cast<float>(share));
  }
  return {static_cast<float>(std::sqrt(best)), level};
}

float Stream::distance(double x, double z) const {
  return nearest(x, z).distance;
}

void Stream::shape(double x, double z, Ground& ground) const {
  const auto [away, level] = nearest(x, z);
  if (away > widest) return;
  ground.shore = halfWidth - away, ground.waterLevel = level;
  if (away < halfWidth) {
    const float across = away / halfWidth;
    ground.height = level - deepest * (1 - across * across);
    return;
  }
  const float beyond = away - halfWidth;
  ground.height = std::min(ground.height, level + bankSlope * beyond);
  // On a slope the lower bank holds the water back.
  if (beyond < 6)
    ground.height = std::max(ground.height, level + std::min(0.6f * beyond, 0.5f - 0.25f * beyond));
}

void Stream::write(const Preset& preset, tools::PackWriter& pack) const {
  std::vector<float> positions, normals, uvs, flows, water;
  std::vector<std::uint32_t> indices;
  constexpr int columns = 7;
  for (std::size_t i = 0; i < course_.size(); ++i) {
    const Point &before = course_[i > 0 ? i - 1 : 0], &after = course_[std::min(i + 1, course_.size() - 1)];
    const double dx = after.x - before.x, dz = after.z - before.z, length = std::hypot(dx, dz);
    const float fall = (before.level - after.level) / static_cast<float>(length);
    const pv::float3 up =
        pv::normalize({static_cast<float>(fall * dx / length), 1, static_cast<float>(fall * dz / length)});
    for (int c = 0; c < columns; ++c) {
      const double across = 1.1 * (c - columns / 2);
      const float depth = deepest * (1 - static_cast<float>(across * across) / (halfWidth * halfWidth));
      positions.insert(positions.end(),
                       {static_cast<float>(course_[i].x - dz / length * across + preset.shift),
                        course_[i].level + static_cast<float>(preset.lift),
                        static_cast<float>(course_[i].z + dx / length * across + preset.shift)});
      normals.insert(normals.end(), {up.x, up.y, up.z});
      uvs.insert(uvs.end(), {static_cast<float>(across), static_cast<float>(static_cast<double>(i) * step)});
      flows.insert(flows.end(), {0, 1.2f + 8 * fall});
      water.insert(water.end(), {std::max(depth, 0.0f), halfWidth - static_cast<float>(std::abs(across)),
                                 pv::clamp01((fall - 0.02f) * 12), 1});
      if (i == 0 || c == 0) continue;
      const auto d = static_cast<std::uint32_t>(positions.size() / 3 - 1), b = d - columns;
      indices.insert(indices.end(), {b - 1, b, d - 1, d - 1, b, d});
    }
  }
  const pv::Json mesh = pv::Json::object().set("i", 0).set("kind", "river").set("body", "stream");
  pack.addJson(
      "water/meta",
      pv::Json::object().set("version", 1).set("style", "river").set("meshes", pv::Json::array().push(mesh)));
  pack.add("water/0/position", positions);
  pack.add("water/0/normal", normals);
  pack.add("water/0/uv", uvs);
  pack.add("water/0/flow", flows);
  pack.add("water/0/water", water);
  pack.add("water/0/index", indices);
}

}  // namespace worldgen
