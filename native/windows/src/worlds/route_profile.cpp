#include "worlds/route_profile.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "pv/route/joined_route.h"

namespace pvw {
namespace {

// Degrees become metres around the first point.
class Projection {
 public:
  Projection(double latitude, double longitude)
      : latitude_(latitude),
        longitude_(longitude),
        metresEast_(std::cos(latitude * std::numbers::pi / 180) * 111320) {}
  pv::float2 operator()(double latitude, double longitude) const {
    return {static_cast<float>((longitude - longitude_) * metresEast_),
            static_cast<float>((latitude_ - latitude) * 110540)};
  }

 private:
  double latitude_, longitude_, metresEast_;
};

RouteProfile profileOf(pv::RouteDocument route) {
  RouteProfile profile;
  profile.totalDistance = route.totalDistance;
  profile.elevationGain = route.elevationGain;
  profile.maxGrade = route.maxGrade;
  profile.ele.assign(route.elevations.begin(), route.elevations.end());
  profile.stageLengths = std::move(route.stageLengths);
  if (route.track.size() > 1) {
    const pv::TrackPoint first = route.track.front();
    const Projection project(first.latitude, first.longitude);
    for (const pv::TrackPoint& point : route.track)
      profile.track.push_back(point.known ? project(point.latitude, point.longitude) : pv::float2{});
  }
  for (pv::Climb& climb : route.climbs) {
    if (climb.name.empty()) climb.name = "Climb " + std::to_string(profile.climbs.size() + 1);
    // A road is measured over longer pieces than its climbs, but no climb is steeper than the steepest place.
    profile.maxGrade = std::max(profile.maxGrade, climb.maxGrade);
    profile.climbs.push_back(std::move(climb));
  }
  return profile;
}

}  // namespace

RouteProfile buildRouteProfile(const pv::Json& document) {
  return profileOf(pv::readRouteDocument(document));
}

RouteProfile buildJoinedProfile(const std::vector<pv::Json>& documents) {
  return profileOf(pv::readJoinedRoute(documents));
}

}  // namespace pvw
