#include "worldgen/features/stream.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace worldgen {
namespace {
constexpr double step = 4, reach = 380;
constexpr float deepest = 0.55f, underRoad = 2.6f, bankSlope = 0.48f, widest = 62;
constexpr std::size_t fallAbove = 16;  // points from the bridge up to the fall
constexpr float highestFall = 8, terraceHeight = 11.5f;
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
  fall_ = middle - fallAbove;
  for (std::size_t i = course_.size() - 1; i-- > 0;)
    course_[i].level = std::min(course_[i].level, course_[i + 1].level + (i == fall_ ? highestFall : 0.4f));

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
  return std::copysign(72 * pv::smoothstep01((away - 9) / 52), up) +
         pv::smoothstep01((away - 60) / 60) * (13 * std::sin(up / 31) + 7 * std::sin(up / 13 + 1));
}

// The land that the stream comes from lies higher, behind a step of rock: there it falls.
float Stream::terrace(double x, double z) const {
  const double dx = x - bridge_.x, dz = z - bridge_.z;
  const double up = dx * upstream_.x + dz * upstream_.y,
               beside = std::abs(dx * ahead_.x + dz * ahead_.y - bendAt(up));
  const double edge = fallAbove * step;
  if (up < edge - 40 || up > 800 || beside > 260) return 0;
  const double slope = 9 + 0.7 * beside;
  return terraceHeight * pv::smoothstep01(static_cast<float>((up - edge + 8) / slope)) *
         (1 - pv::smoothstep01(static_cast<float>((beside - 70) / 180))) *
         (1 - pv::smoothstep01(static_cast<float>((up - 400) / 330)));
}

Stream::Nearest Stream::nearest(double x, double z) const {
  const double outside = std::max({extent_.left - x, x - extent_.right, extent_.top - z, z - extent_.bottom});
  if (outside > widest) return {static_cast<float>(outside), 0, 0};
  constexpr double runsOut = 60;
  double best = 1e12, toEnd = 0;
  float level = 0;
  for (std::size_t i = 0; i + 1 < course_.size(); ++i) {
    const Point &a = course_[i], &b = course_[i + 1];
    const double dx = b.x - a.x, dz = b.z - a.z;
    const double share = std::clamp(((x - a.x) * dx + (z - a.z) * dz) / (dx * dx + dz * dz), 0.0, 1.0);
    const double px = a.x + dx * share - x, pz = a.z + dz * share - z;
    if (px * px + pz * pz >= best) continue;
    best = px * px + pz * pz;
    const double along = static_cast<double>(i) + share, all = static_cast<double>(course_.size() - 1);
    toEnd = step * std::min(along, all - along);
    // The water leaves the rock in the middle between two points and falls straight down.
    level =
        i == fall_ ? (share < 0.5 ? a.level : b.level) : pv::mix(a.level, b.level, static_cast<float>(share));
  }
  return {static_cast<float>(std::sqrt(best)), level, pv::smoothstep01(static_cast<float>(toEnd / runsOut))};
}

float Stream::distance(double x, double z) const {
  return nearest(x, z).distance;
}

void Stream::shape(double x, double z, Ground& ground) const {
  ground.height += terrace(x, z);
  const auto [away, level, cut] = nearest(x, z);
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
                meadow = level + 0.45f + 0.045f * beyond;
    valley = std::min({ground.height, level + bankSlope * beyond, std::max(meadow, dam)});
    valley = pv::mix(valley, ground.height, pv::smoothstep01((beyond - 14) / (widest - halfWidth - 14)));
    // On a slope the lower bank holds the water back.
    if (beyond < 6) valley = std::max(valley, level + std::min(0.6f * beyond, 0.5f - 0.25f * beyond));
  }
  ground.height = pv::mix(ground.height, valley, cut);
}

// Vertices of water with all that its shader wants to know.
struct Stream::Mesh {
  enum Kind : std::uint8_t { lake, river, sheet, mist };  // numbers of the shader
  Kind kind;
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
    water.insert(water.end(), {depth, shore, white, static_cast<float>(kind)});
    return static_cast<std::uint32_t>(positions.size() / 3 - 1);
  }
  void quad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d) {
    indices.insert(indices.end(), {a, b, c, c, b, d});
  }
  void write(int number, tools::PackWriter& pack) const {
    const std::string name = "water/" + std::to_string(number);
    pack.add(name + "/position", positions);
    pack.add(name + "/normal", normals);
    pack.add(name + "/uv", uvs);
    pack.add(name + "/flow", flows);
    pack.add(name + "/water", water);
    pack.add(name + "/index", indices);
  }
};

