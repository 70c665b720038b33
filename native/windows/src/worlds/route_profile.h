#pragma once
#include <vector>

#include "pv/math/vector.h"
#include "pv/route/climbs.h"

namespace pv {
class Json;
}

namespace pvw {

// A road as its page draws it. Made once a run for each road that somebody asked about; empty when nothing was found.
struct RouteProfile {
  double totalDistance = 0, elevationGain = 0;  // metres
  double maxGrade = 0;                          // percent
  std::vector<float> ele;                       // metres, evenly spaced over the distance
  std::vector<pv::float2> track;                // metres around its first point, y towards the south
  std::vector<pv::Climb> climbs;
  std::vector<double> stageLengths;  // metres; empty for a world of one stage
};

RouteProfile buildRouteProfile(const pv::Json& document);
// Several stages ridden one after the other.
RouteProfile buildJoinedProfile(const std::vector<pv::Json>& documents);

}  // namespace pvw
