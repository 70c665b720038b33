#pragma once
#include "pv/ride/ride.h"
#include "pv/ride/ride_camera.h"

namespace pv {

// One frame of the ride: moves the rider by dt seconds, places rider and camera, and fills the camera's part
// of the frame constants. time is the animation clock.
void stepRide(Ride& ride, RideCamera& camera, const RouteLine& route, double dt, Viewport viewport,
              float time, FrameUniforms& uniforms);

// The first half alone: speed, distance, cadence, slope.
void advanceRide(Ride& ride, const RouteLine& route, double dt);

// What may follow a crossing on the same road: it begins again, or the rider stands at its end.
void beginLap(Ride& ride, const RouteLine& route);
void stopAtEnd(Ride& ride, const RouteLine& route);

// The point at a distance on the ridden road, which goes on into the next stage and back into the previous
// one while they are joined.
float3 placeOnRide(const Ride& ride, const RouteLine& route, float distance);
// Begins the swing into the new direction at a distance where the road jumps.
void holdHeadingAt(Ride& ride, const RouteLine& route, float distance);

}  // namespace pv
