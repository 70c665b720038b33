#include <algorithm>
#include <cmath>
#include <cstdio>

#include "worldgen/features/stream.h"
#include "worldgen/features/structures.h"

namespace worldgen {
namespace {
using pv::Json;
constexpr int halfSpan = static_cast<int>(bridgeHalfSpan), piece = 2;  // metres
// Low walls, so that riders see the stream; the verge beside them lies half a metre below the road.
constexpr double inner = 5.45, outer = 5.95, wallTop = 0.17, under = -1.5;
constexpr double kerb = vergeOnBridge, kerbTop = -0.16;  // along the wall; the verge ends at its side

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
  // Around the carriageway, from the foot of one wall to that of the other. The verge lies on top.
  constexpr double outline[][2] = {{-kerb, -0.9},     {-kerb, kerbTop}, {-inner, kerbTop}, {-inner, wallTop},
                                   {-outer, wallTop}, {-outer, under},  {outer, under},    {outer, wallTop},
                                   {inner, wallTop},  {inner, kerbTop}, {kerb, kerbTop},   {kerb, -0.9}};
  StructureList list;
  for (int m = -halfSpan; m < halfSpan; m += piece) {
    const Spot from = place(m), to = place(m + piece);
    for (std::size_t i = 0; i + 1 < std::size(outline); ++i) {
      const auto& [x, y] = outline[i];
      const auto& [nextX, nextY] = outline[i + 1];
      list.quad(from.point(nextX, nextY, 0), from.point(x, y, 0), to.point(x, y, 0),
                to.point(nextX, nextY, 0));
    }
  }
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
      list.box(place(m).moved(side * (inner + outer) / 2, -0.35, 0), {0.42f, 0.8f, 0.42f});
    }
  }

  const double at = preset.road.distances()[preset.streamAt];
  Json stone = Json::object();
  stone.set("id", "stone").set("diff", "/textures/structures/masonry.jpg").set("tileM", 2);
  Json meta = Json::object();
  meta.set("format", "pelvantir-bridges/1").set("stride", 16).set("materials", Json::array().push(stone));
  meta.set("spans", Json::array().push(Json::object().set("d0", at - halfSpan).set("d1", at + halfSpan)));
  list.write("bridges", preset.shift, preset.lift, meta, pack);
  std::printf("  a bridge over the stream at %.0f m\n", at);
}

}  // namespace worldgen
