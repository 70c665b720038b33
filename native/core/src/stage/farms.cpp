/*
 * Sets farms, villages and fields with bales beside the road and collects them in meshes that join
 * scene.ribbonTiles. addFarms walks the road in even steps and decides for each side from the
 * step's number and from noise what to try there. standAt then refuses places that are wooded, too
 * near a field's border or too near the road. The functions that build things only add faces to
 * the shared mesh, in the frame of a Stand.
 */
#include "farms.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <utility>

#include "facing.h"
#include "land_pictures.h"
#include "pv/stage/mesh_builder.h"
#include "pv/stage/scene.h"
#include "repeating_noise.h"
#include "ribbon_look.h"
#include "road_ground.h"
#include "road_rows.h"
#include "value_noise.h"

namespace pv {

namespace {

constexpr float3 straw = {0.48f, 0.37f, 0.165f}, boards = {0.135f, 0.095f, 0.065f},
                 stone = {0.27f, 0.26f, 0.24f}, tiles = {0.165f, 0.088f, 0.062f},
                 dark = {0.035f, 0.030f, 0.026f}, plaster = {0.56f, 0.53f, 0.46f};

// Where a thing stands and the level directions along and across it.
struct Stand {
  // The order counts: across is computed from along, so along must be declared before it. For a
  // turn of 0, along points to +x and across to +z.
  float3 foot, along, across;

