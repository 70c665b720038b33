#pragma once
#include <vector>

#include "pv/base/json.h"
#include "pv/route/climbs.h"

namespace pv {

struct TrackPoint {
  double latitude = 0;  // degrees
  double longitude = 0;
  bool known = false;  // the document has two numbers for it

  bool operator==(const TrackPoint&) const = default;
};

// What a world's route.json, or an imported route, says about the road. Metres and percent; what is missing
// or not finite is 0.
struct RouteDocument {
  double totalDistance = 0;
  double elevationGain = 0;
  double elevationLoss = 0;
  double minElevation = 0;
  double maxElevation = 0;
  double maxGrade = 0;
  std::vector<double> elevations;    // evenly spaced from start to end
  std::vector<Climb> climbs;         // name and category may be empty
  std::vector<TrackPoint> track;     // one for each entry of the document
  std::vector<double> stageLengths;  // of a road of several documents
};

RouteDocument readRouteDocument(const Json& document);

// 0 when value is no number, or not a finite one.
double finiteNumberOr0(const Json& value);

}  // namespace pv
