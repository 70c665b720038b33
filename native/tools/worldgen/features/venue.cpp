#include "worldgen/features/venue.h"

#include <algorithm>
#include <cmath>

#include "worldgen/features/structures.h"
#include "worldgen/road_mesh.h"

namespace worldgen {
namespace {
using pv::Json;

enum Material { dark, chalk, steel, peach, sky, red, banner };
constexpr float arch = roadHalfWidth + 0.9f;  // from the road's middle to a post
constexpr int barrierM = 60;

Json materials() {
  Json list = Json::array();
  const auto add = [&](const char* id, int tint) {
    list.push(Json::object().set("id", id).set("tint", tint));
  };
  add("dark", 0x1c222c), add("chalk", 0xededE5), add("steel", 0x8b9199);
  add("peach", 0xffb593), add("sky", 0xadc6f4), add("red", 0xbc211e);
  Json cloth = Json::object();
  cloth.set("id", "banner").set("diff", "/textures/structures/banner.png").set("tileM", 2 * arch);
  return list.push(cloth);
}

// Where the road is, some metres before its end; looking along it, so that the rider sees the front.
Spot beforeEnd(const Preset& preset, double metres) {
  const std::size_t last = preset.road.points.size() - 1;
  const auto back = static_cast<std::size_t>(std::lround(metres / preset.road.step()));
  const std::size_t i = last - std::min(back, last);
  const pv::double2 t = preset.road.direction(i);
  return {preset.road.points[i], {-t.y, t.x}};
}

void addArch(StructureList& list, const Spot& road) {
  for (const float side : {-arch, arch}) {
    list.use(dark);
    list.box(road.moved(side, 0, 0), {0.45f, 0.3f, 0.45f});
    list.use(peach);
    list.box(road.moved(side, 3, 0), {0.2f, 3, 0.2f});
  }
  list.use(dark);
  list.box(road.moved(0, 5.35, 0), {arch + 0.2f, 0.65f, 0.16f});
  list.use(banner);
  list.panel(road.moved(0, 5.35, 0.17), arch, 0.52f);
  list.panel(road.turned().turned().moved(0, 5.35, 0.17), arch, 0.52f);

  constexpr int squares = 13;
  constexpr float half = roadHalfWidth / squares;
  for (int i = 0; i < 2 * squares; ++i) {
    const int column = i / 2, row = i % 2;
    list.use((column + row) % 2 ? dark : chalk);
    list.box(road.moved((2 * column + 1) * half - roadHalfWidth, 0.015, (row - 0.5) * 2 * half),
             {half, 0.015f, half});
  }
}

// Barriers follow the road; so each is one of its own.
void addBarriers(StructureList& list, const Preset& preset) {
  constexpr double length = 2.5;
  for (int i = 0; i < static_cast<int>(barrierM / length); ++i) {
    const Spot road = beforeEnd(preset, 3.5 + (i + 0.5) * length);
    for (const double side : {-1.0, 1.0}) {
      const Spot barrier = road.moved(side * (arch - 0.1), 0, 0).turned();
      list.use(i % 6 == 5 ? chalk : i % 3 == 2 ? sky : peach);
      list.box(barrier.moved(0, 0.58, 0), {1.17f, 0.4f, 0.015f});
      list.use(steel);
      list.bar(barrier.moved(0, 1.05, 0), 0.025f, 1.22f);
      for (const double end : {-1.1, 1.1}) {
        list.box(barrier.moved(end, 0.5, 0), {0.02f, 0.55f, 0.02f});
        list.box(barrier.moved(end, 0.03, 0), {0.03f, 0.03f, 0.3f});
      }
    }
  }
}

void addTent(StructureList& list, const Land& land, Spot middle, Material cloth) {
  constexpr double half = 1.9, eaves = 2.3, top = 3.9;
  const double signs[][2] = {{-1, -1}, {-1, 1}, {1, 1}, {1, -1}};  // around, so that each roof looks up
  double highest = -1e9;
  for (const auto& [x, z] : signs) {
    const pv::double3 corner = middle.point(x * half, 0, z * half);
    highest = std::max(highest, static_cast<double>(land.height(corner.x, corner.z)));
  }
  middle.at.y = highest;
  for (int i = 0; i < 4; ++i) {
    const auto& [x, z] = signs[i];
    const auto& [nextX, nextZ] = signs[(i + 1) % 4];
    list.use(steel);
    list.post(middle.moved(x * half, -0.8, z * half), 0.04f, static_cast<float>(eaves) + 0.8f);
    list.use(cloth);
    const pv::double3 peak = middle.point(0, top, 0);
    list.quad(middle.point(x * 2, eaves, z * 2), middle.point(nextX * 2, eaves, nextZ * 2), peak, peak);
  }
  list.use(chalk);
  for (const double side : {-1.0, 1.0}) {
    list.box(middle.moved(0, eaves - 0.15, side * 2), {2, 0.15f, 0.01f});
    list.box(middle.turned().moved(0, eaves - 0.15, side * 2), {2, 0.15f, 0.01f});
  }
  list.use(dark);
  list.box(middle.moved(0, 0.4, 0.4), {1.2f, 0.4f, 0.35f});  // a table
}

void addFlag(StructureList& list, const Land& land, Spot foot, Material cloth) {
  constexpr float height = 6.5f;
  foot.at.y = land.height(foot.at.x, foot.at.z) - 0.3;
  list.use(steel);
  list.post(foot, 0.045f, height);
  list.use(cloth);
  list.box(foot.moved(0.5, height - 1.5, 0), {0.45f, 1.4f, 0.01f});
}
}  // namespace

void addVenue(const Preset& preset, const Land& land, const Json& laps, tools::PackWriter& pack) {
  StructureList list;
  addArch(list, beforeEnd(preset, 2));
  addBarriers(list, preset);
  const Spot tents = beforeEnd(preset, 22);
  addTent(list, land, tents.moved(8.2, 0, 0), chalk);
  addTent(list, land, tents.moved(8.2, 0, 5.5), sky);
  constexpr Material flags[] = {peach, sky, red, chalk};
  for (int i = 0; i < 8; ++i) {
    const Spot road = beforeEnd(preset, 6 + i / 2 * 15);
    addFlag(list, land, road.moved(i % 2 ? 5.4 : -5.4, 0, 0), flags[i / 2]);
  }

  Json meta = Json::object();
  meta.set("format", "pelvantir-venue/1").set("stride", 16).set("name", preset.title);
  meta.set("kind", laps ? "circuit" : "finish").set("materials", materials());
  meta.set("groups", Json::array().push(Json::object().set("d", preset.road.length() - 2)));
  if (laps) meta.set("route", Json::object().set("laps", laps));
  list.write("venue", preset.shift, preset.lift, meta, pack);
}

}  // namespace worldgen
