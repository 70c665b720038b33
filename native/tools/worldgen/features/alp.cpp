#include <cmath>
#include <string>

#include "shared/noise.h"
#include "worldgen/features/environment.h"
#include "worldgen/features/structures.h"

namespace worldgen {
namespace {
using pv::double3;

enum Kind : std::uint8_t { dryStone = 1, houseWall = 2, plain = 3 };

// Flat pieces with a colour (sRGB) and a kind, which the program paints stones or windows on.
struct Masonry {
  std::vector<float> positions, normals, loc;
  std::vector<std::uint8_t> colours;
  std::vector<std::uint16_t> indices;

  // Counter-clockwise from outside. width and height: of the face, in metres.
  void quad(const double3 (&corners)[4], Kind kind, pv::float3 colour, float width, float height) {
    const auto vector = [](double3 from, double3 to) {
      return pv::float3{static_cast<float>(to.x - from.x), static_cast<float>(to.y - from.y),
                        static_cast<float>(to.z - from.z)};
    };
    const pv::float3 n =
        pv::normalize(pv::cross(vector(corners[0], corners[1]), vector(corners[0], corners[2])));
    const auto first = static_cast<std::uint16_t>(positions.size() / 3);
    const float at[4][2] = {{0, 0}, {width, 0}, {width, height}, {0, height}};
    for (int i = 0; i < 4; ++i) {
      const double3 p = corners[i];
      positions.insert(positions.end(),
                       {static_cast<float>(p.x), static_cast<float>(p.y), static_cast<float>(p.z)});
      normals.insert(normals.end(), {n.x, n.y, n.z});
      loc.insert(loc.end(), {at[i][0], at[i][1]});
      for (const float v : {colour.x, colour.y, colour.z})
        colours.push_back(static_cast<std::uint8_t>(v * 255));
      colours.push_back(kind);
    }
    for (const int k : {0, 1, 2, 0, 2, 3}) indices.push_back(static_cast<std::uint16_t>(first + k));
  }

