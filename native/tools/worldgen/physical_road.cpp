/*
 * Describes a ride that passes over the same road more than once. outAndBack and inLaps string the
 * road's points together as they are ridden and list the passes as traversals of one single
 * segment, the first of them its owner. addPasses then packs the ridden centre line, moved by the
 * preset's shift and lift.
 */
#include "worldgen/physical_road.h"

#include <vector>

namespace worldgen {
namespace {
using pv::Json;

// There is one step fewer than there are points: 101 points with a step of 1 m make 100 m.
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

// The lines that the rider crosses, counted from the first start.
Json lapPlan(double lap, int laps) {
  Json lines = Json::array();
  for (int i = 1; i <= laps; ++i) lines.push(lap * i);
  return Json::object().set("lines", lines).set("startD", 0).set("laps", laps).set("lapM", lap);
}
}  // namespace

Passes outAndBack(const Road& road) {
  Passes passes;
  passes.ridden.points = road.points;
  // The turning point is left out of the way back, or it would come twice: A, B, C becomes A, B,
  // C, B, A.
  passes.ridden.points.insert(passes.ridden.points.end(), road.points.rbegin() + 1, road.points.rend());
  const double length = mapLength(road);
  passes.traversals = document(length, Json::array()
                                           .push(traversal(0, length, 0, length, true))
                                           .push(traversal(length, 0, length, length, false)));
  return passes;
}

Passes inLaps(const Road& road, int laps) {
  Passes passes;
  const double length = mapLength(road);
  passes.laps = lapPlan(length, laps);
  Json list = Json::array();
  for (int i = 0; i < laps; ++i) {
    // From the second lap on the first point is left out, as the end of the lap before stands for
    // it: 4 points in 2 laps make 7.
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
  // The step is that of preset.road, so the passes must have been made from a road with the same
  // step.
  spacing.entry = Json::object().set("step", preset.road.step());
  pack.add("path/centre", centre, spacing);
  pack.meta().set("physicalRoads", Json::object().set("path", "path/centre"));
}

}  // namespace worldgen
