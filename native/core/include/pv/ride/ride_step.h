#pragma once
#include "pv/ride/ride.h"

namespace pv {

// Moves the rider by dt seconds: speed, distance, cadence, slope, heading.
void advanceRide(Ride& ride, const RouteLine& route, double dt);

// What may follow a crossing on the same road: it begins again, or the rider stands at its end.
void beginLap(Ride& ride, const RouteLine& route);
void stopAtEnd(Ride& ride, const RouteLine& route);

// The point at a distance on the ridden road, which goes on into the next stage and back into the previous
// one while they are joined.
float3 placeOnRide(const Ride& ride, const RouteLine& route, float distance);
// The level direction of travel where the rider stands.
float3 travelDirection(const Ride& ride, const RouteLine& route);
// Begins the swing into the new direction at a distance where the road jumps.
void holdHeadingAt(Ride& ride, const RouteLine& route, float distance);

}  // namespace pv
