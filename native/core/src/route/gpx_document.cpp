#include "pv/route/gpx_document.h"

#include <algorithm>

#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/route/gpx_import.h"

namespace pv {

namespace {

constexpr std::size_t trackPoints = 600;  // about; a map needs no more
constexpr std::size_t profilePoints = 240;

Json trackOf(const ImportedRoute& route) {
  Json track = Json::array();
  const auto add = [&](const float3& sample) {
    const double2 place = route.toLatLon(sample.x, sample.z);
    Json point = Json::array();
    point.push(place.x).push(place.y);
    track.push(point);
  };
  const std::size_t stride = std::max<std::size_t>(route.samples.size() / trackPoints, 1);
  for (std::size_t i = 0; i < route.samples.size(); i += stride) add(route.samples[i]);
  if (!route.samples.empty()) add(route.samples.back());
  return track;
}

Json profileOf(const ImportedRoute& route) {
  Json heights = Json::array();
  for (std::size_t i = 0; i < profilePoints && !route.samples.empty(); ++i) {
    heights.push(route.samples[i * (route.samples.size() - 1) / (profilePoints - 1)].y);
  }
  return Json::object().set("ele", heights);
}

Json climbsOf(const ImportedRoute& route) {
  Json climbs = Json::array();
  for (const Climb& climb : route.climbs) {
    climbs.push(Json::object()
                    .set("name", climb.name)
                    .set("category", climb.category)
                    .set("startDistance", climb.startDistance)
                    .set("summitDistance", climb.summitDistance)
                    .set("elevationGain", climb.elevationGain)
                    .set("avgGrade", climb.avgGrade)
                    .set("maxGrade", climb.maxGrade));
  }
  return climbs;
}

std::string gapFinding(const std::vector<RouteGap>& gaps) {
  double longest = 0;
  for (const RouteGap& gap : gaps) longest = std::max(longest, gap.length);
  const std::string length = longest >= 1000
                                 ? formatString("%.1f km", longest / 1000)
                                 : formatString("%lld m", static_cast<long long>(toInt64(longest)));
  return formatString("%zu gap%s in the recording (the longest %s) %s joined by a straight line.",
                      gaps.size(), gaps.size() == 1 ? "" : "s", length.c_str(),
                      gaps.size() == 1 ? "is" : "are");
}

}  // namespace

std::vector<std::string> routeFindings(const ImportedRoute& route) {
  constexpr int limited = 5;
  std::vector<std::string> findings;
  if (route.elevation == ElevationSource::none) {
    findings.push_back(
        "This file has no elevation. The route is ridden flat: no climbs, no trainer gradient.");
  } else if (route.elevation == ElevationSource::terrain) {
    findings.push_back(
        "This file has no elevation. The climbs come from a 30 m terrain model, so short steep ramps are "
        "softened.");
  } else if (route.elevation == ElevationSource::partial) {
    findings.push_back(std::to_string(route.missingElevation) +
                       " points had no elevation; they were filled in from their neighbours.");
  }
  if (!route.gaps.empty()) findings.push_back(gapFinding(route.gaps));
  if (route.smoothingPasses > 0) {
    findings.push_back(formatString(
        "The elevation in this file is very rough (steps steeper than 45 %%); it was smoothed more than "
        "usual%s.",
        route.smoothingPasses >= limited ? " and limited to 45 %" : ""));
  }
  if (route.invalidPoints > 0) {
    findings.push_back(std::to_string(route.invalidPoints) +
                       " points with invalid coordinates were left out.");
  }
  return findings;
}

Json routeDocument(const ImportedRoute& route) {
  Json findings = Json::array();
  for (const std::string& finding : routeFindings(route)) findings.push(finding);
  return Json::object()
      .set("format", "pelvantir-route/1")
      .set("id", route.id)
      .set("version", route.version)
      .set("name", route.name)
      .set("totalDistance", route.totalDistance)
      .set("elevationGain", route.elevationGain)
      .set("elevationLoss", route.elevationLoss)
      .set("minElevation", route.minElevation)
      .set("maxElevation", route.maxElevation)
      .set("maxGrade", route.maxGrade)
      .set("elevation", elevationSourceName(route.elevation))
      .set("findings", findings)
      .set("track", trackOf(route))
      .set("profile", profileOf(route))
      .set("climbs", climbsOf(route));
}

}  // namespace pv
