#include "picture/near_frame.h"

#include <cmath>

#include "support.h"

namespace {

// A road with a bend every 50 m that leads 300 km to the north-east, where single precision goes in steps
// of 1.6 cm.
pv::SceneData longRoad(bool imported) {
  pv::SceneData stage;
  stage.importedRoute = imported;
  for (int i = 0; i <= 6000; i++) {
    const float way = 50 * static_cast<float>(i);
    stage.roadLine.positions.push_back({0.8f * way, 100, -0.6f * way + static_cast<float>(i % 2)});
  }
  stage.roadLine.measure();
  return stage;
}

TEST(near_frame, isFineFarFromTheStart) {
  const pv::SceneData stage = longRoad(true);
  pv::Ride ride;
  ride.distanceM = 250'000;
  pv::RideCamera camera;
  camera.view.eye = stage.roadLine.pointAt(250'000);
  const pvw::NearFrame frame(stage, ride);
  const pv::float3 eye = frame.seen(camera).view.eye;
  EXPECT_LT(std::hypot(eye.x, eye.z), 6000);
  EXPECT_EQ(eye + frame.origin(), camera.view.eye);

  // The rider moves evenly between two points of the road.
  const pv::RouteLine& road = frame.road();
  const std::size_t at = road.segmentAt(250'000);
  const float from = road.distances[at], size = road.distances[at + 1] - from;
  for (int i = 1; i < 8; i++) {
    const float share = static_cast<float>(i) / 8;
    const pv::float3 wanted = pv::mix(road.positions[at], road.positions[at + 1], share);
    EXPECT_LT(pv::length(road.pointAt(from + size * share) - wanted), 0.01f);
  }
}

// Their maps of shade and colours lie relative to the stage's origin.
TEST(near_frame, leavesPackagedWorldsAlone) {
  const pv::SceneData stage = longRoad(false);
  pv::Ride ride;
  ride.distanceM = 250'000;
  const pvw::NearFrame frame(stage, ride);
  EXPECT_EQ(frame.origin(), stage.origin);
  EXPECT_EQ(&frame.road(), &stage.roadLine);
}

}  // namespace
