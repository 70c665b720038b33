#include "worlds/route_profile.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "pv/route/joined_profile.h"
#include "pv/route/route_document.h"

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

// A road is measured over longer pieces than its climbs, but no climb is steeper than the steepest place.
void finish(RouteProfile& profile) {
  for (const pv::Climb& climb : profile.climbs) profile.maxGrade = std::max(profile.maxGrade, climb.maxGrade);
}

}  // namespace

RouteProfile buildRouteProfile(const pv::Json& document) {
  RouteProfile profile;
  if (!document) return profile;
  pv::RouteDocument route = pv::readRouteDocument(document);
  profile.totalDistance = route.totalDistance;
  profile.elevationGain = route.elevationGain;
  profile.maxGrade = route.maxGrade;
  profile.ele.assign(route.elevations.begin(), route.elevations.end());
  if (route.track.size() > 1) {
    const pv::TrackPoint first = route.track.front();
    const Projection project(first.latitude, first.longitude);
    for (const pv::TrackPoint& point : route.track)
      profile.track.push_back(point.known ? project(point.latitude, point.longitude) : pv::float2{});
  }
  for (pv::Climb& climb : route.climbs) {
    if (climb.name.empty()) climb.name = "Climb " + std::to_string(profile.climbs.size() + 1);
    profile.climbs.push_back(std::move(climb));
  }
  finish(profile);
  return profile;
}

RouteProfile buildJoinedProfile(const std::vector<pv::Json>& documents) {
  RouteProfile profile;
  pv::RouteProfile joined = pv::readRouteProfile(documents);
  if (!joined.valid) return profile;
  profile.totalDistance = joined.totalDistance;
  profile.elevationGain = joined.elevationGain;
  profile.maxGrade = joined.maxGrade;
  profile.ele = std::move(joined.samples);
  profile.stageLengths = std::move(joined.stageLengths);
  profile.climbs.assign(joined.climbs.begin(), joined.climbs.end());
  const std::vector<double>& track = joined.track;
  if (track.size() >= 4) {
    const Projection project(track[0], track[1]);
    for (std::size_t i = 0; i + 1 < track.size(); i += 2)
      profile.track.push_back(project(track[i], track[i + 1]));
  }
  finish(profile);
  return profile;
}

}  // namespace pvw
