#pragma once
#include "pv/stage/gates.h"

namespace pvw {

struct RideRoad;

// What stands along a world's road for somebody who comes riding: a marker at the foot and top of each long
// climb, and the finish.
enum class Finish { here, later };
pv::GateOptions gatesOnTheWay(const RideRoad& road, Finish finish);

}  // namespace pvw
