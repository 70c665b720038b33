/*
 * Runs the work of one ride frame on a road of 400 km and on one of 5 km, so that the two times
 * can be compared. Both go through the same function and differ only in the number of points. In
 * each frame the ride moves first, then the camera, the view uniforms and the look-ahead follow
 * from its new state.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "pv/ride/look_ahead.h"
#include "pv/ride/ride_camera.h"
#include "pv/ride/ride_step.h"
#include "pv/route/route_line.h"
#include "pv/stage/uniforms.h"

// What one frame of a ride costs must not depend on how long the road is.
namespace {

pv::RouteLine road(int metres) {
  pv::RouteLine line;
  for (int i = 0; i <= metres; ++i) {
    const float t = static_cast<float>(i) * 1e-3f;
    // Neighbouring points lie between about 0.95 and 1.03 apart, so the road is roughly as long as
    // the metres asked for.
    line.positions.push_back({static_cast<float>(i) * 0.95f, 300 + 40 * std::sin(t), 200 * std::sin(2 * t)});
  }
  line.measure();
  return line;
}

void frames(benchmark::State& state, int metres) {
  const pv::RouteLine line = road(metres);
  pv::Ride ride;
  ride.riderShown = true;
  ride.powerW = 250;
  // Starts halfway, with as much road behind the rider as ahead.
  ride.distanceM = metres / 2.0;
  pv::RideCamera camera;
  pv::FrameUniforms uniforms;
  pv::LookAhead look;
  for (auto _ : state) {
    pv::advanceRide(ride, line, 1 / 60.0);
    camera = pv::placeCamera(ride, line, 1 / 60.0, {1280, 720});
    pv::setView(uniforms, camera.view, {1280, 720}, 0);
    look.update(line, nullptr, static_cast<float>(ride.distanceM), ride.speedKmh);
    benchmark::DoNotOptimize(uniforms);
  }
}

void longRoad(benchmark::State& state) {
  frames(state, 400'000);
}
BENCHMARK(longRoad)->Name("ride_frame/ours");  // 400 km

void shortRoad(benchmark::State& state) {
  frames(state, 5'000);
}
BENCHMARK(shortRoad)->Name("ride_frame/5 km");

}  // namespace
