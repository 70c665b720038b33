#include "pv/route/joined_route.h"

#include <algorithm>
#include <cmath>

#include "pv/route/stage_spans.h"

namespace pv {

namespace {

constexpr int steps = 1200;

double heightAt(const std::vector<double>& elevations, double share) {
  const double position = static_cast<double>(elevations.size() - 1) * std::min(share, 1.0);
  const std::size_t at = std::min(static_cast<std::size_t>(position), elevations.size() - 2);
  const double height =
      elevations[at] + (elevations[at + 1] - elevations[at]) * (position - static_cast<double>(at));
  return std::round(height * 10) / 10;
}

std::vector<double> sampleHeights(const std::vector<RouteDocument>& stages, const StageSpans& spans) {
  std::vector<double> samples;
  const double total = spans.starts.back();
  for (int i = 0; i <= steps; ++i) {
    const auto [stage, distance] = spans.locate(i == steps ? total : i * (total / steps));
    const auto index = static_cast<std::size_t>(stage);
    samples.push_back(heightAt(stages[index].elevations, distance / spans.lengths[index]));
  }
  return samples;
}

// A stage begins where the one before it ended.
void appendTrack(std::vector<TrackPoint>& track, const std::vector<TrackPoint>& points) {
  for (const TrackPoint& point : points)
    if (point.known && (track.empty() || track.back() != point)) track.push_back(point);
}

}  // namespace

RouteDocument readJoinedRoute(const std::vector<Json>& documents) {
  std::vector<RouteDocument> stages;
  std::vector<double> lengths;
  for (const Json& document : documents) {
    stages.push_back(readRouteDocument(document));
    lengths.push_back(stages.back().totalDistance);
    if (lengths.back() <= 0 || stages.back().elevations.size() < 2) return {};
  }
  if (stages.empty()) return {};

  const StageSpans spans(lengths);
  RouteDocument road;
  road.totalDistance = spans.starts.back();
  road.stageLengths = spans.lengths;
  road.elevations = sampleHeights(stages, spans);
  road.minElevation = stages[0].minElevation;
  road.maxElevation = stages[0].maxElevation;
  road.maxGrade = stages[0].maxGrade;
  int numbered = 0;
  for (std::size_t i = 0; i < stages.size(); ++i) {
    const RouteDocument& stage = stages[i];
    road.elevationGain += stage.elevationGain;
    road.elevationLoss += stage.elevationLoss;
    road.minElevation = std::min(road.minElevation, stage.minElevation);
    road.maxElevation = std::max(road.maxElevation, stage.maxElevation);
    road.maxGrade = std::max(road.maxGrade, stage.maxGrade);
    for (Climb joined : stage.climbs) {
      joined.startDistance += spans.starts[i];
      joined.summitDistance += spans.starts[i];
      // What was counted within its stage is counted anew along the whole route.
      if (!isClimbName(joined.name)) joined.name = "Climb " + std::to_string(++numbered);
      road.climbs.push_back(std::move(joined));
    }
    appendTrack(road.track, stage.track);
  }
  return road;
}

}  // namespace pv
