#include "pv/route/joined_profile.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "pv/route/route_document.h"
#include "pv/route/stage_spans.h"

namespace pv {

namespace {

constexpr int steps = 1200;

// "Climb 7" was counted within its stage and is counted anew along the whole route.
bool isNumberedName(std::string_view name) {
  constexpr std::string_view start = "Climb ";
  if (name.empty()) return true;
  return name.size() > start.size() && name.starts_with(start) &&
         name.find_first_not_of("0123456789", start.size()) == std::string_view::npos;
}

float heightAt(const std::vector<double>& elevations, double share) {
  const double position = static_cast<double>(elevations.size() - 1) * std::min(share, 1.0);
  const std::size_t at = std::min(static_cast<std::size_t>(position), elevations.size() - 2);
  const double height =
      elevations[at] + (elevations[at + 1] - elevations[at]) * (position - static_cast<double>(at));
  return static_cast<float>(std::round(height * 10) / 10);
}

std::vector<float> sampleHeights(const std::vector<RouteDocument>& stages, const StageSpans& spans) {
  std::vector<float> samples;
  const double total = spans.starts.back();
  for (int i = 0; i <= steps; ++i) {
    const auto [stage, distance] = spans.locate(i == steps ? total : i * (total / steps));
    const auto index = static_cast<std::size_t>(stage);
    samples.push_back(heightAt(stages[index].elevations, distance / spans.lengths[index]));
  }
  return samples;
}

void appendTrack(std::vector<double>& track, const std::vector<TrackPoint>& points) {
  for (const TrackPoint& point : points) {
    if (!point.known) continue;
    const std::size_t size = track.size();
    // A stage begins where the one before it ended.
    if (size > 0 && track[size - 2] == point.latitude && track[size - 1] == point.longitude) continue;
    track.push_back(point.latitude);
    track.push_back(point.longitude);
  }
}

}  // namespace

RouteProfile readRouteProfile(const std::vector<Json>& documents) {
  std::vector<RouteDocument> stages;
  std::vector<double> lengths;
  for (const Json& document : documents) {
    stages.push_back(readRouteDocument(document));
    lengths.push_back(stages.back().totalDistance);
    if (lengths.back() <= 0 || stages.back().elevations.size() < 2) return {};
  }
  if (stages.empty()) return {};

  const StageSpans spans(lengths);
  RouteProfile profile;
  profile.valid = true;
  profile.totalDistance = spans.starts.back();
  profile.stageLengths = spans.lengths;
  profile.samples = sampleHeights(stages, spans);
  profile.minElevation = stages[0].minElevation;
  profile.maxElevation = stages[0].maxElevation;
  profile.maxGrade = stages[0].maxGrade;
  int numbered = 0;
  for (std::size_t i = 0; i < stages.size(); ++i) {
    const RouteDocument& stage = stages[i];
    profile.elevationGain += stage.elevationGain;
    profile.elevationLoss += stage.elevationLoss;
    profile.minElevation = std::min(profile.minElevation, stage.minElevation);
    profile.maxElevation = std::max(profile.maxElevation, stage.maxElevation);
    profile.maxGrade = std::max(profile.maxGrade, stage.maxGrade);
    for (const Climb& climb : stage.climbs) {
      RouteClimb joined{climb, static_cast<std::int32_t>(i)};
      joined.startDistance += spans.starts[i];
      joined.summitDistance += spans.starts[i];
      if (isNumberedName(joined.name)) joined.name = "Climb " + std::to_string(++numbered);
      profile.climbs.push_back(std::move(joined));
    }
    appendTrack(profile.track, stage.track);
  }
  return profile;
}

}  // namespace pv
