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
constexpr double copingHeight = 0.11, flagHeight = 0.34, footwayTop = 0.11, gutterTop = 0.004;
constexpr double kerb = vergeOnBridge;

enum Stone { laid, dressed, darker, mossy, warmer };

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
  // Single stones with a joint after each: on the walls, as a footway, and as a gutter before its kerb. begin, end: as
  // shares of the way from near to far.
  const auto stone = [&](const Spot& near, const Spot& far, double from, double to, double top, double height,
                         double begin = 0, double end = 1) {
    constexpr double joint = 0.014;
    const double x = (from + to) / 2;
    const auto own = [&](std::uint32_t k) {
      return tools::hashUnit(static_cast<int>(9 * near.at.x), static_cast<int>(100 * x), preset.seed + k);
    };
    const double middle = top - height / 2 - 0.014 * own(0), sunk = 0.012 * own(1);
    const pv::double3 a = near.point(x, middle, 0), b = far.point(x, middle - sunk, 0);
    const auto at = [&](double share) {
      return pv::double3{a.x + (b.x - a.x) * share, a.y + (b.y - a.y) * share, a.z + (b.z - a.z) * share};
    };
    list.use(own(2) < 0.35 ? darker : own(2) < 0.75 ? dressed : warmer);
    list.beam(at(begin + joint), at(end), static_cast<float>(height / 2),
              static_cast<float>(std::abs(to - from) / 2 - 0.006));
  };
  for (int m = -halfSpan; m < halfSpan; ++m) {
    const Spot near = place(m), far = place(m + 1);
    for (const double side : {-1.0, 1.0}) {
      const double flags = kerb + 0.25;
      stone(near, far, side * (inner - 0.05), side * (outer + 0.05), wallTop + copingHeight, copingHeight);
      stone(near, far, side * (roadHalfWidth + 0.01), side * kerb, gutterTop, flagHeight);
      stone(near, far, side * kerb, side * (flags - 0.01), footwayTop, flagHeight);
      // Flags in three rows, none beside the joint of another.
      const double third = (inner - flags) / 3;
      for (int row = 0; row < 3; ++row) {
        const double from = flags + row * third, on = 0.33 * row;
        stone(near, far, side * from, side * (from + third), footwayTop - 0.012, flagHeight,
              m == -halfSpan ? 0 : on, m + 1 == halfSpan ? 1 : 1 + on);
      }
    }
  }
  // Two steps lead from the verge up to the footway.
  for (const double end : {-1.0, 1.0}) {
    const Spot last = place(static_cast<int>(end) * halfSpan);
    for (const double side : {-1.0, 1.0}) {
      for (const int step : {1, 2}) {
        const double depth = 0.38, along = -end * depth * (step - 0.5);
        list.use(step == 1 ? dressed : darker);
        list.box(last.moved(side * (kerb + inner) / 2, footwayTop - 0.17 * step - 0.3, along),
                 {static_cast<float>(inner - kerb) / 2, 0.3f, static_cast<float>(depth) / 2});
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
                            .push(material("warmer", "dressed_stone.jpg", 0.88, 0.07)));
  meta.set("spans", Json::array().push(Json::object().set("d0", at - halfSpan).set("d1", at + halfSpan)));
  list.write("bridges", preset.shift, preset.lift, meta, pack);
  std::printf("  a bridge over the stream at %.0f m\n", at);
}

}  // namespace worldgen
