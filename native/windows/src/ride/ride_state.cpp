#include "ride/ride_state.h"

#include <algorithm>

#include "rider/rider.h"

namespace pvw {

void prepareRideState(const Options& options, const RideHabits& habits, const Rider& rider, double startM,
                      double roadLengthM, pv::Ride& ride) {
  ride.totalMassKg = rider.systemKg();
  ride.ftpW = static_cast<float>(rider.ftpW());
  ride.powerW = static_cast<float>(habits.simulatedW.value_or(options.powerW));
  ride.distanceM = std::clamp(startM, 0.0, std::max(0.0, roadLengthM - 1));
  const std::string& camera = options.camera.empty() ? rider.settings().camera : options.camera;
  ride.cameraMode = habits.cameraMode.value_or(camera == "far" ? 1 : camera == "first" ? 2 : 0);
  ride.speedPinned = options.speedKmh >= 0;  // 0 is a speed too
  ride.pinnedSpeedKmh = static_cast<float>(std::max(0.0, options.speedKmh));
  ride.turnSeconds = options.turnSeconds;
  // With the interface the finish sheet ends a ride, not the road.
  ride.noFinish = options.loop || options.benchSeconds > 0 || !options.noUi;
}

void chooseCamera(RideHabits& habits, pv::Ride& ride, int mode) {
  habits.cameraMode = mode;
  if (mode == ride.cameraMode) return;
  ride.cameraMode = mode;
  ride.smoothEye.reset();
  ride.smoothTarget.reset();
}

void changeSimulatedPower(RideHabits& habits, pv::Ride& ride, double toW) {
  constexpr double mostW = 1250;
  habits.simulatedW = std::clamp(toW, 0.0, mostW);
  ride.powerW = static_cast<float>(*habits.simulatedW);
}

}  // namespace pvw
