#pragma once
#include <optional>

#include "pv/ride/ride.h"
#include "toolbox/options.h"

namespace pvw {

class Rider;

// 0 behind the rider, 1 far behind, 2 through the rider's eyes.
inline constexpr const char* cameraNames[] = {"third", "far", "first"};

// What the rider changed in a ride, and finds again in the next one.
struct RideHabits {
  std::optional<double> simulatedW;  // ridden with while no sensor measures any power
  std::optional<int> cameraMode;
};

// Puts the rider on a road that is ready: mass, power, place and camera.
void prepareRideState(const Options& options, const RideHabits& habits, const Rider& rider, double startM,
                      double roadLengthM, pv::Ride& ride);

void chooseCamera(RideHabits& habits, pv::Ride& ride, int mode);  // begins at once in its place
void changeSimulatedPower(RideHabits& habits, pv::Ride& ride, double toW);

}  // namespace pvw
