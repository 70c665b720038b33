#include "worldgen/view.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "pv/base/parallel.h"
#include "shared/noise.h"
#include "worldgen/cover.h"
#include "worldgen/road_mesh.h"
#include "worldgen/sprites.h"

namespace worldgen {
namespace {
using pv::float3;
using pv::mix;
using pv::smoothstep01;

const float3 sunDirection = pv::normalize({0.45f, 0.62f, 0.55f});
constexpr float3 haze = {0.60f, 0.70f, 0.84f}, zenith = {0.16f, 0.33f, 0.66f},
                 sunlight = {1.55f, 1.45f, 1.25f}, skylight = {0.42f, 0.55f, 0.78f};
constexpr double farthest = 9500;

float3 sky(double dx, double up, double dz) {
  const float height = pv::clamp01(static_cast<float>(up) * 2.1f);
  float3 colour = mix(haze * 1.12f, zenith, std::pow(height, 0.6f));
  const float cloud = tools::fbm(dx / (up + 0.12) * 1.3 + 4, dz / (up + 0.12) * 1.3, 5, 77);
  const float cover = smoothstep01((cloud - 0.50f) / 0.22f) * smoothstep01(static_cast<float>(up) * 9);
  return mix(colour,
             float3{1.05f, 1.05f, 1.06f} - float3{0.25f, 0.22f, 0.16f} * smoothstep01((cloud - 0.62f) * 5),
             cover * 0.8f);
}

float3 throughAir(float3 colour, float distance) {
  return mix(haze, colour, std::exp(-std::pow(distance * 0.00017f, 1.25f)));
}

float3 groundColour(const Land& land, double x, double z, const Ground& ground, float distance) {
  const double reach = std::max(1.0, distance * 0.004);
  const float3 normal = land.normal(x, z, reach);
  const float wood = land.wood(x, z);
  float3 colour = coverAt(land, x, z, ground, std::hypot(normal.x, normal.z) / normal.y, wood).colour;
  const float d = ground.road.distance;
  if (distance < 260) colour = colour * (0.72f + 0.56f * tools::valueNoise(x * 2.3, z * 2.3, 91));
  // Far woods are lumpy.
  if (distance > 500 && d > 15)
    colour = colour * (1 + 0.5f * wood * (tools::valueNoise(x / 11, z / 11, 90) - 0.5f));
  const float3 asphalt = float3{0.155f, 0.155f, 0.160f} * (0.9f + 0.2f * tools::valueNoise(x * 3, z * 3, 92));
  colour = mix(float3{0.235f, 0.205f, 0.145f}, colour, smoothstep01((d - roadHalfWidth) / 1.6f));
  colour = mix(asphalt, colour, smoothstep01((d - roadHalfWidth) * 4 + 0.5f));
  const bool edge = std::abs(d - 2.9f) < 0.08f + distance * 0.0006f;
  if (edge && distance < 700) colour = mix(colour, float3{0.75f, 0.75f, 0.73f}, 0.75f);
  const float lit = std::max(0.0f, pv::dot(normal, sunDirection));
  return colour * (sunlight * lit + skylight * (0.5f + 0.5f * normal.y));
}

// What has been painted so far, one column after the other.
struct Canvas {
  int width, height;
  std::vector<float3> colour;
  std::vector<float> depth;
  std::vector<std::uint8_t> water;

  Canvas(int w, int h)
      : width(w),
        height(h),
        colour(static_cast<std::size_t>(w * h)),
        depth(colour.size(), 1e9f),
        water(colour.size()) {}
  std::size_t at(int x, int y) const { return static_cast<std::size_t>(y * width + x); }
};

struct Camera {
  const ViewPoint& from;
  double focal, middleX, horizon;  // pixels
  double sinTurn, cosTurn;

