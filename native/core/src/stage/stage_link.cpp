/*
 * Joins two stages where the first road ends and the second begins, and collects the result in a
 * StageLink. linkStages first turns down unfit pairs, then lifts the joint, rasters both stages
 * into one ZoneMap, shares it out and feathers the seam, which it measures before and after. The
 * map is passed on from step to step and gives up its mask at the end, so the order of the calls
 * matters. Figures on the steps are gathered in the stats.
 */
#include "pv/stage/stage_link.h"

#include <cmath>
#include <set>

#include "joint_fill.h"
#include "joint_lift.h"
#include "joint_seam.h"
#include "joint_zone.h"
#include "pv/base/text.h"

namespace pv::stage {
namespace {

// A missing value matches nothing, not even another missing one, so two stages without a datum are
// refused.
bool samePlace(const std::optional<double>& a, const std::optional<double>& b) {
  return a && b && std::abs(*a - *b) < 1e-9;
}

// Why two stages cannot be joined; empty when they can.
std::string refusal(const SceneData& earlier, const SceneData& later) {
  if (!samePlace(earlier.refLat, later.refLat) || !samePlace(earlier.refLon, later.refLon))
    return "different datums";
  // The origins must match exactly, as points of both stages are subtracted from each other
  // without conversion.
  if (!(earlier.origin == later.origin)) return "different rendering origins";
  if (earlier.physicalRoad || later.physicalRoad || earlier.importedRoute || later.importedRoute ||
      earlier.reversed)
    return "not a compiled stage pair";
  const float3 gap = later.roadLine.pointAt(0) - earlier.roadLine.pointAt(earlier.roadLine.length());
  // The distance is measured flat. A difference in height is no reason to refuse, since linkStages
  // takes it up as the step.
  const float apart = std::hypot(gap.x, gap.z);
  return apart < 1 ? "" : formatString("the roads are %.1f m apart at the joint", apart);
}

// Cuts towards zero instead of rounding: 0.0129 m gives 12.
double millimetres(float metres) {
  return std::trunc(metres * 1000);
}

// Expects the heights in ascending order, since the last is reported as the largest. With 200
// heights the first figure is the one at index 190. Without heights neither key is set.
void reportSeam(const std::vector<float>& heights, const char* p95, const char* most, Json& stats) {
  if (heights.empty()) return;
  const std::size_t count = heights.size();
  stats.set(p95, millimetres(heights[std::min(95 * count / 100, count - 1)]));
  stats.set(most, millimetres(heights.back()));
}

// Sets make a key that is repeated within one stage count once.
std::size_t sharedKeys(const SceneData& earlier, const SceneData& later) {
  const std::set<std::string> known(earlier.backdropKeys.begin(), earlier.backdropKeys.end());
  const std::set<std::string> keys(later.backdropKeys.begin(), later.backdropKeys.end());
  return static_cast<std::size_t>(
      std::ranges::count_if(keys, [&](const std::string& key) { return known.contains(key); }));
}

void addCurtain(const ZoneMap& map, const SceneData& stage, Ridden ridden, StageLink& link) {
  const bool first = ridden == Ridden::earlier;
  Curtain curtain = buildCurtain(map, stage.origin, ridden);
  link.stats.set(first ? "curtainEarlier" : "curtainLater",
                 Json::object().set("edges", curtain.edges).set("maxMm", millimetres(curtain.tallestM)));
  link.curtains[first ? 0 : 1] = std::move(curtain.mesh);
}

}  // namespace

// A refusal comes before either scene is changed and gives an empty result; the reason is written
// only if the caller passed a place for it.
std::optional<StageLink> linkStages(SceneData& first, SceneData& second, std::string* why,
                                    double (*nowSeconds)()) {
  const double started = nowSeconds();
  if (const std::string reason = refusal(first, second); !reason.empty()) {
    if (why) *why = reason;
    return {};
  }
  const float3 end = first.roadLine.pointAt(first.roadLine.length()), start = second.roadLine.pointAt(0);
  StageLink link;
  link.step = start.y - end.y;
  // The ramp has 60 m for each metre of step, held between 40 and 200 m: a step of 0.5 m gives 40,
  // 2 m gives 120 and 5 m gives 200.
  link.ramp = std::max(std::min(60 * std::abs(link.step), 200.0f), 40.0f);
  Json& stats = link.stats = Json::object();
  stats.set("stepMm", std::round(link.step * 1000)).set("rampM", std::trunc(link.ramp));
  stats.set("gapMm", std::round(std::hypot(start.x - end.x, start.z - end.z) * 1000));

  JointSide earlier(first), later(second);
  const LiftCounts lifted = liftJoint(earlier, later, link);
  stats.set("liftedRowsEarlier", lifted.rowsEarlier).set("liftedRowsLater", lifted.rowsLater);
  stats.set("liftedVertices", lifted.vertices);
  const double liftDone = nowSeconds();

  const Zone zone = {link.joint.x - Zone::size / 2, link.joint.z - Zone::size / 2};
  link.zone = {zone.x0, zone.z0, 1 / joint::cellM, joint::cells};
  ZoneMap map = rasterZone(zone, earlier, later);
  erode(map);
  const double rasterDone = nowSeconds();
  shareOut(map, link.road, second.roadLine);
  const double ownerDone = nowSeconds();

  // Must be measured before featherSeam runs; the same measure is taken again afterwards for
  // comparison.
  reportSeam(seamHeights(map), "seamBeforeP95Mm", "seamBeforeMaxMm", stats);
  stats.set("featheredVertices", featherSeam(map, earlier, later, link));
  const std::vector<float> seam = seamHeights(map);
  stats.set("seamCells", seam.size());
  if (!seam.empty()) stats.set("seamP50Mm", millimetres(seam[seam.size() / 2]));
  reportSeam(seam, "seamP95Mm", "seamMaxMm", stats);
  stats.set("bothCovered", map.bothCovered).set("rasterTris", map.triangles);

  // The stage whose keep set is built goes first and its neighbour second, hence the swapped
  // arguments.
  link.keepEarlier = buildKeepSets(zone, earlier, later);
  link.keepLater = buildKeepSets(zone, later, earlier);
  stats.set("neighbourEarlier", keepSummary(link.keepEarlier));
  stats.set("neighbourLater", keepSummary(link.keepLater));
  stats.set("sharedTileKeys", sharedKeys(first, second));

  weldRoads(first, second);
  Corner corner = buildWedge(first, second, link);
  if (corner.degrees) stats.set("cornerDeg", *corner.degrees);
  // The area is noted only if there is a wedge, and the test has to come before the wedge is moved
  // into the link.
  if (corner.wedge) stats.set("wedgeM2", corner.areaM2);
  link.wedge = std::move(corner.wedge);
  // Both curtains take the first stage's origin, which refusal has already found equal to the
  // second's.
  addCurtain(map, first, Ridden::earlier, link);
  addCurtain(map, first, Ridden::later, link);
  markSeam(map);
  // Takes the mask out of the map, so whatever still needs it there has to run earlier.
  link.mask = std::move(map.mask);

  const auto ms = [](double from, double to) { return std::trunc((to - from) * 1000); };
  stats.set("ms", Json::object()
                      .set("lift", ms(started, liftDone))
                      .set("raster", ms(liftDone, rasterDone))
                      .set("owner", ms(rasterDone, ownerDone))
                      .set("total", ms(started, nowSeconds())));
  stats.set("maskMB", 4);
  return link;
}

}  // namespace pv::stage
