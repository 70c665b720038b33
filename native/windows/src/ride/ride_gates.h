#pragma once
#include "pv/stage/gates.h"

namespace pvw {

struct App;
struct RideRoad;

// What stands along a world's road for somebody who comes riding: a marker at the foot and top of each long
// climb, and the finish.
enum class Finish { here, later };
pv::GateOptions gatesOnTheWay(const RideRoad& road, Finish finish);

// The same and a start house for a ride that begins on the stage of the program, and its birds. Before the
// stage goes to the graphics card. Measured runs and pictures have none of it.
void putUpGates(App& app);

}  // namespace pvw
