#pragma once
#include "pv/route/route_line.h"

namespace pv {

// What is laid of an imported road: it goes on beyond both ends of the ridden one, and the ends of a loop meet.
struct LaidRoad {
  RouteLine line;
  float lead = 0;  // metres before the ridden road begins
};
LaidRoad layRoad(const RouteLine& ridden);

}  // namespace pv
