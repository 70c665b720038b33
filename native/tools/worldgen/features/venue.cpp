/*
 * Furnishes the last stretch of a road with an arch, a chequered line, barriers, two tents and
 * flags, and writes them as one list of structures. Spots on the road come from beforeEnd, and the
 * helpers place their parts relative to them; tents and flags then take their height from the
 * land. The list keeps the last material set, so the order of use and add calls matters.
 */
#include "worldgen/features/venue.h"

#include <algorithm>
#include <cmath>

#include "worldgen/features/structures.h"
#include "worldgen/road_mesh.h"

namespace worldgen {
namespace {
using pv::Json;

// These numbers go into the records, and materials() lists its entries in the same order, so the
// two have to change together.
enum Material { dark, chalk, steel, sky, red, banner, boards, flags };
constexpr float arch = roadHalfWidth + 0.9f;  // from the road's middle to a post
constexpr int barrierM = 60;
constexpr float boardLength = 2.34f, flagWidth = 0.95f;  // as their pictures have them, four side by side

Json materials() {
  Json list = Json::array();
  const auto add = [&](const char* id, int tint) {
    list.push(Json::object().set("id", id).set("tint", tint));
  };
  add("dark", 0x1c222c), add("chalk", 0xededE5), add("steel", 0x8b9199);
  add("sky", 0xadc6f4), add("red", 0xbc211e);
  const auto cloth = [&](const std::string& id, float width) {
    list.push(Json::object()
                  .set("id", id)
                  .set("diff", "/textures/structures/" + id + ".png")
                  .set("tileM", width)
                  .set("cutout", id == "flags"));
  };
  // The width is that of the whole picture in metres, the same measure in which panels give their
  // offset into it.
  cloth("banner", 2 * arch), cloth("boards", 4 * boardLength), cloth("flags", 4 * flagWidth);
  return list;
}

// Where the road is, some metres before its end; looking along it, so that the rider sees the front.
Spot beforeEnd(const Preset& preset, double metres) {
  const std::size_t last = preset.road.points.size() - 1;
  // With points 4 m apart and the last numbered 100, 22 m are 5.5 steps back: i is 94 and share
  // 0.5, halfway between points 94 and 95. The limit keeps i from falling below 0 on a short road,
  // which still needs two points.
  const double back = std::min(metres / preset.road.step(), static_cast<double>(last) - 1);
  const std::size_t i = last - static_cast<std::size_t>(back) - 1;
  const double share = 1 - (back - std::floor(back));
  const pv::double3 &a = preset.road.points[i], &b = preset.road.points[i + 1];
  const pv::double2 t = preset.road.direction(i);
  return {{a.x + (b.x - a.x) * share, a.y + (b.y - a.y) * share, a.z + (b.z - a.z) * share}, {-t.y, t.x}};
}

void addArch(StructureList& list, const Spot& road) {
  // Tubes of air, with the word on cloth before them.
  constexpr double radius = 0.42, side = arch + radius, corner = 1.5, top = 5.35;
  const auto tube = [&](double x, double y, double toX, double toY) {
    list.tube(road.point(x, y, 0), road.point(toX, toY, 0), static_cast<float>(radius));
  };
  for (const double way : {-1.0, 1.0}) {
    list.use(dark);
    list.box(road.moved(way * side, -0.1, 0), {0.55f, 0.2f, 0.75f});
    list.use(red);
    // The pieces overlap so that no joint gapes: this leg ends at 3.97 m, and the slanting one
    // starts at 3.79 m.
    tube(way * side, -0.2, way * side, top - corner + 0.12);
    tube(way * (side + 0.06), top - corner - 0.06, way * (side - corner + 0.06), top + 0.06);
  }
  // Still red from the loop, which ends on that material.
  tube(-side + corner - 0.12, top, side - corner + 0.12, top);
  list.use(banner);
  const float reach = arch - 0.75f;
  // Turning twice makes half a circle, so the word can be read from both sides. The offset skips
  // 0.75 m of the picture, as much as is left over at its other end, which keeps the word in the
  // middle.
  for (const Spot& front : {road, road.turned().turned()})
    list.panel(front.moved(0, top, radius + 0.03), reach, 0.40f, arch - reach);

  constexpr int squares = 13;
  constexpr float half = roadHalfWidth / squares;
  for (int i = 0; i < 2 * squares; ++i) {
    const int column = i / 2, row = i % 2;
    list.use((column + row) % 2 ? dark : chalk);
    // Two rows of 13 meet at the line. Column 0 has its middle at -12 halves and column 12 at +12,
    // so the outer edges fall just on the road's edges.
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
      // Turned, its x runs along the road, and its panels face across it.
      const Spot barrier = road.moved(side * (arch - 0.1), 0, 0).turned();
      list.use(boards);
      // Two barriers in a row show the same board: 0 and 1 the first, 2 and 3 the second, and 8
      // starts again with the first.
      for (const Spot& face : {barrier, barrier.turned().turned()})
        list.panel(face.moved(0, 0.60, 0.015), boardLength / 2, 0.40f,
                   static_cast<float>(i / 2 % 4) * boardLength);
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
  // The highest corner sets the floor, so that the ground does not rise above it at any post. The
  // posts reach 0.8 m further down to meet lower ground at the others.
  middle.at.y = highest;
  for (int i = 0; i < 4; ++i) {
    const auto& [x, z] = signs[i];
    const auto& [nextX, nextZ] = signs[(i + 1) % 4];
    list.use(steel);
    list.post(middle.moved(x * half, -0.8, z * half), 0.04f, static_cast<float>(eaves) + 0.8f);
    list.use(cloth);
    const pv::double3 peak = middle.point(0, top, 0);
    // The peak counts twice, which makes a triangle of the four corners.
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

void addFlag(StructureList& list, const Land& land, Spot foot, int print) {
  constexpr float height = 4.6f, cloth = 1.9f;  // half as long
  foot.at.y = land.height(foot.at.x, foot.at.z) - 0.3;
  list.use(steel);
  list.post(foot, 0.025f, height);
  list.use(flags);
  // The cloth hangs from the top of the post, 4.6 m above its foot, down to 0.8 m, and starts at
  // the post's middle. print picks one of the four flags in the picture.
  list.panel(foot.moved(flagWidth / 2, height - cloth, 0.03), flagWidth / 2, cloth,
             static_cast<float>(print) * flagWidth);
}
}  // namespace

void addVenue(const Preset& preset, const Land& land, const Json& laps, tools::PackWriter& pack) {
  StructureList list;
  addArch(list, beforeEnd(preset, 2));
  addBarriers(list, preset);
  const Spot tents = beforeEnd(preset, 22);
  addTent(list, land, tents.moved(8.2, 0, 0), chalk);
  addTent(list, land, tents.moved(8.2, 0, 5.5), sky);
  for (int i = 0; i < 8; ++i) {
    // Whole-number division puts flags in pairs, left and right, at 6, 21, 36 and 51 m before the
    // end, each pair with a print of its own.
    const Spot road = beforeEnd(preset, 6 + i / 2 * 15);
    addFlag(list, land, road.moved(i % 2 ? 5.4 : -5.4, 0, 0), i / 2);
  }

  Json meta = Json::object();
  // The stride has to match the numbers in a record of StructureList.
  meta.set("format", "pelvantir-venue/1").set("stride", 16).set("name", preset.title);
  meta.set("kind", laps ? "circuit" : "finish").set("materials", materials());
  // The same 2 m before the end at which the arch stands.
  meta.set("groups", Json::array().push(Json::object().set("d", preset.road.length() - 2)));
  if (laps) meta.set("route", Json::object().set("laps", laps));
  list.write("venue", preset.shift, preset.lift, meta, pack);
}

}  // namespace worldgen
