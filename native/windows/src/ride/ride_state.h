#pragma once
#include "app/options.h"
#include "pv/ride/ride.h"

namespace pvw {

// Puts the rider on a road that is ready: mass, power, place and camera as this run was asked for.
void prepareRideState(const Options& options, double roadLengthM, pv::Ride& ride);

}  // namespace pvw
