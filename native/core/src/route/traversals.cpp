/*
 * Relates distances along a route to places on the road segments it runs over, where one segment
 * may be ridden several times and in both directions. parseTraversals builds the table from a
 * document, and the lookups read it without changing it. A route distance is first resolved to a
 * traversal and a position s on its segment; from there the other traversals of that segment give
 * the further passes of the same place. Ranges of route distance are mapped to stretches of
 * segments in the same linear way.
 */
#include "pv/route/traversals.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "pv/base/number.h"

namespace pv {

namespace {

constexpr double longestRoadM = 2'000'000;  // counts of cells come from these numbers

// NaN fails the comparison too, so it is refused like a number that is too large.
std::optional<double> distanceIn(const Json& item, const char* key) {
  const auto value = item[key].asNumber();
  return value && std::abs(*value) <= longestRoadM ? value : std::nullopt;
}

// The share of the way from a to b at which value lies, held between 0 and 1.
double shareOf(double value, double a, double b) {
  // Also works when the values fall: 30 on the way from 100 to 0 gives -70 / -100 = 0.7. That is
  // how a segment ridden backwards is handled.
  return a == b ? 0 : std::clamp((value - a) / (b - a), 0.0, 1.0);
}

std::optional<RoadTraversals::Traversal> readTraversal(const Json& item, std::size_t segments) {
  const auto segment = item.get("segment").asInt();
  const auto s0 = distanceIn(item, "s0");
  const auto s1 = distanceIn(item, "s1");
  const auto routeD0 = distanceIn(item, "routeD0");
  const auto routeD1 = distanceIn(item, "routeD1");
  if (!segment || !s0 || !s1 || !routeD0 || !routeD1) return std::nullopt;
  // forEachOverlap uses this number as an index without a check of its own.
  if (*segment < 0 || *segment >= static_cast<std::int64_t>(segments)) return std::nullopt;
  return RoadTraversals::Traversal{static_cast<std::int32_t>(*segment),
                                   item.get("direction").asNumber().value_or(1) < 0 ? -1 : 1,
                                   *s0,
                                   *s1,
                                   *routeD0,
                                   *routeD1,
                                   item.get("owner").asBool().value_or(true)};
}

}  // namespace

// One unusable item refuses the whole document. Segments are read first because a traversal's
// segment number is checked against their count.
std::optional<RoadTraversals> parseTraversals(const Json& document) {
  RoadTraversals road;
  for (const Json& item : document.get("segments").items()) {
    const auto d0 = distanceIn(item, "d0");
    const auto d1 = distanceIn(item, "d1");
    if (!d0 || !d1) return std::nullopt;
    road.segments.push_back({*d0, *d1});
  }
  for (const Json& item : document.get("traversals").items()) {
    const auto traversal = readTraversal(item, road.segments.size());
    if (!traversal) return std::nullopt;
    road.traversals.push_back(*traversal);
  }
  if (road.traversals.empty()) return std::nullopt;

  const Json total = document.get("totalDistance");
  road.totalDistance = road.traversals.back().routeD1;
  // A total that is no number leaves the end of the last traversal in force, while a number out of
  // range refuses the document.
  if (total.asNumber()) {
    const auto stated = distanceIn(document, "totalDistance");
    if (!stated) return std::nullopt;
    road.totalDistance = *stated;
  }
  for (std::size_t i = 1; i < road.traversals.size(); ++i) {
    const auto& before = road.traversals[i - 1];
    const auto& after = road.traversals[i];
    // Riding the same segment twice in a row in opposite directions means that the rider turned
    // where the first ride ended.
    if (before.segment == after.segment && before.direction != after.direction) {
      road.turnarounds.push_back(before.routeD1);
    }
  }
  return road;
}

// Needs traversals sorted by routeD0. With starts at 0 and 500, distance 500 gives index 1, and a
// distance before the first start gives index 0.
std::size_t RoadTraversals::traversalAt(double distance) const {
  const auto after = std::upper_bound(traversals.begin(), traversals.end(), distance,
                                      [](double d, const Traversal& item) { return d < item.routeD0; });
  return after == traversals.begin() ? 0 : static_cast<std::size_t>(after - traversals.begin()) - 1;
}

TraversalLocation RoadTraversals::locate(double distance) const {
  const std::size_t at = traversalAt(distance);
  // Needs at least one traversal, which parseTraversals ensures.
  const Traversal& item = traversals[at];
  // For NaN the search above ends on the last traversal, and a share of 0 places it at that
  // traversal's start.
  const double t = std::isnan(distance) || item.routeD1 <= item.routeD0
                       ? 0
                       : shareOf(distance, item.routeD0, item.routeD1);
  return {static_cast<std::int32_t>(at), item.segment, item.direction, item.s0 + (item.s1 - item.s0) * t,
          item.owner};
}

// Gives one route distance for each traversal of the segment. shareOf holds s within the part
// ridden, so a traversal that does not reach s answers with its nearer end.
std::vector<double> RoadTraversals::passesAt(std::int32_t segment, double s) const {
  std::vector<double> passes;
  for (const Traversal& item : traversals) {
    if (item.segment != segment) continue;
    passes.push_back(item.routeD0 + (item.routeD1 - item.routeD0) * shareOf(s, item.s0, item.s1));
  }
  return passes;
}

// Measures how far b is from the closest pass of the place at a. On a road ridden out from 0 to
// 1000 and back until 2000, a = 300 has passes at 300 and 1700, so b = 1690 is 10 away.
double RoadTraversals::nearestPass(double a, double b) const {
  const TraversalLocation place = locate(a);
  double nearest = std::numeric_limits<double>::max();
  for (const Traversal& item : traversals) {  // called for every rider in every frame: no list
    if (item.segment != place.segment) continue;
    const double pass = item.routeD0 + (item.routeD1 - item.routeD0) * shareOf(place.s, item.s0, item.s1);
    nearest = std::min(nearest, std::abs(pass - b));
  }
  return nearest;
}

// Takes the distance left to the end and finds the latest pass of this place that lies more than
// 50 back, which leaves out the current one. The answer is 40 beyond that pass, or 0 when there is
// none.
double RoadTraversals::earlierPass(double toEnd) const {
  constexpr double apart = 50;
  constexpr double onward = 40;
  const double distance = totalDistance - toEnd;
  const TraversalLocation place = locate(distance);
  std::optional<double> latest;
  for (const double pass : passesAt(place.segment, place.s)) {
    if (pass < distance - apart && (!latest || pass > *latest)) latest = pass;
  }
  return latest ? *latest + onward : 0;
}

template <typename Use>
void RoadTraversals::forEachOverlap(double from, double to, Use use) const {
  for (const Traversal& item : traversals) {
    // Ranges that only touch at an end do not overlap.
    if (from >= item.routeD1 || to <= item.routeD0) continue;
    const double size = item.routeD1 - item.routeD0;
    // A traversal without length on the route counts in full when it lies inside the range.
    const double enter = size > 0 ? (std::max(from, item.routeD0) - item.routeD0) / size : 0;
    const double leave = size > 0 ? (std::min(to, item.routeD1) - item.routeD0) / size : 1;
    const double a = item.s0 + (item.s1 - item.s0) * enter;
    const double b = item.s0 + (item.s1 - item.s0) * leave;
    const Segment& segment = segments[static_cast<std::size_t>(item.segment)];
    // s counts from the start of the segment, so d0 is added. On a backward ride a is the larger
    // end, hence min and max.
    use(segment, segment.d0 + std::min(a, b), segment.d0 + std::max(a, b));
  }
}

std::vector<std::pair<double, double>> RoadTraversals::overlaps(double from, double to) const {
  std::vector<std::pair<double, double>> ranges;
  forEachOverlap(from, to, [&](const Segment&, double low, double high) { ranges.emplace_back(low, high); });
  return ranges;
}

std::set<std::int32_t> RoadTraversals::segmentCells(double from, double to, double cellSize,
                                                    bool exact) const {
  constexpr double hair = 0.000001;
  std::set<std::int32_t> cells;
  if (!(cellSize > 0)) return cells;
  forEachOverlap(from, to, [&](const Segment& segment, double low, double high) {
    // Without exact, a stretch from 0 to 100 in cells of 10 ends with cell 9; the hair keeps its
    // end from opening cell 10.
    const double end = exact ? high : std::max(high - hair, low);
    const std::int32_t last = toInt32(std::floor(end / cellSize));
    for (std::int32_t cell = toInt32(std::floor(low / cellSize)); cell <= last; ++cell) {
      const double middle =
          (std::max(segment.d0, cell * cellSize) + std::min(segment.d1, (cell + 1) * cellSize)) / 2;
      // With exact, a cell counts only if the middle of its part inside the segment is covered. On
      // a segment from 0 to 100, the stretch from 6 to 24 gives cell 1 alone, and without exact
      // cells 0, 1 and 2.
      if (!exact || (middle >= low - hair && middle <= high + hair)) cells.insert(cell);
    }
  });
  return cells;
}

}  // namespace pv
