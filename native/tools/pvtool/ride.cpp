#include "pv/ride/ride_step.h"

#include <cstdio>
#include <exception>

#include "pv/stage/uniforms.h"
#include "road.h"
#include "shared/command.h"

namespace {

void printRow(const pv::Ride& ride, const pv::RideCamera& camera, double seconds) {
  const pv::float3 eye = camera.view.eye, target = camera.target;
  std::printf("%5d:%02d %8.0f %6.1f %6.1f %7.1f   %9.1f %7.1f %9.1f   %9.1f %7.1f %9.1f\n",
              static_cast<int>(seconds) / 60, static_cast<int>(seconds) % 60, ride.distanceM, ride.speedKmh,
              ride.gradient, ride.elevationM, eye.x, eye.y, eye.z, target.x, target.y, target.z);
}

}  // namespace

int rideCommand(tools::Arguments& arguments) {
  constexpr double frame = 1 / 60.0;
  constexpr double longestSeconds = 24 * 3600;
  pv::Ride ride;
  ride.powerW = static_cast<float>(arguments.number("--watts", 200));
  ride.totalMassKg = arguments.number("--mass", 84);
  ride.noFinish = false;
  ride.riderShown = true;
  const double every = arguments.number("--every", 100);
  try {
    const Road road = openRoad(arguments.next().value_or(""));
    const pv::RouteLine& line = road.road.line;
    std::printf(
        "    time        m   km/h      %%  height                     eye                            "
        "target\n");
    pv::RideCamera camera;
    pv::FrameUniforms uniforms;
    double seconds = 0, next = 0;
    for (; seconds < longestSeconds; seconds += frame) {
      pv::stepRide(ride, camera, line, frame, {1280, 720}, static_cast<float>(seconds), uniforms);
      const bool ended = ride.distanceM >= line.length();
      if (ride.distanceM < next && !ended) continue;
      printRow(ride, camera, seconds);
      if (ended) return 0;
      next += every > 0 ? every : line.length();
    }
    std::fprintf(stderr, "these watts don't reach the end in a day\n");
    return 1;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
