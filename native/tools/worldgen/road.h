#pragma once
#include <vector>

#include "pv/math/vector.h"

namespace worldgen {

// A road's middle line: points at even steps of about a metre, in package axes (x east, y up, z south). The
// last point of a closed road is its first one again.
struct Road {
  std::vector<pv::double3> points;
  bool closed = false;

  double step() const;    // between two points, on the map
  double length() const;  // along the slope, as it is ridden
  // Distance along the slope at every point.
  std::vector<double> distances() const;
  pv::double2 direction(std::size_t index) const;  // of travel, length 1
};

// A smooth line through control points: centripetal Catmull-Rom on the map, heights without a wave between
// two points. Only the stretch between the controls first and last is kept, so that two worlds can share one
// line.
Road roadThrough(const std::vector<pv::double3>& controls, bool closed, int first, int last);

// The rectangle that a road lies in.
struct Extent {
  double left = 0, right = 0, top = 0, bottom = 0;  // x from left to right, z from top to bottom
};
Extent extentOf(const Road& road);

// Nobody sees a road end where a ride does: it goes on straight and levels out.
enum class RoadEnd { start, finish };
Road beyond(const Road& road, RoadEnd end);

// The beginning of a road, open.
Road firstMetres(const Road& road, double length);

}  // namespace worldgen
