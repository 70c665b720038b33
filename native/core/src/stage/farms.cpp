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

constexpr float3 straw = {0.40f, 0.31f, 0.14f}, boards = {0.135f, 0.095f, 0.065f},
                 stone = {0.27f, 0.26f, 0.24f}, tiles = {0.165f, 0.088f, 0.062f},
                 dark = {0.035f, 0.030f, 0.026f};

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

// Grain of chance, by which no two boards or rows of tiles are alike.
float3 worn(float3 colour, int number) {
  return colour * (0.80f + 0.36f * chance(number, 41));
}

void addBale(MeshBuilder& mesh, const Stand& stand) {
  constexpr int sides = 14, windings = 4;
  constexpr float radius = 0.68f, half = 0.62f, sunk = 0.08f;
  const auto rim = [&](int i, float a, float share) {
    const float turn = 6.2831853f * static_cast<float>(i) / sides;
    return stand.at(a, radius - sunk + share * radius * std::sin(turn), share * radius * std::cos(turn));
  };
  const float3 middle = stand.at(0, radius - sunk, 0);
  for (int i = 0; i < sides; ++i) {
    const float3 outwards = rim(i, 0, 1) + rim(i + 1, 0, 1) - middle * 2;
    for (int k = 0; k < windings; ++k) {
      const float from = half * (2.0f * static_cast<float>(k) / windings - 1),
                  to = from + 2 * half / windings;
      addFace(mesh, std::array{rim(i, from, 1), rim(i + 1, from, 1), rim(i + 1, to, 1), rim(i, to, 1)},
              outwards, worn(straw, k));
    }
    // It was rolled up: its ends are rings.
    for (const float end : {-half, half}) {
      for (const auto& [inner, outer, tone] : {std::array{0.02f, 0.55f, 0.85f}, {0.55f, 1.0f, 0.66f}})
        addFace(mesh,
                std::array{rim(i, end, inner), rim(i, end, outer), rim(i + 1, end, outer),
                           rim(i + 1, end, inner)},
                stand.along * end, straw * tone);
    }
  }
}

// Boards on a foot of stone below a wide roof.
void addBarn(MeshBuilder& mesh, const Stand& stand) {
  constexpr float half = 6.5f, deep = 4, foot = -2, base = 1.1f, eaves = 3.6f, ridge = 6.4f, over = 0.7f;
  constexpr float drop = over * (ridge - eaves) / deep, boardM = 0.5f;
  for (const float side : {-1.0f, 1.0f}) {
    const float3 end = stand.along * side, front = stand.across * side;
    // A piece of the long wall, or of the one below the gable.
    const auto onFront = [&](float from, float to, float low, float high, float out, float3 colour) {
      const float b = side * (deep + out);
      addFace(mesh,
              std::array{stand.at(from, low, b), stand.at(to, low, b), stand.at(to, high, b),
                         stand.at(from, high, b)},
              front, colour);
    };
    const auto onEnd = [&](float from, float to, float low, float3 colour) {
      const auto high = [&](float b) { return low < 0 ? base : mix(ridge, eaves, std::abs(b) / deep); };
      const float a = side * half;
      addFace(mesh,
              std::array{stand.at(a, low, from), stand.at(a, low, to), stand.at(a, high(to), to),
                         stand.at(a, high(from), from)},
              end, colour);
    };
    onFront(-half, half, foot, base, 0, stone);
    onEnd(-deep, deep, foot, stone);
    for (int i = 0; static_cast<float>(i) * boardM < 2 * half; ++i) {
      const float at = static_cast<float>(i) * boardM - half;
      onFront(at, at + boardM, base, eaves, 0, worn(boards, i));
      if (at + half < 2 * deep)
        onEnd(at + half - deep, at + half - deep + boardM, base, worn(boards, i + 50));
    }
    onFront(-1.7f, 1.7f, foot, 3.1f, 0.04f, boards * 0.55f);
    onFront(-1.5f, 1.5f, foot, 2.9f, 0.06f, dark);
    // Rows of tiles from the ridge down, and the boards that carry them.
    constexpr int rows = 9;
    const float roof = half + over;
    const auto onRoof = [&](float a, int row) {
      const float share = static_cast<float>(row) / rows;
      return stand.at(a, mix(ridge, eaves - drop, share), side * share * (deep + over));
    };
    for (int row = 0; row < rows; ++row) {
      for (int piece = 0; piece < 6; ++piece) {
        const float from = roof * (static_cast<float>(piece) / 3 - 1), to = from + roof / 3;
        addFace(mesh,
                std::array{onRoof(from, row), onRoof(to, row), onRoof(to, row + 1), onRoof(from, row + 1)},
                front + float3{0, 1, 0}, worn(tiles, 9 * piece + row));
      }
    }
    onFront(-roof, roof, eaves - drop - 0.2f, eaves - drop, over, boards * 0.6f);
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
        if (!land || land->fromRoad < std::min(out - 6, 60.0f) || land->cover.fields < 0.7f ||
            land->cover.trees > 0 || land->cover.wood > woodRank(point.x, point.z) - 0.04f ||
            fieldAt(point.x, point.z).toBorder < 9)
          return std::nullopt;
        return Stand({point.x, land->height, point.z}, turn);
      };
      if (number % 29 == (side > 0 ? 7 : 21)) {
        if (const auto stand = standAt(45 + 70 * random(1), 3 * random(2))) addBarn(mesh, *stand);
      } else if (noise.value(at / 130, 50.0f + static_cast<float>(side)) > 0.50f) {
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
