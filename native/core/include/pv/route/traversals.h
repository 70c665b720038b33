#pragma once
#include <cstdint>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "pv/base/json.h"

namespace pv {

// Where a route distance lies on the physical road.
struct TraversalLocation {
  std::int32_t traversal = 0;
  std::int32_t segment = 0;
  std::int32_t direction = 1;
  double s = 0;  // from the segment's start
  bool owner = true;
};

// A route that may ride one road more than once: segments of road laid end to end on one axis, and the order
// and direction in which they are ridden. Route distances are source distances. Built with the stage, read
// only.
struct RoadTraversals {
  struct Segment {
    double d0 = 0, d1 = 0;  // on the common axis
  };
  struct Traversal {
    std::int32_t segment = 0;
    std::int32_t direction = 1;  // or -1: against the segment
    double s0 = 0, s1 = 0;       // from the segment's d0, in riding order
    double routeD0 = 0, routeD1 = 0;
    bool owner = true;
  };

  std::vector<Segment> segments;
  std::vector<Traversal> traversals;  // never empty, in route order
  double totalDistance = 0;
  std::vector<double> turnarounds;  // where the route turns back on the same segment

  std::size_t traversalAt(double distance) const;
  TraversalLocation locate(double distance) const;
  // One distance for each traversal of the segment; one that does not reach s gives its nearest end.
  std::vector<double> passesAt(std::int32_t segment, double s) const;
  // How far b is from the place at a, however that place was reached.
  double nearestPass(double a, double b) const;
  // 40 m behind an earlier pass of the place that lies toEnd before the route's end; 0 when there is none.
  double earlierPass(double toEnd) const;

  // The stretches of the axis that the route touches between two distances.
  std::vector<std::pair<double, double>> overlaps(double from, double to) const;
  // The same as cells of the axis. Exact asks that the middle of the cell's road is touched.
  std::set<std::int32_t> segmentCells(double from, double to, double cellSize, bool exact) const;

 private:
  // use(segment, low, high), the range on the axis.
  template <typename Use>
  void forEachOverlap(double from, double to, Use use) const;
};

// Empty unless everything that the document names is there and sound.
std::optional<RoadTraversals> parseTraversals(const Json& document);

}  // namespace pv
