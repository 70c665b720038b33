#include "pv/tours/summary.h"

#include <cmath>

#include "pv/route/route_document.h"

namespace pv::tours {

std::optional<Summary> readSummary(const Json& document) {
  constexpr double longest = 1e7;
  Summary summary;
  summary.totalDistance = finiteNumberOr0(document["totalDistance"]);
  if (!(summary.totalDistance > 0 && summary.totalDistance <= longest)) return std::nullopt;
  summary.elevationGain = finiteNumberOr0(document["elevationGain"]);
  const Json profile = document["profile"];
  for (const Json& height : profile["ele"].items()) summary.ele.push_back(finiteNumberOr0(height));
  summary.step = finiteNumberOr0(profile["step"]);
  if (!(summary.step > 0)) {  // roads out of recordings don't say it
    const std::size_t heights = summary.ele.size();
    summary.step = heights >= 2 ? summary.totalDistance / static_cast<double>(heights - 1) : 0;
  }
  for (const Json& climb : document["climbs"].items()) {
    summary.climbs.push_back({jsonStringOr(climb["name"], ""), jsonStringOr(climb["category"], ""),
                              finiteNumberOr0(climb["startDistance"]),
                              finiteNumberOr0(climb["summitDistance"])});
  }
  return summary;
}

double elevationAt(const Summary& summary, double distance) {
  if (summary.ele.empty() || !(summary.step > 0)) return 0;
  const double x = distance / summary.step;
  if (!(x > 0)) return summary.ele.front();
  if (x >= static_cast<double>(summary.ele.size() - 1)) return summary.ele.back();
  const auto i = static_cast<std::size_t>(x);
  return summary.ele[i] + (summary.ele[i + 1] - summary.ele[i]) * (x - std::floor(x));
}

double climbRate(double distanceM, double gainM) {
  constexpr double feet = 3.28084, mile = 1609.344;
  if (!(distanceM > 0 && gainM >= 0)) return 0;
  return std::floor(gainM * feet / (distanceM / mile) * 10 + 0.5) / 10;
}

std::string_view stageKind(double distanceM, double gainM) {
  const double rate = climbRate(distanceM, gainM);
  return rate < 35 ? "flat" : rate < 100 ? "hilly" : "mountain";
}

}  // namespace pv::tours
