#pragma once
#include <vector>

#include "pv/base/json.h"
#include "pv/math/vector.h"
#include "pv/route/route_document.h"

namespace pv {

// The route as a line over a map picture. With fewer than two points there is no map.
struct RouteMap {
  std::vector<double2> points;    // map pixels: x to the east, y to the south
  std::vector<double> lengths;    // pixels from the first point to each
  std::vector<TrackPoint> track;  // the same points in degrees; a ride's positions are written from them
  double totalDistance = 0;       // metres
};

// One point that cannot be read discards the whole track.
RouteMap readRouteMap(const Json& document);

RouteMap reversedMap(const RouteMap& map);
// The places of a ride that went on from one road to another. Metres: how long each road is when ridden. Only
// for places: a picture shows one road. Where a road has no map its places are unknown.
RouteMap joinedMap(const RouteMap& first, double firstM, const RouteMap& second, double secondM);

}  // namespace pv
