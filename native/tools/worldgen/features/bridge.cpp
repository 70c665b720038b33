#include <algorithm>
#include <cmath>
#include <cstdio>

#include "shared/noise.h"
#include "worldgen/features/stream.h"
#include "worldgen/features/structures.h"
#include "worldgen/road_mesh.h"

namespace worldgen {
namespace {
using pv::Json;
constexpr int halfSpan = static_cast<int>(bridgeHalfSpan), piece = 2;  // metres, as the walls' picture
// Metres from the road's middle, and above it. Low walls, so that riders see the stream.
constexpr double inner = 5.30, outer = 5.78, wallTop = 0.42, under = wallTop - piece;
constexpr double copingHeight = 0.11, footwayTop = 0.10, gutterTop = 0.004;
constexpr int last = halfSpan + 1;  // metres from the middle to where the footway ends
constexpr int ramp = 3;             // metres before that it begins to sink to the verge's height
constexpr double kerb = vergeOnBridge;

enum Stone { laid, dressed, darker, mossy, warmer, worn, mortar };

Spot onRoad(const Road& road, std::size_t i) {
  const pv::double2 t = road.direction(i);
  return {road.points[i], {-t.y, t.x}};
}
}  // namespace

void addBridge(const Preset& preset, const Land& land, tools::PackWriter& pack) {
  const auto metres = [&](int m) { return static_cast<std::ptrdiff_t>(std::lround(m / preset.road.step())); };
  const auto place = [&](int m) {
    return onRoad(preset.road,
                  static_cast<std::size_t>(static_cast<std::ptrdiff_t>(preset.streamAt) + metres(m)));
  };
  StructureList list;
  // Courses lie level: the picture's upper side is at the top. Seen from the right of whoever rides, or from the left.
  const auto wall = [&](const Spot& near, const Spot& far, double x, bool fromRight) {
    const Spot &from = fromRight ? near : far, &to = fromRight ? far : near;
    list.quad(from.point(x, wallTop, 0), from.point(x, under, 0), to.point(x, under, 0),
              to.point(x, wallTop, 0));
  };
  for (int m = -halfSpan; m < halfSpan; m += piece) {
    const Spot near = place(m), far = place(m + piece);
    for (const double side : {-1.0, 1.0}) {
      wall(near, far, side * outer, side > 0);
      wall(near, far, side * inner, side < 0);
    }
    list.quad(near.point(outer, under, 0), near.point(-outer, under, 0), far.point(-outer, under, 0),
              far.point(outer, under, 0));
  }
  const auto own = [&](int m, double x, std::uint32_t k) {
    return tools::hashUnit(m, static_cast<int>(100 * x), preset.seed + k);
  };
  // Stones in a row that follows the road without a step: on the walls, and as a kerb. from, to: of the middle on top.
  const auto stone = [&](int m, pv::double3 from, pv::double3 to, double height, double halfWidth) {
    constexpr double joint = 0.008;
    list.use(own(m, halfWidth, 2) < 0.6 ? dressed : warmer);
    list.beam({from.x + (to.x - from.x) * joint, from.y + (to.y - from.y) * joint - height / 2,
               from.z + (to.z - from.z) * joint},
              {to.x, to.y - height / 2, to.z}, static_cast<float>(height / 2), static_cast<float>(halfWidth));
  };
  // The footway's surface: along counts metres from the bridge's middle.
  const auto paved = [&](double along, double x, double top, double sunk = 0.07) {
    const int m = static_cast<int>(std::floor(along));
    const Spot near = place(m), far = place(m + 1);
    const double share = along - m, down = std::max(std::abs(along) - (last - ramp), 0.0) / ramp;
    const double y = top - down * sunk;
    const pv::double3 a = near.point(x, y, 0), b = far.point(x, y, 0);
    return pv::double3{a.x + (b.x - a.x) * share, a.y + (b.y - a.y) * share, a.z + (b.z - a.z) * share};
  };
  for (const double side : {-1.0, 1.0}) {
    constexpr double flags = kerb + 0.25, third = (inner - flags) / 3, joint = 0.006;
    for (int m = -halfSpan; m < halfSpan; ++m) {
      const double x = side * (inner + outer) / 2, top = wallTop + copingHeight;
      stone(m, place(m).point(x, top, 0), place(m + 1).point(x, top, 0), copingHeight,
            (outer - inner) / 2 + 0.05);
    }
    const auto slab = [&](double begin, double end, double from, double to, double top, double sunk = 0.07) {
      const double left = side * (side < 0 ? to : from), right = side * (side < 0 ? from : to);
      list.slab(paved(begin, left, top, sunk), paved(begin, right, top, sunk), paved(end, right, top, sunk),
                paved(end, left, top, sunk));
    };
    constexpr int thirds = 3;
    for (int m = -last; m < last; ++m) {
      const double x = side * (kerb + flags) / 2;
      stone(m, paved(m, x, footwayTop), paved(m + 1, x, footwayTop), 0.34, (flags - kerb) / 2);
      // The gutter, and the bed on which the flags lie.
      list.use(darker);
      slab(m, m + 1, roadHalfWidth, kerb + 0.01, gutterTop, 0);
      list.use(mortar);
      slab(m, m + 1, flags, inner, footwayTop - 0.007);
      // Flags in three rows, none beside the joint of another. In thirds, so that all bend where the ramp begins.
      for (int row = 0; row < thirds; ++row) {
        const double from = flags + row * third, tone = own(m, from * side, 3);
        list.use(tone < 0.4 ? dressed : tone < 0.75 ? warmer : worn);
        for (int part = row; part < row + thirds; ++part) {
          const double begin = m + part / 3.0, end = m + (part + 1) / 3.0;
          if (end > last + 0.01) break;
          slab(begin + (part == row ? joint : 0), end, from + joint, from + third - joint, footwayTop);
        }
      }
    }
    // A kerb of three stones across each end.
    for (const double end : {-1.0, 1.0}) {
      constexpr double half = 0.13, deep = 0.6, length = (outer + 0.1 - kerb) / 3;
      for (int k = 0; k < 3; ++k) {
        const auto corner = [&](double x) {
          return paved(end * (last - half + 0.02), side * x, footwayTop + 0.006);
        };
        stone(k, corner(kerb + k * length), corner(kerb + (k + 1) * length), deep, half);
      }
    }
  }
  list.use(laid);
  for (const int m : {-4, 4}) {
    const Spot road = place(m);
    double foot = 1e9;
    for (const double side : {-outer, 0.0, outer}) {
      const pv::double3 p = road.point(side, 0, 0);
      foot = std::min(foot, static_cast<double>(land.height(p.x, p.z)) - 0.5);
    }
    const double top = road.at.y + under, half = (top - foot) / 2;
    list.box(road.moved(0, under - half, 0), {5.3f, static_cast<float>(half), 0.45f});
    for (const double side : {-5.3, 5.3}) {  // round ends part the water
      Spot end = road.moved(side, 0, 0);
      end.at.y = foot;
      list.post(end, 0.45f, static_cast<float>(2 * half));
    }
  }
  // Pillars end the walls, and wings lead from them into the bank, each stone lower than the one before.
  for (const double end : {-1.0, 1.0}) {
    for (const double side : {-1.0, 1.0}) {
      constexpr double half = 0.40, top = wallTop + 0.42;
      Spot pillar = place(static_cast<int>(end) * halfSpan).moved(side * (inner + outer) / 2, 0, 0);
      const Spot foot = pillar;
      list.use(dressed);
      list.box(pillar.moved(0, top + 0.06, 0), {half + 0.07f, 0.06f, half + 0.07f});
      list.box(pillar.moved(0, top + 0.16, 0), {half - 0.05f, 0.04f, half - 0.05f});
      list.box(pillar.moved(0, top + 0.22, 0), {half - 0.18f, 0.03f, half - 0.18f});
      list.use(mossy);
      list.box(pillar.moved(0, -1.3, 0), {half + 0.06f, 1, half + 0.06f});
      list.use(laid);
      for (int face = 0; face < 4; ++face, pillar = pillar.turned()) {
        list.quad(pillar.point(half, top, half), pillar.point(half, top - piece, half),
                  pillar.point(half, top - piece, -half), pillar.point(half, top, -half));
      }
      // z leads away from the bridge, and turns outwards.
      constexpr double length = 1.1, deep = 1.04;
      double turn = 0.12, x = 0, z = half;
      for (int stoneOf = 0; stoneOf < 5; ++stoneOf, turn += 0.17) {
        const double sine = std::sin(turn), cosine = std::cos(turn), high = wallTop - 0.04 - 0.15 * stoneOf;
        const auto wing = [&](double share, double y) {
          return foot.point(side * (x + share * sine * length), y, -end * (z + share * cosine * length));
        };
        list.use(laid);
        list.beam(wing(0, high - deep / 2), wing(1.03, high - deep / 2), deep / 2, 0.21f);
        list.use(stoneOf % 2 ? dressed : darker);
        list.beam(wing(0.01, high + 0.05), wing(1, high + 0.05), 0.05f, 0.27f);
        x += sine * length, z += cosine * length;
      }
    }
  }

  const double at = preset.road.distances()[preset.streamAt];
  const auto material = [](const char* id, const char* picture, double light, double warm = 0) {
    return Json::object()
        .set("id", id)
        .set("diff", std::string("/textures/structures/") + picture)
        .set("tileM", 2)
        .set("tint", Json::array().push(light + warm).push(light).push(light - warm));
  };
  Json meta = Json::object();
  meta.set("format", "pelvantir-bridges/1")
      .set("stride", 16)
      .set("materials", Json::array()
                            .push(material("stone", "masonry.jpg", 1))
                            .push(material("dressed", "dressed_stone.jpg", 1))
                            .push(material("darker", "dressed_stone.jpg", 0.72))
                            .push(material("mossy", "masonry.jpg", 0.70))
                            .push(material("warmer", "dressed_stone.jpg", 0.88, 0.05))
                            .push(material("worn", "dressed_stone.jpg", 0.84))
                            .push(material("mortar", "dressed_stone.jpg", 0.42)));
  meta.set("spans", Json::array().push(Json::object().set("d0", at - halfSpan).set("d1", at + halfSpan)));
  list.write("bridges", preset.shift, preset.lift, meta, pack);
  std::printf("  a bridge over the stream at %.0f m\n", at);
}

}  // namespace worldgen
