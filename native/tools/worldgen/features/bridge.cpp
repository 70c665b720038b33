#include <algorithm>
#include <cmath>
#include <cstdio>

#include "shared/noise.h"
#include "worldgen/features/stream.h"
#include "worldgen/features/structures.h"

namespace worldgen {
namespace {
using pv::Json;
constexpr int halfSpan = static_cast<int>(bridgeHalfSpan), piece = 2;  // metres, as the walls' picture
// Metres from the road's middle, and above it. Low walls, so that riders see the stream; the verge beside them lies
// half a metre below the road, and the flags of a footway cover it.
constexpr double inner = 5.40, outer = 5.86, wallTop = 0.24, under = wallTop - piece;
constexpr double copingHeight = 0.10, flagHeight = 0.34, footwayTop = 0.02;
constexpr double kerb = vergeOnBridge;

enum Stone { laid, dressed, darker };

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
  // Single stones with a joint after each: on the walls, and as a footway that sinks into the ground at its ends.
  const auto sunk = [](int m) {
    return 0.42 * pv::smoothstep01(static_cast<float>(std::abs(m) - halfSpan + 3) / 3);
  };
  for (int m = -halfSpan; m < halfSpan; ++m) {
    const Spot near = place(m), far = place(m + 1);
    for (const double side : {-1.0, 1.0}) {
      const auto stone = [&](double from, double to, double top, double farTop, double height) {
        constexpr double joint = 0.012;
        const double x = side * (from + to) / 2,
                     own = tools::hashUnit(m, static_cast<int>(100 * x), preset.seed);
        const pv::double3 a = near.point(x, top - height / 2 - 0.012 * own, 0),
                          b = far.point(x, farTop - height / 2 - 0.012 * own, 0);
        list.use(own < 0.45 ? darker : dressed);
        list.beam({a.x + (b.x - a.x) * joint, a.y, a.z + (b.z - a.z) * joint}, b,
                  static_cast<float>(height / 2), static_cast<float>((to - from) / 2));
      };
      stone(inner - 0.05, outer + 0.05, wallTop + copingHeight, wallTop + copingHeight, copingHeight);
      const double top = footwayTop - sunk(m), farTop = footwayTop - sunk(m + 1);
      stone(kerb, kerb + 0.24, top, farTop, flagHeight);
      stone(kerb + 0.25, (kerb + inner) / 2 + 0.1, top - 0.02, farTop - 0.02, flagHeight);
      stone((kerb + inner) / 2 + 0.11, inner + 0.02, top - 0.02, farTop - 0.02, flagHeight);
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
  // Pillars end the walls.
  for (const int m : {-halfSpan, halfSpan}) {
    for (const double side : {-1.0, 1.0}) {
      constexpr double half = 0.36, top = wallTop + 0.30;
      Spot pillar = place(m).moved(side * (inner + outer) / 2, 0, 0);
      list.use(dressed);
      list.box(pillar.moved(0, top + 0.05, 0), {half + 0.07f, 0.05f, half + 0.07f});
      list.box(pillar.moved(0, top + 0.13, 0), {half - 0.06f, 0.03f, half - 0.06f});
      list.use(laid);
      for (int face = 0; face < 4; ++face, pillar = pillar.turned()) {
        list.quad(pillar.point(half, top, half), pillar.point(half, top - piece, half),
                  pillar.point(half, top - piece, -half), pillar.point(half, top, -half));
      }
    }
  }

  const double at = preset.road.distances()[preset.streamAt];
  const auto material = [](const char* id, const char* picture, double light) {
    return Json::object()
        .set("id", id)
        .set("diff", std::string("/textures/structures/") + picture)
        .set("tileM", 2)
        .set("tint", Json::array().push(light).push(light).push(light));
  };
  Json meta = Json::object();
  meta.set("format", "pelvantir-bridges/1")
      .set("stride", 16)
      .set("materials", Json::array()
                            .push(material("stone", "masonry.jpg", 1))
                            .push(material("dressed", "dressed_stone.jpg", 1))
                            .push(material("darker", "dressed_stone.jpg", 0.84)));
  meta.set("spans", Json::array().push(Json::object().set("d0", at - halfSpan).set("d1", at + halfSpan)));
  list.write("bridges", preset.shift, preset.lift, meta, pack);
  std::printf("  a bridge over the stream at %.0f m\n", at);
}

}  // namespace worldgen
