#pragma once
#include <cstdint>
#include <utility>
#include <vector>

namespace pv {

// A route of several stages ridden one after the other: which stage a distance along the whole route lies in.
struct StageSpans {
  std::vector<double> lengths;       // metres, never negative
  std::vector<double> starts = {0};  // one more than lengths: the last is the whole route

  StageSpans() = default;
  explicit StageSpans(const std::vector<double>& stageLengths);

  // The stage and the distance in it. A border belongs to the later stage. The first one while no length is known.
  std::pair<std::int32_t, double> locate(double routeDistance) const;
  // scale is the length of the stage's built road divided by the stage's length here.
  double routeDistance(std::int32_t stage, double distanceOnRoad, double scale) const;
};

}  // namespace pv