void Stream::write(const Preset& preset, tools::PackWriter& pack) const {
  Mesh mesh = {Mesh::river};
  constexpr int columns = 7;
  double run = 0;  // metres from its first point
  for (std::size_t i = 0; i < course_.size(); ++i) {
    if (i > 0) run += std::hypot(course_[i].x - course_[i - 1].x, course_[i].z - course_[i - 1].z);
    // Above and below the fall the surface goes on to the rock.
    const Point& before = course_[i > 0 && i != fall_ + 1 ? i - 1 : i];
    const Point& after = course_[i + 1 < course_.size() && i != fall_ ? i + 1 : i];
    const double dx = after.x - before.x, dz = after.z - before.z, length = std::hypot(dx, dz);
    const float fall = (before.level - after.level) / static_cast<float>(length);
    const pv::float3 up =
        pv::normalize({static_cast<float>(fall * dx / length), 1, static_cast<float>(fall * dz / length)});
    const double on = i == fall_ ? step / 2 : i == fall_ + 1 ? -step / 2 : 0;
    for (int c = 0; c < columns; ++c) {
      const double across = 0.44 * halfWidth * (c - columns / 2);
      const float depth = deepest * (1 - static_cast<float>(across * across) / (halfWidth * halfWidth));
      // White where it is steep, and in the pool below the fall.
      const float below = i > fall_ ? 1 - static_cast<float>(i - fall_ - 1) / 3 : 0;
      const std::uint32_t d =
          mesh.add(preset,
                   {course_[i].x + (dx * on - dz * across) / length, course_[i].level,
                    course_[i].z + (dz * on + dx * across) / length},
                   up, {static_cast<float>(across), static_cast<float>(run + on)}, 1.2f + 8 * fall,
                   std::max(depth, 0.0f), halfWidth - static_cast<float>(std::abs(across)),
                   std::max(pv::clamp01((fall - 0.02f) * 12), 0.8f * below));
      if (i > 0 && c > 0 && i != fall_ + 1) mesh.quad(d - columns - 1, d - columns, d - 1, d);
    }
  }
  mesh.write(0, pack);
  writeFall(preset, pack);
  pv::Json meshes = pv::Json::array();
  int number = 0;
  for (const char* kind : {"river", "fall", "mist"})
    meshes.push(pv::Json::object().set("i", number++).set("kind", kind).set("body", "stream"));
  // A clear brook: one sees its bed, and it is darker than its banks.
  const auto colour = [](double r, double g, double b) { return pv::Json::array().push(r).push(g).push(b); };
  const pv::Json palette = pv::Json::object()
                               .set("style", "river")
                               .set("shallow", colour(0.070, 0.090, 0.062))
                               .set("deep", colour(0.016, 0.036, 0.034))
                               .set("bed", 0.62)
                               .set("normalScale", 0.32);
  pack.addJson("water/meta", pv::Json::object()
                                 .set("version", 1)
                                 .set("style", "river")
                                 .set("palette", palette)
                                 .set("meshes", meshes));
}

// A sheet that bends over the edge, and pictures of mist one behind the other at its foot.
void Stream::writeFall(const Preset& preset, tools::PackWriter& pack) const {
  const Point &above = course_[fall_], &below = course_[fall_ + 1];
  const double length = std::hypot(below.x - above.x, below.z - above.z);
  const pv::double2 ahead = {(below.x - above.x) / length, (below.z - above.z) / length};
  const auto place = [&](double across, double on, double y) {
    return pv::double3{(above.x + below.x) / 2 + ahead.x * on - ahead.y * across, y,
                       (above.z + below.z) / 2 + ahead.y * on + ahead.x * across};
  };
  const float drop = above.level - below.level;
  const pv::float3 face = {static_cast<float>(ahead.x), 0, static_cast<float>(ahead.y)};
  Mesh sheet = {Mesh::sheet}, mist = {Mesh::mist};
  constexpr int rows = 9, columns = 5;
  constexpr double halfSheet = 1.9;
  for (int row = 0; row < rows; ++row) {
    const float share = static_cast<float>(row) / (rows - 1), fallen = share * drop;
    for (int c = 0; c < columns; ++c) {
      const double across = halfSheet * (2.0 * c / (columns - 1) - 1);
      // uv begins above the edge, where the sheet is still clear.
      const std::uint32_t d =
          sheet.add(preset, place(across, 0.15 + 0.5 * std::sqrt(fallen), above.level + 0.05 - fallen), face,
                    {static_cast<float>(across + halfSheet), 0.4f + fallen}, 4, 1,
                    static_cast<float>(halfSheet - std::abs(across)) + 0.3f, 1);
      if (row > 0 && c > 0) sheet.quad(d - columns - 1, d - columns, d - 1, d);
    }
  }
  constexpr double halfMist = 4.5;
  for (int picture = 0; picture < 5; ++picture) {
    std::uint32_t corners[4];
    for (int i = 0; i < 4; ++i) {
      const double side = i % 2 ? halfMist : -halfMist, up = i / 2 ? 1.3 * halfMist : -1.5;
      corners[i] = mist.add(preset, place(side, 0.9 + 1.2 * picture, below.level + up), face,
                            {static_cast<float>(i % 2), static_cast<float>(i / 2)}, 0, 1, 1, 1);
    }
    mist.quad(corners[0], corners[1], corners[2], corners[3]);
  }
  sheet.write(1, pack);
  mist.write(2, pack);
  std::printf("  a fall of %.1f m, %.0f m up the stream from the bridge\n", drop, fallAbove * step);
}

}  // namespace worldgen
