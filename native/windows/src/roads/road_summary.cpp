#include "roads/road_summary.h"

#include "worlds/route_profile.h"

namespace pvw {

std::optional<pv::tours::Summary> summaryOf(const RouteProfile& road) {
  if (!(road.totalDistance > 0)) return {};
  pv::tours::Summary summary;
  summary.totalDistance = road.totalDistance;
  summary.elevationGain = road.elevationGain;
  summary.ele.assign(road.ele.begin(), road.ele.end());
  if (road.ele.size() > 1) summary.step = road.totalDistance / static_cast<double>(road.ele.size() - 1);
  for (const pv::Climb& climb : road.climbs)
    summary.climbs.push_back({climb.name, climb.category, climb.startDistance, climb.summitDistance});
  return summary;
}

}  // namespace pvw
