#include "worldgen/features/stream.h"

#include <algorithm>
#include <cmath>

#include "shared/noise.h"

namespace worldgen {
namespace {
constexpr double step = 4, reach = 380;
constexpr float deepest = 0.55f, underRoad = 2.6f, bankSlope = 0.48f, widest = 62;
// Points from the bridge up to where the brook comes out of the wood, and how far up it hurries down over ledges.
constexpr std::size_t rapidsAbove = 14, rapids = 12;
constexpr float terraceHeight = 12;
}  // namespace

Stream::Stream(const Road& road, std::size_t crossing, const std::function<float(double, double)>& natural)
    : bridge_(road.points[crossing]) {
  const pv::double3 bridge = bridge_;
  const pv::double2 t = road.direction(crossing);
  ahead_ = t;
  upstream_ = {-t.y, t.x};
  if (natural(bridge.x - t.y * reach, bridge.z + t.x * reach) <
      natural(bridge.x + t.y * reach, bridge.z - t.x * reach))
    upstream_ = {t.y, -t.x};
  for (double s = reach; s >= -reach; s -= step) {
    const double along = bendAt(s);
    const double x = bridge.x + upstream_.x * s + t.x * along, z = bridge.z + upstream_.y * s + t.y * along;
    course_.push_back({x, z, natural(x, z) + terrace(x, z) - 1});
  }

  // Never uphill, and low enough for the bridge. Upstream of it the valley deepens little by little.
  const std::size_t middle = course_.size() / 2;
  course_[middle].level = std::min(course_[middle].level, static_cast<float>(bridge.y) - underRoad);
  for (std::size_t i = 1; i < course_.size(); ++i)
    course_[i].level = std::min(course_[i].level, course_[i - 1].level - 0.02f);
  // Above the meadow ledges take turns with pools.
  const std::size_t lowest = middle - rapidsAbove;
  for (std::size_t i = course_.size() - 1; i-- > 0;) {
    const bool hurries = i < lowest && i + rapids >= lowest;
    const float rise = !hurries                ? 0.4f
                       : (lowest - i) % 2 == 1 ? 1.35f + 0.5f * std::sin(1.9f * static_cast<float>(i))
                                               : 0.25f;
    course_[i].level = std::min(course_[i].level, course_[i + 1].level + rise);
    course_[i].wild = hurries ? 1.0f : 0.0f;
  }

  extent_ = {course_[0].x, course_[0].x, course_[0].z, course_[0].z};
  for (const Point& p : course_) {
    extent_.left = std::min(extent_.left, p.x), extent_.right = std::max(extent_.right, p.x);
    extent_.top = std::min(extent_.top, p.z), extent_.bottom = std::max(extent_.bottom, p.z);
  }
}

// How far along the road it has got, so far up or down its valley. It comes towards riders and leaves behind them: right
// under a bridge nobody sees a stream.
double Stream::bendAt(double up) {
  const auto away = static_cast<float>(std::abs(up));
  // Up there it runs on away from them, so that they see it come down.
  return std::copysign(72 * pv::smoothstep01((away - 9) / 52), up) + std::clamp(1.1 * (up - 50), 0.0, 75.0) +
         pv::smoothstep01((away - 60) / 60) * (13 * std::sin(up / 31) + 7 * std::sin(up / 13 + 1));
}

// The land that the stream comes from lies higher: it hurries down from there.
float Stream::terrace(double x, double z) const {
  const double dx = x - bridge_.x, dz = z - bridge_.z;
  const double up = dx * upstream_.x + dz * upstream_.y,
               beside = std::abs(dx * ahead_.x + dz * ahead_.y - bendAt(up));
  const double edge = rapidsAbove * step;
  if (up < edge - 40 || up > 800 || beside > 260) return 0;
  const double slope = rapids * step + 0.3 * beside;
  return terraceHeight * pv::smoothstep01(static_cast<float>((up - edge + 8) / slope)) *
         (1 - pv::smoothstep01(static_cast<float>((beside - 70) / 180))) *
         (1 - pv::smoothstep01(static_cast<float>((up - 400) / 330)));
}

Stream::Nearest Stream::nearest(double x, double z) const {
  const double outside = std::max({extent_.left - x, x - extent_.right, extent_.top - z, z - extent_.bottom});
  if (outside > widest) return {static_cast<float>(outside), 0, 0, 0};
  constexpr double runsOut = 60;
  double best = 1e12, toEnd = 0;
  float level = 0, wild = 0;
  for (std::size_t i = 0; i + 1 < course_.size(); ++i) {
    const Point &a = course_[i], &b = course_[i + 1];
    const double dx = b.x - a.x, dz = b.z - a.z;
    const double share = std::clamp(((x - a.x) * dx + (z - a.z) * dz) / (dx * dx + dz * dz), 0.0, 1.0);
    const double px = a.x + dx * share - x, pz = a.z + dz * share - z;
    if (px * px + pz * pz >= best) continue;
    best = px * px + pz * pz;
    const double along = static_cast<double>(i) + share, all = static_cast<double>(course_.size() - 1);
    toEnd = step * std::min(along, all - along);
    level = levelBetween(a, b, static_cast<float>(share));
    wild = pv::mix(a.wild, b.wild, static_cast<float>(share));
  }
  return {static_cast<float>(std::sqrt(best)), level, wild,
          pv::smoothstep01(static_cast<float>(toEnd / runsOut))};
}

// Where it hurries it falls over ledges.
float Stream::levelBetween(const Point& a, const Point& b, float share) {
  if (a.wild > 0 && a.level - b.level > 0.8f) share = pv::smoothstep01((share - 0.3f) / 0.4f);
  return pv::mix(a.level, b.level, share);
}

std::vector<pv::double2> Stream::wildWater() const {
  std::vector<pv::double2> places;
  for (std::size_t i = 1; i < course_.size(); ++i) {  // and below the last ledge
    if (course_[i - 1].wild > 0) places.push_back({course_[i].x, course_[i].z});
  }
  return places;
}

float Stream::distance(double x, double z) const {
  return nearest(x, z).distance;
}

void Stream::shape(double x, double z, Ground& ground) const {
  ground.height += terrace(x, z);
  const auto [away, level, wild, cut] = nearest(x, z);
  if (away > widest) return;
  ground.shore = halfWidth - away, ground.waterLevel = level;
  float valley = 0;
  if (away < halfWidth) {
    const float across = away / halfWidth;
    valley = level - deepest * (1 - across * across);
  } else {
    // A flat meadow lies beside it, down to which one sees from the road; that stands on a dam.
    const float beyond = away - halfWidth,
                dam = ground.road.near - 0.5f - 0.42f * (ground.road.distance - 8.5f),
                meadow = level + 0.45f + (0.045f + 0.4f * wild) * beyond;
    valley = std::min({ground.height, level + bankSlope * beyond, std::max(meadow, dam)});
    valley = pv::mix(valley, ground.height, pv::smoothstep01((beyond - 14) / (widest - halfWidth - 14)));
    // On a slope the lower bank holds the water back.
    if (beyond < 6) valley = std::max(valley, level + std::min(0.6f * beyond, 0.5f - 0.25f * beyond));
  }
  ground.height = pv::mix(ground.height, valley, cut);
  // Below a footway the ground lies so deep that no grass grows through it.
  const double dx = x - bridge_.x, dz = z - bridge_.z;
  if (away > halfWidth && ground.road.distance < 5.7f &&
      std::abs(dx * ahead_.x + dz * ahead_.y) < bridgeHalfSpan + 1)
    ground.height -= 0.9f;
}

// Vertices of water with all that its shader wants to know.
struct Stream::Mesh {
  static constexpr float river = 1;  // number of the shader
  std::vector<float> positions = {}, normals = {}, uvs = {}, flows = {}, water = {};
  std::vector<std::uint32_t> indices = {};

