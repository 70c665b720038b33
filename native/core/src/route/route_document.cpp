#include "pv/route/route_document.h"

#include <cmath>

namespace pv {

namespace {

Climb readClimb(const Json& item) {
  Climb climb;
  climb.name = jsonStringOr(item.get("name"), "");
  climb.category = jsonStringOr(item.get("category"), "");
  climb.startDistance = finiteNumberOr0(item.get("startDistance"));
  climb.summitDistance = finiteNumberOr0(item.get("summitDistance"));
  climb.elevationGain = finiteNumberOr0(item.get("elevationGain"));
  climb.avgGrade = finiteNumberOr0(item.get("avgGrade"));
  climb.maxGrade = finiteNumberOr0(item.get("maxGrade"));
  return climb;
}

TrackPoint readTrackPoint(const Json& item) {
  const auto latitude = item.at(0).asNumber();
  const auto longitude = item.at(1).asNumber();
  if (!latitude || !longitude || !std::isfinite(*latitude) || !std::isfinite(*longitude)) return {};
  return {*latitude, *longitude, true};
}

// Roads may cross 180°: each point lies beside the one before, not on the other edge of the map.
void joinLongitudes(std::vector<TrackPoint>& track) {
  const TrackPoint* before = nullptr;
  for (TrackPoint& point : track) {
    if (!point.known) continue;
    const double longitude = before ? before->longitude : point.longitude;
    const double step = point.longitude - longitude;
    if (std::abs(step) > 180) point.longitude = longitude + std::remainder(step, 360);
    before = &point;
  }
}

}  // namespace

double finiteNumberOr0(const Json& value) {
  const double number = value.asNumber().value_or(0);
  return std::isfinite(number) ? number : 0;
}

RouteDocument readRouteDocument(const Json& document) {
  constexpr double longestM = 10'000'000;  // what asks for more would take time and memory without end
  RouteDocument route;
  route.totalDistance = finiteNumberOr0(document.get("totalDistance"));
  if (route.totalDistance >= longestM) return {};
  route.elevationGain = finiteNumberOr0(document.get("elevationGain"));
  route.elevationLoss = finiteNumberOr0(document.get("elevationLoss"));
  route.minElevation = finiteNumberOr0(document.get("minElevation"));
  route.maxElevation = finiteNumberOr0(document.get("maxElevation"));
  route.maxGrade = finiteNumberOr0(document.get("maxGrade"));
  for (const Json& item : document.get("profile").get("ele").items()) {
    route.elevations.push_back(finiteNumberOr0(item));
  }
  for (const Json& item : document.get("climbs").items()) route.climbs.push_back(readClimb(item));
  for (const Json& item : document.get("track").items()) route.track.push_back(readTrackPoint(item));
  joinLongitudes(route.track);
  return route;
}

}  // namespace pv
