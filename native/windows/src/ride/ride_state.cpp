#include "ride/ride_state.h"

#include <algorithm>

#include "rider/rider.h"

namespace pvw {

void prepareRideState(const Options& options, const Rider& rider, double startM, double roadLengthM,
                      pv::Ride& ride) {
  ride.totalMassKg = rider.systemKg();
  ride.ftpW = static_cast<float>(rider.ftpW());
  ride.powerW = static_cast<float>(options.powerW);
  ride.distanceM = std::clamp(startM, 0.0, std::max(0.0, roadLengthM - 1));
  ride.cameraMode = options.camera == "far" ? 1 : options.camera == "first" ? 2 : 0;
  ride.speedPinned = options.speedKmh >= 0;  // 0 is a speed too
  ride.pinnedSpeedKmh = static_cast<float>(std::max(0.0, options.speedKmh));
  ride.turnSeconds = options.turnSeconds;
  // With the interface the finish sheet ends a ride, not the road.
  ride.noFinish = options.loop || options.benchSeconds > 0 || !options.noUi;
}

void chooseCamera(pv::Ride& ride, int mode) {
  if (mode == ride.cameraMode) return;
  ride.cameraMode = mode;
  ride.smoothEye.reset();
  ride.smoothTarget.reset();
}

void changeSimulatedPower(Options& options, pv::Ride& ride, double byW) {
  constexpr double mostW = 1250;
  options.powerW = std::clamp(options.powerW + byW, 0.0, mostW);
  ride.powerW = static_cast<float>(options.powerW);
}

}  // namespace pvw
