#pragma once
#include "pv/ride/ride.h"
#include "toolbox/options.h"

namespace pvw {

class Rider;

// Puts the rider on a road that is ready: mass, power, place and camera as this run was asked for.
void prepareRideState(const Options& options, const Rider& rider, double startM, double roadLengthM,
                      pv::Ride& ride);

// 0 behind the rider, 1 far behind, 2 through the rider's eyes. Another view begins at once in its place.
void chooseCamera(pv::Ride& ride, int mode);

// What is ridden with while no sensor measures any power.
void changeSimulatedPower(Options& options, pv::Ride& ride, double byW);

}  // namespace pvw