  Camera(const ViewPoint& view, int width, int height)
      : from(view),
        focal(width * 0.86),
        middleX(width * 0.5),
        horizon(height * 0.5 + std::tan(view.pitch) * focal),
        sinTurn(std::sin(view.turn)),
        cosTurn(std::cos(view.turn)) {}
  // Along the ray of a column, a metre ahead.
  pv::double2 ray(double column) const {
    const double side = (column - middleX) / focal;
    return {sinTurn + cosTurn * side, -cosTurn + sinTurn * side};
  }
};

void paintColumn(const Land& land, const Camera& camera, Canvas& canvas, int column) {
  const pv::double2 ray = camera.ray(column + 0.5);
  const double stretch = std::hypot(ray.x, ray.y);
  int top = canvas.height;  // rows from here on are painted
  double ahead = 2.5;
  while (ahead < farthest && top > 0) {
    const double x = camera.from.x + ray.x * ahead, z = camera.from.z + ray.y * ahead;
    const Ground ground = land.at(x, z);
    const bool wet = ground.shore > 0;
    const double high = wet ? ground.waterLevel : ground.height + (ground.road.distance < 4 ? 0.35 : 0);
    const int row = std::max(
        0, static_cast<int>(std::ceil(camera.horizon - (high - camera.from.y) / ahead * camera.focal)));
    if (row < top) {
      const auto distance = static_cast<float>(ahead * stretch);
      const float3 colour = wet ? float3{} : throughAir(groundColour(land, x, z, ground, distance), distance);
      for (int y = row; y < top; ++y) {
        const std::size_t at = canvas.at(column, y);
        canvas.colour[at] = colour, canvas.depth[at] = static_cast<float>(ahead), canvas.water[at] = wet;
      }
      top = row;
    }
    ahead += std::max(0.12, ahead * 0.0065);
  }
  for (int y = 0; y < top; ++y) {
    const double up = (camera.horizon - y) / camera.focal / stretch;
    canvas.colour[canvas.at(column, y)] = sky(ray.x / stretch, up, ray.y / stretch);
  }
}

struct Standing {
  double ahead, column, foot, pixels;
  const Sprite* sprite;
  float tint;
  bool flip;
};

void paintTree(Canvas& canvas, const Standing& tree) {
  const double wide = tree.pixels * tree.sprite->metresWide() / tree.sprite->metresHigh();
  const int left = std::max(0, static_cast<int>(tree.column - wide / 2));
  const int right = std::min(canvas.width - 1, static_cast<int>(tree.column + wide / 2));
  const int top = std::max(0, static_cast<int>(tree.foot - tree.pixels));
  const int bottom = std::min(canvas.height - 1, static_cast<int>(tree.foot));
  for (int y = top; y <= bottom; ++y) {
    for (int x = left; x <= right; ++x) {
      const std::size_t at = canvas.at(x, y);
      if (canvas.depth[at] < tree.ahead * 0.985 - 1) continue;
      const auto u = static_cast<float>((x + 0.5 - tree.column) / wide + 0.5);
      const auto v = static_cast<float>((tree.foot - y) / tree.pixels);
      const pv::float4 p = tree.sprite->at(tree.flip ? 1 - u : u, v, static_cast<float>(tree.pixels));
      if (p.w < 0.02f) continue;
      const float3 lit =
          float3{p.x, p.y, p.z} * ((sunlight * 0.62f + skylight * 0.6f) * tree.tint * (0.72f + 0.42f * v));
      const float3 seen = throughAir(lit * (1 / p.w), static_cast<float>(tree.ahead));
      canvas.colour[at] = mix(canvas.colour[at], seen, p.w);
      if (p.w > 0.5f) canvas.water[at] = 0;
    }
  }
}

void paintTrees(const Land& land, const std::vector<PlanRow>& rows, const std::vector<std::string>& names,
                const Camera& camera, Canvas& canvas) {
  std::vector<Sprite> sprites;
  for (const std::string& name : names) sprites.emplace_back(name);
  std::vector<Standing> trees;
  const auto add = [&](double x, double y, double z, float scale, std::size_t kind, float tint, bool flip) {
    const double dx = x - camera.from.x, dz = z - camera.from.z;
    const double ahead = dx * camera.sinTurn - dz * camera.cosTurn;
    if (ahead < 9 || ahead > 3600) return;
    const double side = dx * camera.cosTurn + dz * camera.sinTurn;
    const double column = camera.middleX + side / ahead * camera.focal;
    const double pixels = sprites[kind].metresHigh() * scale / ahead * camera.focal;
    if (column < -pixels || column > canvas.width + pixels) return;
    trees.push_back({ahead, column, camera.horizon - (y - camera.from.y) / ahead * camera.focal, pixels,
                     &sprites[kind], tint, flip});
  };
  for (const PlanRow& row : rows) add(row.x, row.y, row.z, row.scale, row.kind, row.tint, row.flip);
  // Further woods, thinner the further they are.
  for (int ring = 0; ring < 3; ++ring) {
    const double reach = 1200 * (ring + 1), cell = 13 + 9 * ring;
    for (double z = -reach; z < reach; z += cell) {
      for (double x = -reach; x < reach; x += cell) {
        const int i = static_cast<int>(x), j = static_cast<int>(z);
        const double px = camera.from.x + x + cell * tools::hashUnit(i, j, 14),
                     pz = camera.from.z + z + cell * tools::hashUnit(i, j, 15);
        const double ahead = x * camera.sinTurn - z * camera.cosTurn;
        if (ahead < 40 || std::hypot(x, z) < reach - 1200 || std::hypot(x, z) > reach) continue;
        if (std::abs(x * camera.cosTurn + z * camera.sinTurn) > ahead * 0.62) continue;
        if (land.roadDistance(px, pz) < 395 || land.wood(px, pz) < 0.5f) continue;
        const Ground ground = land.at(px, pz);
        const float above = ground.height - ground.road.wide;
        if (ground.shore > -4 || above > 560) continue;
        const float chance = tools::hashUnit(static_cast<int>(px), static_cast<int>(pz), 3);
        const std::size_t kind = land.aboveValley(ground.height) + 160 * (chance - 0.5f) > 170
                                     ? 5 + static_cast<std::size_t>(chance * 1.99f)
                                     : static_cast<std::size_t>(chance * 2.99f);
        add(px, ground.height, pz, 0.8f + 0.35f * chance, kind, 0.8f + 0.3f * chance, chance > 0.5f);
      }
    }
  }
  std::stable_sort(trees.begin(), trees.end(),
                   [](const Standing& a, const Standing& b) { return a.ahead > b.ahead; });
  for (const Standing& tree : trees) paintTree(canvas, tree);
}

// Water shows what stands beyond it, upside down and ruffled.
void paintWater(const Camera& camera, Canvas& canvas) {
  for (int x = 0; x < canvas.width; ++x) {
    int shore = -1;
    for (int y = 0; y < canvas.height; ++y) {
      const std::size_t at = canvas.at(x, y);
      if (!canvas.water[at]) continue;
      if (shore < 0) shore = y;
      const float distance = canvas.depth[at];
      const double wave = tools::fbm(x * 0.012 + distance * 0.02, 900.0 / (1 + distance * 0.05), 3, 8) - 0.5;
      const int row =
          std::clamp(static_cast<int>(2 * shore - y + wave * (y - shore) * 0.5), 0, canvas.height - 1);
      const double down = (y - camera.horizon) / camera.focal;
      const float mirror = 0.30f + 0.58f * static_cast<float>(std::exp(-6 * down));
      const float3 deep =
          mix(float3{0.035f, 0.120f, 0.140f}, float3{0.10f, 0.24f, 0.23f}, pv::clamp01(1.4f - distance / 40));
      const std::size_t from = canvas.at(x, row);
      const float3 seen = canvas.water[from] ? haze : canvas.colour[from];
      canvas.colour[at] = throughAir(mix(deep, seen, mirror), distance * 0.4f);
    }
  }
}

float tone(float v) {
  v *= 0.92f;
  const float mapped = pv::clamp01(v * (2.51f * v + 0.03f) / (v * (2.43f * v + 0.59f) + 0.14f));
  return std::pow(mapped, 1 / 2.2f);
}
}  // namespace

ViewPoint viewFromRoad(const Preset& preset, const Land& land) {
  const Road& road = preset.road;
  const std::size_t at = std::min(preset.viewAt, road.points.size() - 1);
  const pv::double2 t = road.direction(at);
  ViewPoint view;
  view.x = road.points[at].x - t.y * preset.viewRight, view.z = road.points[at].z + t.x * preset.viewRight;
  view.y = std::max<double>(land.height(view.x, view.z), road.points[at].y) + preset.viewUp;
  view.turn = std::atan2(t.x, -t.y) + preset.viewTurn;
  view.pitch = preset.viewPitch;
  return view;
}

tools::Painter paintView(const Land& land, const std::vector<PlanRow>& trees,
                         const std::vector<std::string>& names, const ViewPoint& from, int width,
                         int height) {
  const Camera camera(from, width, height);
  Canvas canvas(width, height);
  pv::parallelFor(width, [&](int column) { paintColumn(land, camera, canvas, column); });
  paintTrees(land, trees, names, camera, canvas);
  paintWater(camera, canvas);
  tools::Painter picture(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const float3 c = canvas.colour[canvas.at(x, y)];
      picture.blend(x, y, {tone(c.x), tone(c.y), tone(c.z)}, 1);
    }
  }
  return picture;
}

}  // namespace worldgen
