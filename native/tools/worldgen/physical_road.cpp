#include "worldgen/physical_road.h"

#include <vector>

#include "worldgen/road_mesh.h"

namespace worldgen {
namespace {
using pv::Json;

double mapLength(const Road& road) {
  return static_cast<double>(road.points.size() - 1) * road.step();
}

Json traversal(double from, double to, double routeFrom, double length, bool owner) {
  Json out = Json::object();
  out.set("segment", 0)
      .set("s0", from)
      .set("s1", to)
      .set("routeD0", routeFrom)
      .set("routeD1", routeFrom + length);
  return out.set("direction", from < to ? 1 : -1).set("owner", owner);
}

Json document(double length, const Json& traversals) {
  Json out = Json::object();
  out.set("segments", Json::array().push(Json::object().set("d0", 0).set("d1", length)));
  return out.set("traversals", traversals)
      .set("totalDistance", length * static_cast<double>(traversals.size()));
}

// One box of a structure: middle, two axes, half lengths, then material, shape and group.
void addBox(std::vector<float>& boxes, pv::double3 middle, pv::double2 along, float across, float high,
            float deep) {
  for (const double v : {middle.x, middle.y, middle.z, -along.y, 0.0, along.x, 0.0, 1.0, 0.0}) {
    boxes.push_back(static_cast<float>(v));
  }
  boxes.insert(boxes.end(), {across, high, deep, 0, 0, 0, 0});
}

void addFinish(const Preset& preset, double lap, int laps, tools::PackWriter& pack) {
  const pv::double3 p = preset.road.points.back();
  const pv::double2 t = preset.road.direction(preset.road.points.size() - 1);
  const auto place = [&](double right, double up) {
    return pv::double3{p.x - t.y * right + preset.shift, p.y + up + preset.lift,
                       p.z + t.x * right + preset.shift};
  };
  std::vector<float> boxes;
  constexpr double post = roadHalfWidth + 0.9;
  addBox(boxes, place(-post, 2.2), t, 0.28f, 2.8f, 0.28f);
  addBox(boxes, place(post, 2.2), t, 0.28f, 2.8f, 0.28f);
  addBox(boxes, place(0, 5.4), t, static_cast<float>(post) + 0.28f, 0.5f, 0.32f);
  pack.add("venue/boxes", boxes);

  Json lines = Json::array();
  for (int i = 1; i <= laps; ++i) lines.push(lap * i);
  Json plan = Json::object();
  plan.set("lines", lines).set("startD", 0).set("laps", laps).set("lapM", lap);
  Json material = Json::object();
  material.set("id", "arch")
      .set("diff", "/textures/road/asphalt_diff.jpg")
      .set("nor", "/textures/road/asphalt_nor.jpg");
  material.set("tint", 0xd8472b);
  Json meta = Json::object();
  meta.set("format", "pelvantir-venue/1").set("stride", 16).set("kind", "circuit").set("name", preset.title);
  meta.set("groups", Json::array().push(Json::object().set("d", 0)))
      .set("materials", Json::array().push(material));
  pack.addJson("venue/meta", meta.set("route", Json::object().set("laps", plan)));
}
}  // namespace

Passes outAndBack(const Road& road) {
  Passes passes;
  passes.ridden.points = road.points;
  passes.ridden.points.insert(passes.ridden.points.end(), road.points.rbegin() + 1, road.points.rend());
  const double length = mapLength(road);
  passes.traversals = document(length, Json::array()
                                           .push(traversal(0, length, 0, length, true))
                                           .push(traversal(length, 0, length, length, false)));
  return passes;
}

Passes inLaps(const Road& road, int laps) {
  Passes passes;
  passes.laps = laps;
  const double length = mapLength(road);
  Json list = Json::array();
  for (int i = 0; i < laps; ++i) {
    passes.ridden.points.insert(passes.ridden.points.end(), road.points.begin() + (i > 0 ? 1 : 0),
                                road.points.end());
    list.push(traversal(0, length, length * i, length, i == 0));
  }
  passes.traversals = document(length, list);
  return passes;
}

void addPasses(const Preset& preset, const Passes& passes, tools::PackWriter& pack) {
  std::vector<double> centre;
  for (const pv::double3& p : passes.ridden.points) {
    centre.insert(centre.end(), {p.x + preset.shift, p.y + preset.lift, p.z + preset.shift});
  }
  tools::SectionOptions spacing;
  spacing.entry = Json::object().set("step", preset.road.step());
  pack.add("path/centre", centre, spacing);
  pack.meta().set("physicalRoads", Json::object().set("path", "path/centre"));
  if (passes.laps > 0) addFinish(preset, mapLength(preset.road), passes.laps, pack);
}

}  // namespace worldgen