  void write(const Preset& preset, int number, tools::PackWriter& pack) {
    for (std::size_t i = 0; i < positions.size(); ++i)
      positions[i] += static_cast<float>(i % 3 == 1 ? preset.lift : preset.shift);
    const std::string name = "env/mesh/" + std::to_string(number);
    pack.add(name + "/position", positions);
    pack.add(name + "/normal", normals);
    pack.add(name + "/color", colours);
    pack.add(name + "/loc", loc);
    pack.add(name + "/index", indices);
  }
};

constexpr pv::float3 stone = {0.60f, 0.58f, 0.54f}, wood = {0.47f, 0.34f, 0.24f},
                     lime = {0.83f, 0.81f, 0.75f}, shingle = {0.38f, 0.34f, 0.31f};

// A wall of stones along the road, which follows the ground.
void addWall(const Preset& preset, const GroundMesh& surface, std::size_t from, std::size_t to, double side,
             Masonry& out) {
  constexpr std::size_t step = 4;
  constexpr double thick = 0.28, high = 0.85;
  const auto spot = [&](std::size_t i) {
    const double3 p = preset.road.points[i];
    const pv::double2 t = preset.road.direction(i);
    Spot place = {{p.x - t.y * side, 0, p.z + t.x * side}, {-t.y, t.x}};
    place.at.y = surface.height(place.at.x, place.at.z) - 0.15;
    return place;
  };
  for (std::size_t i = from; i + step <= to; i += step) {
    const Spot a = spot(i), b = spot(i + step);
    const auto length = static_cast<float>(step);
    const double3 faces[3][4] = {
        {a.point(-thick, 0, 0), b.point(-thick, 0, 0), b.point(-thick, high, 0), a.point(-thick, high, 0)},
        {b.point(thick, 0, 0), a.point(thick, 0, 0), a.point(thick, high, 0), b.point(thick, high, 0)},
        {a.point(-thick, high, 0), b.point(-thick, high, 0), b.point(thick, high, 0),
         a.point(thick, high, 0)}};
    for (const auto& face : faces) out.quad(face, dryStone, stone, length, high);
  }
}

// A hut whose ridge runs along the spot's x: a storey of stone, one of wood, a roof that juts out.
void addHut(const GroundMesh& surface, Spot spot, float halfLength, float halfWidth, Masonry& out) {
  double low = 1e9, high = -1e9;
  for (const double x : {-halfLength, halfLength}) {
    for (const double z : {-halfWidth, halfWidth}) {
      const double3 p = spot.point(x, 0, z);
      const double ground = surface.height(p.x, p.z);
      low = std::min(low, ground), high = std::max(high, ground);
    }
  }
  spot.at.y = high + 0.1;
  const double foot = low - high - 0.6, eaves = 4.6, ridge = eaves + 0.55 * halfWidth, jut = 0.8;
  const double corners[4][2] = {
      {-halfLength, halfWidth}, {halfLength, halfWidth}, {halfLength, -halfWidth}, {-halfLength, -halfWidth}};
  for (int i = 0; i < 4; ++i) {
    const auto& [x, z] = corners[i];
    const auto& [nextX, nextZ] = corners[(i + 1) % 4];
    const float width = 2 * (i % 2 ? halfWidth : halfLength);
    const auto storey = [&](double from, double to, Kind kind, pv::float3 colour) {
      const double3 wall[4] = {spot.point(x, from, z), spot.point(nextX, from, nextZ),
                               spot.point(nextX, to, nextZ), spot.point(x, to, z)};
      out.quad(wall, kind, colour, width, static_cast<float>(to - from));
    };
    storey(foot, 0, plain, stone);
    storey(0, 2.2, houseWall, lime);
    storey(2.2, eaves, houseWall, wood);
    if (i % 2 == 0) continue;
    // The gable, as a face whose upper corners meet.
    const double3 gable[4] = {spot.point(x, eaves, z), spot.point(nextX, eaves, nextZ),
                              spot.point(x, ridge, 0), spot.point(x, ridge, 0)};
    out.quad(gable, plain, wood, width, 1);
  }
  const double slope = (ridge - eaves) / halfWidth, edge = halfWidth + jut, end = halfLength + jut,
               lower = eaves - slope * jut;
  for (const double z : {edge, -edge}) {
    const double way = z > 0 ? 1 : -1;
    const double3 top[4] = {spot.point(-end * way, lower + 0.15, z), spot.point(end * way, lower + 0.15, z),
                            spot.point(end * way, ridge + 0.15, 0), spot.point(-end * way, ridge + 0.15, 0)};
    out.quad(top, plain, shingle, 2 * static_cast<float>(end), static_cast<float>(edge));
  }
}
}  // namespace

int addAlp(const Preset& preset, const GroundMesh& surface, tools::PackWriter& pack) {
  const auto& points = preset.road.points;
  int number = 0;
  for (const std::size_t at : preset.alpsAt) {
    if (at + 220 > points.size()) continue;
    Masonry walls, huts;
    addWall(preset, surface, at, at + 160, 7.4, walls);
    addWall(preset, surface, at + 40, at + 200, -7.4, walls);
    struct Hut {
      std::size_t along;
      double beside, turn;
      float halfLength, halfWidth;
    };
    for (const Hut& hut :
         {Hut{30, -21, 0.2, 5.5f, 4}, Hut{66, -33, 1.1, 6.5f, 4.5f}, Hut{128, 25, -0.4, 4.5f, 3.5f}}) {
      const double3 p = points[at + hut.along];
      const pv::double2 t = preset.road.direction(at + hut.along);
      const double c = std::cos(hut.turn), s = std::sin(hut.turn);
      addHut(surface,
             {{p.x - t.y * hut.beside, 0, p.z + t.x * hut.beside}, {t.x * c - t.y * s, t.x * s + t.y * c}},
             hut.halfLength, hut.halfWidth, huts);
    }
    walls.write(preset, number++, pack);
    huts.write(preset, number++, pack);
  }
  return number;
}

void strewBoulders(const Preset& preset, const Land& land, const GroundMesh& surface, Plan& rocks) {
  const Road& road = preset.road;
  tools::Random random(preset.seed + 90);
  constexpr std::size_t apart = 11;  // metres
  for (std::size_t at = 0; at + apart < road.points.size(); at += apart) {
    // Most lie where nothing else grows, and each brought smaller ones along.
    const bool high = road.points[at].y > preset.treeline - 150;
    if (!random.chance(high ? 0.75f : 0.12f)) continue;
    const double beside =
        (9 + (high ? 80 : 21) * std::pow(random.unit(), 1.6f)) * (random.chance(0.5f) ? 1 : -1);
    const pv::double2 t = road.direction(at);
    const double x = road.points[at].x - t.y * beside, z = road.points[at].z + t.x * beside;
    const float largest = 0.5f + 1.7f * random.unit() * random.unit();
    for (int number = 2 + random.below(high ? 7 : 4), i = 0; i < number; ++i) {
      const float turn = random.unit() * 6.2831853f, away = i == 0 ? 0 : largest * random.between(1, 6);
      PlanRow row;
      row.x = static_cast<float>(x + std::cos(turn) * away),
      row.z = static_cast<float>(z + std::sin(turn) * away);
      if (land.asphaltDistance(row.x, row.z) < 6.5f) continue;
      row.scale = i == 0 ? largest : largest * random.between(0.15f, 0.55f);
      row.y = surface.height(row.x, row.z) - 0.12f * row.scale;
      row.along = static_cast<float>(at) * static_cast<float>(road.step());
      row.kind = i == 0 && largest > 0.9f ? 1 : 0;
      row.tint = random.between(0.8f, 1.15f), row.yaw = random.unit() * 6.2831853f, row.pick = random.unit();
      rocks.rows.push_back(row);
    }
  }
}

}  // namespace worldgen