  Stand(float3 place, float turn)
      : foot(place), along{std::cos(turn), 0, std::sin(turn)}, across{-along.z, 0, along.x} {}
  float3 at(float a, float up, float b) const { return foot + along * a + across * b + float3{0, up, 0}; }
};

// Grain of chance, by which no two boards or rows of tiles are alike.
float3 worn(float3 colour, int number) {
  // Brightens or darkens by the number given: a chance of 0.5 gives the factor 0.98. The same
  // number gives the same shade, so callers pass a different one for each piece.
  return colour * (0.80f + 0.36f * chance(number, 41));
}

// Lays a round bale with its axis along the stand, as bands of quads between neighbouring rings.
void addBale(MeshBuilder& mesh, const Stand& stand) {
  constexpr int sides = 16;
  // The axis lies 0.62 above the foot and the radius is 0.72, so the underside reaches about 0.10
  // into the ground and the bale does not seem to float.
  constexpr float radius = 0.72f, half = 0.62f, sunk = 0.10f;
  // Its outline from one end to the other: how far along, how far out, and where it faces.
  struct Ring {
    // The tone shades the band from this ring to the next.
    float along, out, end, tone;
  };
  constexpr std::array<Ring, 11> rings = {{{-half, 0.02f, -1, 0.72f},
                                           {-half, 0.34f, -1, 1.0f},
                                           {-half, 0.62f, -1, 0.78f},
                                           {-half, 0.90f, -0.9f, 1.0f},
                                           {-half + 0.10f, 1, -0.3f, 0.92f},
                                           {-0.05f, 1.02f, 0, 1.04f},
                                           {half - 0.10f, 1, 0.3f, 1.0f},
                                           {half, 0.90f, 0.9f, 0.78f},
                                           {half, 0.62f, 1, 1.0f},
                                           {half, 0.34f, 1, 0.72f},
                                           {half, 0.02f, 1, 1}}};
  const auto corner = [&](const Ring& ring, int i, float3 colour) {
    const float turn = 6.2831853f * static_cast<float>(i) / sides;
    const float3 outwards = stand.across * std::cos(turn) + float3{0, std::sin(turn), 0};
    const float3 middle = stand.at(ring.along, radius - sunk, 0);
    // Straw lets light through: its shaded side is never dark, so it faces the sky a little.
    const float3 faces = stand.along * ring.end + outwards * (1 - std::abs(ring.end)) + float3{0, 0.6f, 0};
    // Darker below than above: at full radius the factor runs from 0.78 at the bottom to 1.02 at
    // the top, and it evens out towards the middle of the ends.
    mesh.add(middle + outwards * (radius * ring.out), normalize(faces),
             vertexColour(colour * (0.90f + 0.12f * ring.out * std::sin(turn))));
  };
  for (std::size_t k = 0; k + 1 < rings.size(); ++k) {
    for (int i = 0; i < sides; ++i) {
      // Each quad has four vertices of its own, because neighbours differ in colour. That makes
      // 640 for a bale: ten bands of sixteen quads.
      const std::uint32_t first = mesh.vertexCount();
      const float3 colour = worn(straw, 31 * static_cast<int>(k) + i) * rings[k].tone;
      // Adds the corners as near ring i, near ring i + 1, far ring i, far ring i + 1. The two
      // triangles below rely on this order to face outwards.
      for (const Ring& ring : {rings[k], rings[k + 1]})
        for (const int next : {0, 1}) corner(ring, i + next, colour);
      mesh.triangle(first, first + 3, first + 1);
      mesh.triangle(first, first + 2, first + 3);
    }
  }
}

// Four walls without floor or lid. The faces need no set direction of turning, since addFace
// orders them by the outward direction it is given.
void addBox(MeshBuilder& mesh, const Stand& stand, float half, float low, float high, float3 colour) {
  for (const float side : {-1.0f, 1.0f}) {
    const float at = side * half;
    addFace(mesh,
            std::array{stand.at(at, low, -half), stand.at(at, low, half), stand.at(at, high, half),
                       stand.at(at, high, -half)},
            stand.along * side, colour);
    addFace(mesh,
            std::array{stand.at(-half, low, at), stand.at(half, low, at), stand.at(half, high, at),
                       stand.at(-half, high, at)},
            stand.across * side, colour);
  }
}

struct Building {
  bool lived = false;  // with plaster and windows, not boards and a gate
  // half and deep are half the length and half the depth, so a barn measures 13 by 8. The other
  // three are heights above the foot.
  float half = 6.5f, deep = 4, base = 1.1f, eaves = 3.6f, ridge = 6.4f;
};
constexpr Building barn = {}, house = {true, 5.4f, 3.9f, 0.5f, 5.3f, 8.6f},
                   nave = {true, 8, 4, 0.5f, 5.6f, 10};

// Walls on a foot of stone below a wide roof.
void addBuilding(MeshBuilder& mesh, const Stand& stand, const Building& is) {
  // The walls begin 2 below the foot, so that no gap opens where the land falls away under the
  // building.
  constexpr float foot = -2, over = 0.7f, boardM = 0.5f;
  const float half = is.half, deep = is.deep, base = is.base, eaves = is.eaves, ridge = is.ridge;
  // How far the roof sinks over its overhang if it keeps its slope: 0.7 * 2.8 / 4 = 0.49 for a
  // barn.
  const float drop = over * (ridge - eaves) / deep;
  for (const float side : {-1.0f, 1.0f}) {
    const float3 end = stand.along * side, front = stand.across * side;
    // A piece of the long wall, or of the one below the gable.
    const auto onFront = [&](float from, float to, float low, float high, float out, float3 colour) {
      // Windows and gates lie a few centimetres in front of the wall, each layer further out than
      // the one it covers; in the same plane they would flicker.
      const float b = side * (deep + out);
      addFace(mesh,
              std::array{stand.at(from, low, b), stand.at(to, low, b), stand.at(to, high, b),
                         stand.at(from, high, b)},
              front, colour);
    };
    // The upper edge may slant, which lets a piece follow the gable.
    const auto onEnd = [&](float from, float to, float low, float highFrom, float highTo, float out,
                           float3 colour) {
      const float a = side * (half + out);
      addFace(mesh,
              std::array{stand.at(a, low, from), stand.at(a, low, to), stand.at(a, highTo, to),
                         stand.at(a, highFrom, from)},
              end, colour);
    };
    // Height of the roof line at b from the middle: for a barn 6.4 at 0, 5.0 at 2 and 3.6 at the
    // wall.
    const auto gable = [&](float b) { return mix(ridge, eaves, std::abs(b) / deep); };
    onFront(-half, half, foot, base, 0, stone);
    onEnd(-deep, deep, foot, base, base, 0, stone);
    if (is.lived) {
      onFront(-half, half, base, eaves, 0, plaster);
      // Two halves, because a single four-cornered face could not reach up to the ridge in the
      // middle.
      for (const float b : {-deep, 0.0f}) onEnd(b, b + deep, base, gable(b), gable(b + deep), 0, plaster);
      // One storey for each turn, as long as the window frame ends below the eaves. A house gets
      // two, from 1.4 and 3.7.
      for (float up = base + 0.9f; up + 1.3f < eaves; up += 2.3f) {
        // Keeps clear of the corners: the long wall of a house gets windows at -3.6, -1.2, 1.2 and
        // 3.6.
        for (float at = 1.8f - half; at < half - 1; at += 2.4f) {
          onFront(at - 0.55f, at + 0.55f, up - 0.1f, up + 1.3f, 0.03f, boards * 1.5f);
          onFront(at - 0.42f, at + 0.42f, up, up + 1.2f, 0.05f, dark);
        }
        for (const float at : {-0.45f * deep, 0.45f * deep})
          onEnd(at - 0.42f, at + 0.42f, up, up + 1.2f, up + 1.2f, 0.05f, dark);
      }
    } else {
      // One loop serves both walls: a barn has 26 boards on the long side, and across stops the
      // end wall after 16. The depth is a whole number of boards, so the ridge falls between two
      // of them and not within one.
      for (int i = 0; static_cast<float>(i) * boardM < 2 * half; ++i) {
        const float at = static_cast<float>(i) * boardM - half, across = at + half - deep;
        onFront(at, at + boardM, base, eaves, 0, worn(boards, i));
        if (across < deep)
          onEnd(across, across + boardM, base, gable(across), gable(across + boardM), 0,
                worn(boards, i + 50));
      }
      onFront(-1.7f, 1.7f, foot, 3.1f, 0.04f, boards * 0.55f);
      onFront(-1.5f, 1.5f, foot, 2.9f, 0.06f, dark);
    }
    // Rows of tiles from the ridge down, and the boards that carry them.
    constexpr int rows = 9;
    const float roof = half + over;
    // Row 0 lies at the ridge and row 9 at the outer edge of the overhang, at the height that drop
    // gives, so the roof is one even slope.
    const auto onRoof = [&](float a, int row) {
      const float share = static_cast<float>(row) / rows;
      return stand.at(a, mix(ridge, eaves - drop, share), side * share * (deep + over));
    };
    for (int row = 0; row < rows; ++row) {
      for (int piece = 0; piece < 6; ++piece) {
        // Six pieces from end to end, each a third of the half length, with a shade of its own.
        const float from = roof * (static_cast<float>(piece) / 3 - 1), to = from + roof / 3;
        addFace(mesh,
                std::array{onRoof(from, row), onRoof(to, row), onRoof(to, row + 1), onRoof(from, row + 1)},
                front + float3{0, 1, 0}, worn(tiles, 9 * piece + row));
      }
    }
    // A board 0.2 high that closes the lower edge of the roof.
    onFront(-roof, roof, eaves - drop - 0.2f, eaves - drop, over, boards * 0.6f);
  }
}

void addHouse(MeshBuilder& mesh, const Stand& stand) {
  addBuilding(mesh, stand, house);
  // A Stand takes an angle, so the turn is won back from its direction. The chimney begins at 6,
  // beneath the roof, which is at about 7.8 there, so no gap shows at its foot.
  addBox(mesh, Stand(stand.at(2.5f, 0, 0.9f), std::atan2(stand.along.z, stand.along.x)), 0.4f, 6, 9.6f,
         stone);
}

void addChurch(MeshBuilder& mesh, const Stand& stand) {
  constexpr float half = 2.4f, high = 16, top = 25;
  addBuilding(mesh, stand, nave);
  // The tower's middle is 10.4 from that of the nave, so its near wall meets the gable wall at 8.
  const Stand tower(stand.at(nave.half + half, 0, 0), std::atan2(stand.along.z, stand.along.x));
  addBox(mesh, tower, half, -2, high, plaster);
  // A stone rim, a little wider than the tower, just below the roof.
  addBox(mesh, tower, half + 0.15f, high - 0.5f, high, stone);
  for (const float side : {-1.0f, 1.0f}) {
    // The openings of the belfry, and a steep roof.
    const float at = side * (half + 0.05f), edge = side * (half + 0.4f), wide = half + 0.4f;
    addFace(mesh,
            std::array{tower.at(at, 12, -0.6f), tower.at(at, 12, 0.6f), tower.at(at, 14.4f, 0.6f),
                       tower.at(at, 14.4f, -0.6f)},
            tower.along * side, dark);
    addFace(mesh,
            std::array{tower.at(-0.6f, 12, at), tower.at(0.6f, 12, at), tower.at(0.6f, 14.4f, at),
                       tower.at(-0.6f, 14.4f, at)},
            tower.across * side, dark);
    // Four triangles, two for each turn of the loop, meet in one point at 25 and reach 0.4 beyond
    // the walls.
    addFace(mesh, std::array{tower.at(edge, high, -wide), tower.at(edge, high, wide), tower.at(0, top, 0)},
            tower.along * side, tiles);
    addFace(mesh, std::array{tower.at(-wide, high, edge), tower.at(wide, high, edge), tower.at(0, top, 0)},
            tower.across * side, tiles);
  }
}

// Open land, away from woods and hedges.
std::optional<Stand> standAt(const RoadGround& ground, const RoadRows& rows, float3 point, float fromRoad,
                             float turn) {
  // No answer means no ground is known there, and nothing is built.
  const auto land = ground.at(point.x, point.z);
  if (!land || land->cover.fields < 0.7f || land->cover.trees > 0 ||
      land->cover.wood > woodRank(point.x, point.z) - 0.04f || fieldAt(point.x, point.z).toBorder < 9 ||
      rows.distanceTo(point.x, point.z, fromRoad) < fromRoad)
    return std::nullopt;
  // The height comes from the land; that of the point, which was reckoned from the road, is
  // dropped.
  return Stand({point.x, land->height, point.z}, turn);
}

}  // namespace

void addFarms(SceneData& scene, const RouteLine& road, const RoadRows& rows, const RoadGround& ground,
              const ValueNoise& noise) {
  constexpr float everyM = 24, meshM = 1000, quarter = 1.5707963f;
  MeshBuilder mesh;
  float begin = 0;
  // Closes the mesh for the stretch since the last cut, placed at the middle of that stretch. If
  // the builder returns no mesh, nothing is added, but the next stretch still begins here.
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
      const float3 out = place.side * static_cast<float>(side);
      // With side at -1 or 1, the second number is 10 * what - 1 or 10 * what + 1, so two sides or
      // two questions never share a draw. Each new decision needs a what of its own.
      const auto random = [&](int what) { return chance(number, 10 * what + side); };
      const auto beside = [&](float metres, float turn) {
        // The road may bend back towards the place, so it must keep clear of all its rows: by 16
        // for a place 22 away, and by at most 60 further out.
        return standAt(ground, rows, place.point + out * metres, std::min(metres - 6, 60.0f), turn);
      };
      // Each side gets its turn every 29 steps, or 696 m, at different steps from the other. One
      // turn in five is a village: the first comes at 864 m on the side of 1 and at 2592 m on the
      // other.
      if (number % 29 == (side > 0 ? 7 : 21)) {
        // A farm, or a few houses round their church.
        const bool village = number / 29 % 5 == (side > 0 ? 1 : 3);
        const float turn = 3 * random(2);
        const auto middle = beside((village ? 105.0f : 45.0f) + 70 * random(1), turn);
        // Where the middle does not fit, this side stays empty for the step; bales are not tried
        // instead.
        if (!middle) continue;
        village ? addChurch(mesh, *middle) : addBuilding(mesh, *middle, barn);
        const int houses = village ? 7 : 1;
        for (int i = 0; i < houses; ++i) {
          // Divides the circle into seven parts and shifts each house by up to 0.6 of a part, so
          // neighbours in a village keep at least 0.4 of one between them.
          const float round = turn + 4 * quarter * (static_cast<float>(i) + 0.6f * random(30 + i)) / 7 + 1.2f;
          const float away = village ? 25 + 16 * random(40 + i) : 19;
          // Each house is tested on its own and left out where the land does not suit, so a
          // village can have fewer than seven. Houses are turned by whole quarters against the
          // middle building.
          if (const auto stand =
                  standAt(ground, rows, middle->foot + float3{std::cos(round), 0, std::sin(round)} * away, 25,
                          turn + quarter * std::round(3 * random(50 + i))))
            addHouse(mesh, *stand);
        }
      } else if (noise.value(at / 130, 50.0f + static_cast<float>(side)) > 0.50f) {
        // A mown field: bales in rows, as the machine left them. Seen from the road they show their round side.
        const float3 way = place.forward - out * 0.85f;
        // Up to four rows, beginning 22, 46, 70 and 94 from the road, each shifted outwards by up
        // to 9. Some are skipped by chance, so the field looks uneven.
        for (int row = 0; row < 4; ++row) {
          if (random(10 + row) > 0.6f) continue;
          if (const auto stand = beside(22 + 24 * static_cast<float>(row) + 9 * random(3 + row),
                                        std::atan2(way.z, way.x) + 0.6f * random(20 + row) - 0.3f))
            addBale(mesh, *stand);
        }
      }
    }
    // Cuts after both sides are done, so that what belongs to one step stays in one mesh. The
    // first cut comes at 1008 m.
    if (at - begin > meshM) finish(at);
  }
  // The rest of the road after the last cut, which would otherwise be lost.
  finish(road.length());
}

}  // namespace pv
