#include "farms.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <utility>

#include "land_pictures.h"
#include "pv/stage/mesh_builder.h"
#include "pv/stage/scene.h"
#include "repeating_noise.h"
#include "ribbon_look.h"
#include "road_ground.h"
#include "value_noise.h"

namespace pv {

namespace {

constexpr float3 straw = {0.44f, 0.34f, 0.15f}, boards = {0.135f, 0.095f, 0.065f}, stone = {0.27f, 0.26f, 0.24f},
                 tiles = {0.20f, 0.085f, 0.055f}, dark = {0.035f, 0.030f, 0.026f};

// Where a thing stands and the level directions along and across it.
struct Stand {
  float3 foot, along, across;

  Stand(float3 place, float turn)
      : foot(place), along{std::cos(turn), 0, std::sin(turn)}, across{-along.z, 0, along.x} {}
  float3 at(float a, float up, float b) const { return foot + along * a + across * b + float3{0, up, 0}; }
};

// Corners in order around the face, which is seen from where outwards points.
template <std::size_t corners>
void addFace(MeshBuilder& mesh, const std::array<float3, corners>& face, float3 outwards, float3 colour) {
  float3 normal = normalize(cross(face[1] - face[0], face[2] - face[0]));
  const bool turned = dot(normal, outwards) < 0;
  if (turned) normal = -normal;
  const std::uint32_t first = mesh.vertexCount();
  for (const float3& corner : face) mesh.add(corner, normal, vertexColour(colour));
  for (std::uint32_t i = 1; i + 1 < corners; ++i)
    mesh.triangle(first, first + (turned ? i + 1 : i), first + (turned ? i : i + 1));
}

void addBale(MeshBuilder& mesh, const Stand& stand) {
  constexpr int sides = 14;
  constexpr float radius = 0.68f, half = 0.62f, sunk = 0.08f;
  const auto rim = [&](int i, float a) {
    const float turn = 6.2831853f * static_cast<float>(i) / sides;
    return stand.at(a, radius - sunk + radius * std::sin(turn), radius * std::cos(turn));
  };
  const float3 middle = stand.at(0, radius - sunk, 0);
  for (int i = 0; i < sides; ++i) {
    const float3 outwards = rim(i, 0) + rim(i + 1, 0) - middle * 2;
    addFace(mesh, std::array{rim(i, -half), rim(i + 1, -half), rim(i + 1, half), rim(i, half)}, outwards,
            straw * (i % 2 == 0 ? 1.0f : 0.88f));
    for (const float end : {-half, half})
      addFace(mesh, std::array{stand.at(end, radius - sunk, 0), rim(i, end), rim(i + 1, end)}, stand.along * end,
              straw * 0.8f);
  }
}

// Boards on a foot of stone below a wide roof.
void addBarn(MeshBuilder& mesh, const Stand& stand) {
  constexpr float half = 6.5f, deep = 4, foot = -2, base = 1.1f, eaves = 3.6f, ridge = 6.4f, over = 0.7f;
  constexpr float drop = over * (ridge - eaves) / deep;
  for (const float side : {-1.0f, 1.0f}) {
    const float a = side * half, b = side * deep;
    const float3 end = stand.along * side, front = stand.across * side;
    const auto wall = [&](float low, float high, float3 colour) {
      addFace(mesh, std::array{stand.at(-half, low, b), stand.at(half, low, b), stand.at(half, high, b),
                               stand.at(-half, high, b)},
              front, colour);
      addFace(mesh, std::array{stand.at(a, low, -deep), stand.at(a, low, deep), stand.at(a, high, deep),
                               stand.at(a, high, -deep)},
              end, colour);
    };
    wall(foot, base, stone);
    wall(base, eaves, boards);
    addFace(mesh, std::array{stand.at(a, eaves, -deep), stand.at(a, eaves, deep), stand.at(a, ridge, 0)}, end,
            boards * 0.9f);
    const float roof = half + over, low = eaves - drop, out = side * (deep + over);
    addFace(mesh, std::array{stand.at(-roof, ridge, 0), stand.at(roof, ridge, 0), stand.at(roof, low, out),
                             stand.at(-roof, low, out)},
            front + float3{0, 1, 0}, tiles);
    // The roof's edge, and the gate in the long wall.
    addFace(mesh, std::array{stand.at(-roof, low, out), stand.at(roof, low, out), stand.at(roof, low - 0.2f, out),
                             stand.at(-roof, low - 0.2f, out)},
            front, boards * 0.6f);
    const float gate = b + 0.04f * side;
    addFace(mesh, std::array{stand.at(-1.6f, foot, gate), stand.at(1.6f, foot, gate), stand.at(1.6f, 3, gate),
                             stand.at(-1.6f, 3, gate)},
            front, dark);
  }
}

}  // namespace

void addFarms(SceneData& scene, const RouteLine& road, const RoadGround& ground, const ValueNoise& noise) {
  constexpr float everyM = 24, meshM = 1000;
  constexpr float nearestM = 13;
  MeshBuilder mesh;
  float begin = 0;
  const auto finish = [&](float end) {
    const float3 middle = road.pointAt((begin + end) / 2);
    if (auto made = mesh.finish("farms", {}, {true, middle.x, middle.z, meshM / 2 + 150}))
      scene.ribbonTiles.push_back(std::move(*made));
    begin = end;
  };
  for (float at = everyM; at < road.length(); at += everyM) {
    const RoadPlace place = roadPlaceAt(road, at);
    const auto number = static_cast<int>(at / everyM);
    for (const int side : {-1, 1}) {
      const auto random = [&](int what) { return chance(number, 10 * what + side); };
      const auto standAt = [&](float out, float turn) -> std::optional<Stand> {
        const float3 point = place.point + place.side * (static_cast<float>(side) * out);
        const auto land = ground.at(point.x, point.z);
        if (!land || land->fromRoad < std::min(out - 6, 60.0f) || land->cover.fields < 0.7f || land->cover.trees > 0 ||
            land->cover.wood > woodRank(point.x, point.z) - 0.04f || fieldAt(point.x, point.z).toBorder < 9)
          return std::nullopt;
        return Stand({point.x, land->height, point.z}, turn);
      };
      if (number % 29 == (side > 0 ? 7 : 21)) {
        if (const auto stand = standAt(45 + 70 * random(1), 3 * random(2))) addBarn(mesh, *stand);
      } else if (noise.value(at / 130, 50.0f + static_cast<float>(side)) > 0.56f) {
        // A mown field: bales in rows, as the machine left them.
        for (int row = 0; row < 4; ++row) {
          const float out = nearestM + 6 + 24 * static_cast<float>(row) + 9 * random(3 + row);
          if (random(10 + row) > 0.6f) continue;
          if (const auto stand = standAt(out, 0.5f * random(20 + row) + noise.value(at / 400, 9) * 3))
            addBale(mesh, *stand);
        }
      }
    }
    if (at - begin > meshM) finish(at);
  }
  finish(road.length());
}

}  // namespace pv