  std::uint32_t add(const Preset& preset, pv::double3 p, pv::float3 normal, pv::float2 uv, float speed,
                    float depth, float shore, float white) {
    positions.insert(positions.end(),
                     {static_cast<float>(p.x + preset.shift), static_cast<float>(p.y + preset.lift),
                      static_cast<float>(p.z + preset.shift)});
    normals.insert(normals.end(), {normal.x, normal.y, normal.z});
    uvs.insert(uvs.end(), {uv.x, uv.y});
    flows.insert(flows.end(), {0, speed});
    water.insert(water.end(), {depth, shore, white, river});
    return static_cast<std::uint32_t>(positions.size() / 3 - 1);
  }
  void quad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
    indices.insert(indices.end(), {a, b, c, c, b, d});
  }
  void write(tools::PackWriter& pack) const {
    const std::string name = "water/0";
    pack.add(name + "/position", positions);
    pack.add(name + "/normal", normals);
    pack.add(name + "/uv", uvs);
    pack.add(name + "/flow", flows);
    pack.add(name + "/water", water);
    pack.add(name + "/index", indices);
  }
};

void Stream::write(const Preset& preset, tools::PackWriter& pack) const {
  std::vector<Point> course;
  for (std::size_t i = 0; i + 1 < course_.size(); ++i) {
    const Point &a = course_[i], &b = course_[i + 1];
    const int parts = a.wild > 0 ? 6 : 1;
    for (int part = 0; part < parts; ++part) {
      const double share = static_cast<double>(part) / parts;
      course.push_back({a.x + (b.x - a.x) * share, a.z + (b.z - a.z) * share,
                        levelBetween(a, b, static_cast<float>(share)), a.wild});
    }
  }
  Mesh mesh;
  constexpr int columns = 7;
  double run = 0;  // metres from its first point
  float white = 0;
  for (std::size_t i = 0; i < course.size(); ++i) {
    const Point& before = course[i > 0 ? i - 1 : i];
    const Point& after = course[i + 1 < course.size() ? i + 1 : i];
    const double way = std::hypot(course[i].x - before.x, course[i].z - before.z);
    run += way;
    const double dx = after.x - before.x, dz = after.z - before.z, length = std::hypot(dx, dz);
    const float fall = (before.level - after.level) / static_cast<float>(length);
    const pv::float3 up =
        pv::normalize({static_cast<float>(fall * dx / length), 1, static_cast<float>(fall * dz / length)});
    // White where it is steep, and some metres further on.
    white = std::max(pv::clamp01((fall - 0.02f) * 12), white * static_cast<float>(std::exp(-way / 4)));
    for (int c = 0; c < columns; ++c) {
      const double across = 0.44 * halfWidth * (c - columns / 2);
      // No ledge is straight: here the water falls sooner, there later.
      const double ragged =
          course[i].wild * 2.4 * (tools::valueNoise(across / 1.1, run / 5, preset.seed + 90) - 0.5);
      const float depth = deepest * (1 - static_cast<float>(across * across) / (halfWidth * halfWidth));
      const std::uint32_t d =
          mesh.add(preset,
                   {course[i].x + (dx * ragged - dz * across) / length, course[i].level,
                    course[i].z + (dz * ragged + dx * across) / length},
                   up, {static_cast<float>(across), static_cast<float>(run)}, std::min(1.2f + 8 * fall, 4.0f),
                   std::max(depth, 0.0f), halfWidth - static_cast<float>(std::abs(across)), white);
      if (i > 0 && c > 0) mesh.quad(d - columns - 1, d - columns, d - 1, d);
    }
  }
  mesh.write(pack);
  // A clear brook: one sees its bed, and it is darker than its banks.
  const auto colour = [](double r, double g, double b) { return pv::Json::array().push(r).push(g).push(b); };
  const pv::Json palette = pv::Json::object()
                               .set("style", "river")
                               .set("shallow", colour(0.070, 0.090, 0.062))
                               .set("deep", colour(0.016, 0.036, 0.034))
                               .set("bed", 0.62)
                               .set("normalScale", 0.32);
  pack.addJson(
      "water/meta",
      pv::Json::object()
          .set("version", 1)
          .set("style", "river")
          .set("palette", palette)
          .set("meshes", pv::Json::array().push(
                             pv::Json::object().set("i", 0).set("kind", "river").set("body", "stream"))));
}

}  // namespace worldgen
