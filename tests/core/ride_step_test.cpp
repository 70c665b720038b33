/*
 * Rides simulated roads in steps of a sixtieth of a second and checks speed, distance, laps, crank
 * turns, the camera and the view and shadow matrices. The road builders fill positions and then
 * call measure(), since lengths come from the finished points. A ride is stepped with advanceRide,
 * which only reports a crossed line in ride.crossing; the caller then chooses beginLap or
 * stopAtEnd. The camera tests call placeCamera after that choice, so it sees the rider where the
 * new lap has put him.
 */
#include "pv/ride/ride_step.h"

#include <cmath>
#include <limits>

#include "pv/ride/ride_camera.h"
#include "pv/route/route_line.h"
#include "pv/stage/uniforms.h"
#include "support.h"

namespace {

constexpr double frame = 1 / 60.0;

// A straight road at 500 m above the sea.
pv::RouteLine slope(float metres, float percent) {
  pv::RouteLine line;
  // x counts level metres, so on a grade the measured length is more than the metres asked for.
  // Steps of ten keep x a whole number, which a float holds exactly even at 301000.
  for (float x = 0; x <= metres; x += 10) line.positions.push_back({x, 500 + x * percent / 100, 0});
  line.measure();
  return line;
}

void advance(pv::Ride& ride, const pv::RouteLine& route, double seconds) {
  // Half a frame is taken off the end because the summed t is not exact: a sum just short of the
  // end would otherwise add one step too many. 240 s is thus 14400 steps.
  for (double t = 0; t < seconds - frame / 2; t += frame) {
    pv::advanceRide(ride, route, frame);
    if (ride.crossing) pv::beginLap(ride, route);
  }
}

TEST(ride_step, wattsBecomeSpeed) {
  struct Row {
    const char* name;
    float percent, watts;
    double kmh;
  };
  // The speeds are those reached after 240 s. Even at 90 km/h that is 6 km, so no row comes to the
  // end of its 9 km road.
  const Row rows[] = {{"flat", 0, 200, 34.9},       {"3 percent", 3, 200, 21.0},  {"6 percent", 6, 200, 13.1},
                      {"10 percent", 10, 200, 8.3}, {"down a wall", -30, 10, 90}, {"standing", 2, 0, 0}};
  support::forEachRow(rows, [](const Row& row) {
    pv::Ride ride;
    ride.totalMassKg = 84;
    ride.powerW = row.watts;
    const auto road = slope(9000, row.percent);
    advance(ride, road, 240);
    EXPECT_NEAR(ride.speedKmh, row.kmh, 0.1);
  });
}

TEST(ride_step, theFirstStepFromRest) {
  pv::Ride ride;
  ride.powerW = 200;
  pv::RouteLine road = slope(100, 0);
  // Puts the road at sea level instead of 500 m.
  for (pv::float3& point : road.positions) point.y = 0;
  pv::advanceRide(ride, road, frame);
  EXPECT_NEAR(ride.speedMs, 0.188, 0.001);
  // Without power, so slow a ride must stop dead within one frame, at exactly 0, and not creep on
  // ever more slowly.
  ride.speedMs = 0.25;
  ride.powerW = 0;
  pv::advanceRide(ride, road, frame);
  EXPECT_EQ(ride.speedMs, 0);
}

TEST(ride_step, centimetresCountAtKilometre300) {
  const auto road = slope(301000, 0);
  pv::Ride ride;
  ride.speedPinned = true;
  // 9 km/h is 2.5 m/s, or 0.0417 m in a frame. Near 300000 a float moves in steps of 0.03125 m, so
  // each frame would be rounded down to one such step and the minute would give 112.5 m instead of
  // 150 m.
  ride.pinnedSpeedKmh = 9;
  ride.distanceM = 300000;
  advance(ride, road, 60);
  EXPECT_NEAR(ride.distanceM, 300150, 0.01);
}

TEST(ride_step, whatCannotBeIsReplaced) {
  const auto road = slope(9000, 0);
  pv::Ride good, bad;
  bad.totalMassKg = 0;
  bad.cdA = std::numeric_limits<double>::quiet_NaN();
  bad.airDensity = std::numeric_limits<double>::infinity();
  advance(good, road, 5);
  advance(bad, road, 5);
  // Exact equality: the three impossible values must give the same ride as an untouched one. A
  // speed that became NaN would fail here too, as it equals nothing.
  EXPECT_EQ(bad.speedMs, good.speedMs);
}

// A lap began at 0 m wherever in the step the line was crossed: half a frame was lost each time.
TEST(ride_step, saysWhenTheLineWasCrossedAndLeavesTheRestToOthers) {
  const auto road = slope(100, 0);
  pv::Ride ride;
  ride.speedPinned = true;
  ride.pinnedSpeedKmh = 36;
  ride.distanceM = 99;
  // 36 km/h is 10 m/s, so 0.25 s leads from 99 m to 101.5 m. The line at 100 m was passed after
  // 0.1 s, which is 0.15 s before the end of the step.
  pv::advanceRide(ride, road, 0.25);
  ASSERT_TRUE(ride.crossing);
  EXPECT_NEAR(ride.crossing->agoS, 0.15, 1e-6);
  // Copied before beginLap changes the ride, so that both answers to the same crossing can be
  // tried.
  pv::Ride stops = ride;
  pv::beginLap(ride, road);
  EXPECT_EQ(ride.laps, 1);
  // The 0.15 s since the line, at 10 m/s, already belong to the new lap.
  EXPECT_NEAR(ride.distanceM, 1.5, 1e-6);
  pv::advanceRide(ride, road, 0.25);
  EXPECT_FALSE(ride.crossing);
  pv::stopAtEnd(stops, road);
  EXPECT_EQ(stops.distanceM, road.length());
  EXPECT_EQ(stops.speedKmh, 0);
}

TEST(ride_step, joinedRoadsAreOne) {
  const auto road = slope(100, 0);
  auto next = slope(100, 0);
  // The second road starts where the first ends. 130 m on the first is therefore 30 m into the
  // second, and -30 m on the second is 30 m before the end of the first. Beyond the last joined
  // road the place stays at its end.
  for (pv::float3& point : next.positions) point.x += 100;
  pv::Ride ride;
  ride.nextRoute = &next;
  ride.previousRoute = &road;
  EXPECT_EQ(pv::placeOnRide(ride, road, 130).x, 130);
  EXPECT_EQ(pv::placeOnRide(ride, road, 990).x, 200);
  EXPECT_EQ(pv::placeOnRide(ride, next, -30).x, 70);
  ride.nextRoute = nullptr;
  EXPECT_EQ(pv::placeOnRide(ride, road, 130).x, 100);
}

TEST(ride_step, standingStill) {
  const auto road = slope(1000, 0);
  pv::Ride ride;
  advance(ride, road, 10);
  const double distance = ride.distanceM, turns = ride.crankTurns;
  EXPECT_NEAR(turns, 70 * 9.9 / 60, 0.3);
  ride.paused = true;
  advance(ride, road, 5);
  EXPECT_EQ(ride.speedKmh, 0);
  ride.paused = false;
  ride.hold = true;
  advance(ride, road, 5);
  // Compared with the values from before the pause, so neither the 5 s paused nor the 5 s on hold
  // may have moved the ride or the crank.
  EXPECT_EQ(ride.distanceM, distance);
  EXPECT_EQ(ride.crankTurns, turns);
  ride.holdRider = true;  // the preview: only the legs move
  advance(ride, road, 6);
  EXPECT_EQ(ride.distanceM, distance);
  // hold is still set, so the distance stays while the legs make 8 turns in 6 s, which is 80 a
  // minute.
  EXPECT_NEAR(ride.crankTurns, turns + 8, 0.05);
}

// --- the camera ---

// Up to a hairpin of 8 m radius and back beside the road, 10 percent steep.
pv::RouteLine hairpin() {
  pv::RouteLine line;
  for (float x = 0; x < 200; x += 1) line.positions.push_back({x, x / 10, 0});
  // The arc is 8 m per radian, so 0.8 m of height per radian keeps the 10 percent. Half a turn
  // ends near 20 + 2.5 m and at z = 16, where the way back begins.
  for (float a = 0; a < 3.14f; a += 0.125f) {
    line.positions.push_back({200 + 8 * std::sin(a), 20 + a * 0.8f, 8 - 8 * std::cos(a)});
  }
  for (float x = 200; x >= 0; x -= 1) line.positions.push_back({x, 22.5f + (200 - x) / 10, 16});
  line.measure();
  return line;
}

pv::RouteLine turnRound() {
  std::vector<pv::double3> points;
  // Out to x = 200 and back over the very same line, so the direction reverses at a single point.
  for (int i = 0; i <= 400; ++i) points.push_back({i <= 200 ? i * 1.0 : 400.0 - i, 0, 0});
  return pv::roadCentreLine(points, 1, 400, {200}, {});
}

// A closed road of 60 m radius, or one that ends so many degrees before its start.
pv::RouteLine circle(int open = 0) {
  pv::RouteLine line;
  // With nothing left open the last point falls on the first again. With 15 degrees open the gap
  // is 2 * 60 * sin(7.5°), about 15.7 m.
  for (int i = 0; i <= 360 - open; ++i) {
    const float a = static_cast<float>(i) * 3.14159265f / 180;
    line.positions.push_back({60 * std::cos(a), 0, 60 * std::sin(a)});
  }
  line.measure();
  return line;
}

TEST(ride_step, cameraNeverJumps) {
  struct Row {
    const char* name;
    pv::RouteLine road;
    int mode;
    bool rider;
  };
  const Row rows[] = {{"hairpin, near", hairpin(), 0, true},
                      {"hairpin, far", hairpin(), 1, true},
                      {"hairpin, first person", hairpin(), 2, true},
                      {"turn-round, near", turnRound(), 0, true},
                      {"turn-round, far", turnRound(), 1, true},
                      {"turn-round, no rider", turnRound(), 0, false},
                      {"loop, near", circle(), 0, true},
                      {"loop, far", circle(), 1, true},
                      {"loop, first person", circle(), 2, true},
                      {"loop with a gap, near", circle(15), 0, true}};
  support::forEachRow(rows, [](const Row& row) {
    pv::Ride ride;
    ride.cameraMode = row.mode;
    ride.riderShown = row.rider;
    ride.speedPinned = true;
    ride.pinnedSpeedKmh = 20;
    ride.distanceM = 20;
    // Under 20 m counts as closed, which takes in the loop with the 15.7 m gap. Such roads are
    // ridden for two laps, so the camera is also watched across the join; the others end 1 m
    // before their last point.
    const bool closed = pv::length(row.road.positions[0] - row.road.positions.back()) < 20;
    ride.lateralOffsetM = 1;
    pv::RideCamera camera, before;
    float farthestStep = 0, lowest = 99, nearest = 99, leastAhead = 1,
          farthestAside = 0;  // the last: of half a picture
    for (int i = 0; ride.laps < 2 && (closed || ride.distanceM < row.road.length() - 1); ++i) {
      before = camera;
      pv::advanceRide(ride, row.road, frame);
      if (ride.crossing) pv::beginLap(ride, row.road);
      camera = pv::placeCamera(ride, row.road, frame, {1280, 720});
      if (i == 0) continue;
      // Measured from the rider, so his own way, and his leap over the gap at a new lap, do not
      // count as movement of the camera.
      const pv::float3 seen = camera.view.eye - camera.riderPosition;
      farthestStep = std::max(farthestStep, pv::length(seen - (before.view.eye - before.riderPosition)));
      lowest = std::min(lowest, camera.view.eye.y - camera.riderPosition.y);
      // While the heading is held the view need not follow the road. Otherwise it must stay within
      // 60 degrees of the direction of travel, whose cosine is 0.5.
      if (!camera.headingHeld)
        leastAhead = std::min(leastAhead, pv::dot(camera.view.forward, camera.direction));
      // First person and rides without a rider have nobody to keep in the picture. nearest and
      // farthestAside then keep their starting values, which pass the checks below.
      if (!row.rider || row.mode == 2) continue;
      const pv::float3 way = camera.riderPosition - camera.view.eye;
      // Half the width of the picture at the rider's depth. His sideways distance divided by it is
      // 0 in the middle and 1 at the edge; a rider behind the camera counts as 9 and fails.
      const float half = pv::dot(way, camera.view.forward) * camera.view.tanHalfFov * camera.view.aspect;
      nearest = std::min(nearest, pv::length(way));
      farthestAside =
          std::max(farthestAside, half > 0 ? std::fabs(pv::dot(way, camera.view.right)) / half : 9);
    }
    EXPECT_LT(farthestStep, 1);
    EXPECT_GT(lowest, 0.5f);
    EXPECT_GT(leastAhead, 0.5f);
    EXPECT_GT(nearest, row.mode == 1 ? 8 : 4) << "the camera rushes up where the road begins";
    EXPECT_LT(farthestAside, 0.85f) << "the rider leaves the picture";
  });
}

TEST(ride_step, aRoadWithoutPointsIsNoTrouble) {
  pv::Ride ride;
  pv::RideCamera camera;
  for (int i = 0; i < 9; ++i) {
    pv::advanceRide(ride, {}, frame);
    camera = pv::placeCamera(ride, {}, frame, {1280, 720});
  }
  EXPECT_EQ(camera.riderPosition, pv::float3());
  EXPECT_EQ(camera.direction, (pv::float3{1, 0, 0}));
  EXPECT_EQ(ride.laps, 0);
}

// Where a point lands in the picture: x, y from -1 to 1, depth.
pv::float3 project(const pv::float4x4& matrix, pv::float3 point) {
  const pv::float4 clip = pv::transform(matrix, {point.x, point.y, point.z, 1});
  return {clip.x / clip.w, clip.y / clip.w, clip.z / clip.w};
}

TEST(ride_step, matricesPutThingsWhereTheyAreSeen) {
  pv::FrameUniforms uniforms;
  const auto view = pv::viewAlong({10, 2, 5}, {0, 0, -3}, 90, {200, 100});
  pv::setView(uniforms, view, {200, 100}, 7);
  const pv::float3 corner = project(uniforms.viewProj, {10 + 40, 2 + 20, 5 - 20});  // 45 degrees up, 2:1 wide
  EXPECT_NEAR(corner.x, 1, 1e-4);
  EXPECT_NEAR(corner.y, 1, 1e-4);
  // Depth runs backwards: 0.3 m before the eye it is 1, and 60 km away it is 0.
  EXPECT_NEAR(project(uniforms.viewProj, {10, 2, 4.7f}).z, 1, 1e-4);
  EXPECT_NEAR(project(uniforms.viewProj, {10, 2, -59995}).z, 0, 1e-4);
  EXPECT_EQ(uniforms.camPos.w, 7);

  const pv::float3 sun = {1, 2, 0};
  const auto rider = pv::riderShadowMatrix(sun, {100, 5, 7});
  // The map is centred 0.9 m above the rider's place, and 1.6 m to the side is its edge. The sun
  // has no z part, so a step along z is purely sideways.
  EXPECT_NEAR(project(rider, {100, 5.9f, 7}).z, 0.5, 1e-4);
  EXPECT_NEAR(std::abs(project(rider, {100, 5.9f, 8.6f}).x), 1, 1e-4);
  const auto land = pv::sunShadowMatrix(sun, {0, 0, 0}, {1, 0, 0}, 100, 1000);
  const auto shifted = pv::sunShadowMatrix(sun, {0, 0, 0.05f}, {1, 0, 0}, 100, 1000);
  EXPECT_EQ(land[12], shifted[12]);                                      // less than half a texel
  EXPECT_LT(project(land, {35, 50, 0}).z, project(land, {35, 0, 0}).z);  // nearer to the sun
  // Almost 4 km from the origin on both axes, a tiny turn of the sun could shift a point a long
  // way in a grid laid out from the origin.
  const pv::float3 far = {3900, 0, 3900};
  const auto before = pv::sunShadowMatrix(sun, far, {1, 0, 0}, 100, 1000);
  const auto second = pv::sunShadowMatrix({1, 2, 0.00007f}, far, {1, 0, 0}, 100, 1000);  // later
  EXPECT_NEAR(project(before, far).x, project(second, far).x, 0.0002);                   // a tenth of a texel
  // With the sun straight overhead its direction is parallel to the y axis, and a side axis made
  // by crossing the two would have no length.
  const auto noon = pv::riderShadowMatrix({0, 1, 0}, {0, 0, 0});
  EXPECT_NEAR(project(noon, {0, 0.9f, 0}).z, 0.5, 1e-4);
}

}  // namespace
