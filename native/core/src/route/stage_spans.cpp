/*
 * Lays stages end to end and converts between a distance along the whole route and a stage with a
 * distance inside it. starts holds the running sums, so it must have a first entry before the
 * constructor adds to it.
 */
#include "pv/route/stage_spans.h"

#include <algorithm>

namespace pv {

StageSpans::StageSpans(const std::vector<double>& stageLengths) {
  for (const double length : stageLengths) {
    lengths.push_back(length > 0 ? length : 0);
    starts.push_back(starts.back() + lengths.back());
  }
}

std::pair<std::int32_t, double> StageSpans::locate(double routeDistance) const {
  if (starts.back() <= 0 || !(routeDistance > 0)) return {0, 0};
  const auto last = static_cast<std::int32_t>(lengths.size()) - 1;
  if (routeDistance >= starts.back()) return {last, lengths.back()};
  // With stages of 100 and 200, starts is 0, 100, 300. Distance 100 finds the 300 and gives stage
  // 1 at 0, so a border belongs to the later stage.
  const auto next = std::upper_bound(starts.begin() + 1, starts.end(), routeDistance);
  const auto stage = static_cast<std::int32_t>(next - starts.begin()) - 1;
  return {stage, routeDistance - starts[static_cast<std::size_t>(stage)]};
}

double StageSpans::routeDistance(std::int32_t stage, double distanceOnRoad, double scale) const {
  if (stage < 0 || static_cast<std::size_t>(stage) >= lengths.size()) return 0;
  const auto index = static_cast<std::size_t>(stage);
  const double distance = scale > 0 ? distanceOnRoad / scale : distanceOnRoad;
  return starts[index] + std::clamp(distance, 0.0, lengths[index]);
}

}  // namespace pv
