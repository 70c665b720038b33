#pragma once
#include <cstdint>
#include <vector>

#include "pv/base/json.h"
#include "pv/route/climbs.h"

namespace pv {

struct RouteClimb : Climb {  // distances along the whole route
  std::int32_t stage = 0;
};

// One or more route documents as one road: what the ride shows of the way ahead.
struct RouteProfile {
  bool valid = false;  // else everything is empty
  double totalDistance = 0;
  double elevationGain = 0;
  double elevationLoss = 0;
  double minElevation = 0;
  double maxElevation = 0;
  double maxGrade = 0;
  std::vector<float> samples;  // 1201 heights in even steps along the whole route, in tenths of a metre
  std::vector<RouteClimb> climbs;
  std::vector<double> track;  // latitude, longitude, latitude, …
  std::vector<double> stageLengths;
};

// The stages' documents in riding order. One without a length or a profile makes the whole result invalid.
RouteProfile readRouteProfile(const std::vector<Json>& documents);

}  // namespace pv
