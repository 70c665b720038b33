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

}  // namespace

double finiteNumberOr0(const Json& value) {
  const double number = value.asNumber().value_or(0);
  return std::isfinite(number) ? number : 0;
}

RouteDocument readRouteDocument(const Json& document) {
  RouteDocument route;
  route.totalDistance = finiteNumberOr0(document.get("totalDistance"));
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
  return route;
}

}  // namespace pv
