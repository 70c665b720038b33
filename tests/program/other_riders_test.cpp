#include "picture/riders/other_riders.h"

#include <algorithm>
#include <cmath>

#include "picture/riders/own_rider.h"
#include "program/renderer_setup.h"
#include "pv/ride/ride_camera.h"
#include "pv/rider/model.h"
#include "support.h"

namespace {

// A bunch around the user changes its lines all the time; every second another rider comes into sight far ahead.
TEST(other_riders, nobodyJumpsWhenAnotherComesIntoSight) {
  pv::SceneData stage;
  stage.roadLine.positions = {{0, 0, 0}, {1000, 0, 0}};
  stage.roadLine.measure();
  pv::RiderModel model;
  pvw::OtherRiders others;
  const pvw::PictureSwitches switches = pvw::pictureSwitches({});
  const pv::RideCamera camera;
  pv::Ride ride;
  ride.distanceM = 100;
  std::vector<pv::mp::Rider> riders(10);
  std::vector<float> before;
  for (int frame = 0; frame < 600; ++frame) {
    const float seconds = static_cast<float>(frame) / 60;
    if (frame % 60 == 59) riders.push_back({.id = frame, .distance = 400});
    for (std::size_t i = 0; i < 10; ++i) {
      const auto number = static_cast<float>(i);
      riders[i].id = static_cast<std::int32_t>(i);
      riders[i].distance = 94 + 1.2f * number + 2 * std::sin(0.3f * seconds + number);
      riders[i].lateral = 0.8f * std::sin(0.4f * seconds + 2 * number);
    }
    const pvw::DrawnCompany company = {riders, {}, nullptr, 0, nullptr};
    others.step(model, stage, {ride, camera, company, 1 / 60.0, seconds, switches});
    ASSERT_EQ(others.riders.size(), riders.size());
    for (std::size_t i = 0; i < before.size(); ++i)
      ASSERT_NEAR(others.riders[i].lateral, before[i], 0.1f) << "rider " << i << " in frame " << frame;
    before.clear();
    for (const pv::mp::Rider& rider : others.riders) before.push_back(rider.lateral);
  }
}

// In a pause the user's legs went round below the menu, and friends who waited slid over the road. Where others race on
// meanwhile the coach, who waits for the user, pedalled on the spot.
TEST(other_riders, whoStandsKeepsHisPlace) {
  pv::SceneData stage;
  stage.roadLine.positions = {{0, 0, 0}, {1000, 0, 0}};
  stage.roadLine.measure();
  pvw::OwnRider own;
  const std::string assets = support::programFolder() + "/assets/";
  own.gpu.model = pv::loadRiderModel(assets + "cyclist.glb");
  ASSERT_TRUE(own.gpu.model && pv::loadRigMap(*own.gpu.model, assets + "rider-rig.json"));
  pvw::OtherRiders others;
  const pvw::PictureSwitches switches = pvw::pictureSwitches({});
  std::vector<pv::mp::Rider> riders = {
      {.id = 1, .distance = 110},
      {.kind = pv::mp::Rider::Kind::coach, .distance = 120, .speed = 8},
      {.kind = pv::mp::Rider::Kind::simulated, .id = 1, .distance = 130, .speed = 9}};
  const pvw::DrawnCompany company = {riders, {}, nullptr, 0, nullptr};
  const pv::RideCamera camera;
  pv::Ride ride;
  ride.distanceM = 100;
  ride.speedMs = 8, ride.cadenceRpm = 85;
  ride.paused = true;
  std::vector<pv::float4x4> before, coach;
  const auto coachNow = [&] {
    const auto joints = others.palettes.begin() + own.gpu.model->paletteSize;
    return std::vector(joints, joints + own.gpu.model->paletteSize);
  };
  float lateral = 0;
  for (int frame = 0; frame < 120; ++frame) {
    const pvw::DrawnRide drawn = {ride, camera, company, 1 / 60.0, 0, switches};
    own.step(stage, drawn);
    others.step(*own.gpu.model, stage, drawn);
    if (frame == 0) before = own.palette, coach = coachNow(), lateral = others.riders[0].lateral;
    riders[2].distance += 0.15f;
  }
  EXPECT_TRUE(own.palette == before);
  EXPECT_TRUE(coachNow() == coach);
  EXPECT_EQ(others.riders[0].lateral, lateral);
}

// Past who had finished and waited for the next road they slid with still legs, and past who paused in a race with others.
TEST(other_riders, whoRacesOnPedalsWhileTheUserStands) {
  pv::SceneData stage;
  stage.roadLine.positions = {{0, 0, 0}, {1000, 0, 0}};
  stage.roadLine.measure();
  pvw::OwnRider own;
  const std::string assets = support::programFolder() + "/assets/";
  own.gpu.model = pv::loadRiderModel(assets + "cyclist.glb");
  ASSERT_TRUE(own.gpu.model && pv::loadRigMap(*own.gpu.model, assets + "rider-rig.json"));
  const auto poses = [&](bool hold, bool paused) {
    pvw::OtherRiders others;
    pv::Ride ride;
    ride.distanceM = 100;
    std::vector<pv::mp::Rider> riders = {
        {.kind = pv::mp::Rider::Kind::simulated, .id = 1, .distance = 80, .speed = 9, .cadence = 90}};
    for (int frame = 0; frame < 100; ++frame) {
      riders[0].distance += 0.15f;
      others.step(*own.gpu.model, stage,
                  {ride, {}, {riders, {}, nullptr, 0, nullptr}, 1 / 60.0, 0, pvw::pictureSwitches({})});
      ride.hold = hold;
      ride.paused = paused;
    }
    return others.palettes;
  };
  const auto riding = poses(false, false);
  EXPECT_TRUE(poses(true, false) == riding);
  EXPECT_TRUE(poses(false, true) == riding);
}

// They stood still on the line and were gone, until the user had crossed it too.
TEST(other_riders, onALoopTheyRideOnBehindTheFinish) {
  pv::SceneData stage;
  stage.roadLine.positions = {{0, 0, 0}, {1000, 0, 0}, {1000, 0, 1000}, {0, 0, 1000}, {0, 0, 0}};
  stage.roadLine.measure();
  pvw::OwnRider own;
  const std::string assets = support::programFolder() + "/assets/";
  own.gpu.model = pv::loadRiderModel(assets + "cyclist.glb");
  ASSERT_TRUE(own.gpu.model && pv::loadRigMap(*own.gpu.model, assets + "rider-rig.json"));
  using Kind = pv::mp::Rider::Kind;
  const std::vector<pv::mp::Rider> riders = {
      {.id = 1, .distance = 60, .speed = 8},  // a friend in his next lap
      {.kind = Kind::simulated, .id = 2, .distance = 4060, .speed = 8},
      {.kind = Kind::simulated, .id = 3, .distance = 4200, .speed = 0}};
  const pvw::PictureSwitches switches = pvw::pictureSwitches({});
  const pv::RideCamera camera;
  for (const double userM : {3980, 20}) {
    pv::Ride ride;
    ride.distanceM = userM;
    pvw::OtherRiders others;
    others.step(*own.gpu.model, stage,
                {ride, camera, {riders, {}, nullptr, 0, nullptr}, 1 / 60.0, 0, switches});
    ASSERT_EQ(others.riders.size(), 2u) << userM;
    for (const pv::mp::RiderPlacement& placement : others.placements) {
      EXPECT_NEAR(placement.world[12], 60, 5) << userM;
      EXPECT_NEAR(placement.gap, userM > 60 ? 80 : 40, 1);
    }
  }
}

pv::SceneData roadThereAndBack() {
  pv::SceneData stage;
  for (int m = 0; m <= 8000; m += 10)
    stage.roadLine.positions.push_back({static_cast<float>(std::min(m, 8000 - m)), 0, 0});
  stage.roadLine.measure();
  stage.roadLine.sourceSpacing = 10;
  stage.roadLine.sourceLength = 8000;
  stage.physicalRoad =
      pv::RoadTraversals{.segments = {{0, 4000}},
                         .traversals = {{0, 1, 0, 4000, 0, 4000, true}, {0, -1, 4000, 0, 4000, 8000, false}},
                         .totalDistance = 8000,
                         .turnarounds = {4000}};
  return stage;
}

// There and back on one road, which is a loop too: nobody came towards the user any more.
TEST(other_riders, whoComesBackIsSeen) {
  const pv::SceneData stage = roadThereAndBack();
  pv::RiderModel model;
  for (const float user : {1000.0f, 7000.0f, 7990.0f}) {
    const std::vector<pv::mp::Rider> riders = {{.id = 1, .distance = 8010 - user, .speed = 8},
                                               {.id = 2, .distance = 3000, .speed = 8}};
    pv::Ride ride;
    ride.distanceM = user;
    pvw::OtherRiders others;
    others.step(model, stage,
                {ride, {}, {riders, {}, nullptr, 0, nullptr}, 1 / 60.0, 0, pvw::pictureSwitches({})});
    ASSERT_EQ(others.placements.size(), 1u) << user;
    EXPECT_EQ(others.riders[0].id, 1);
    EXPECT_EQ(others.placements[0].poseLod, 0) << user;
  }
}

// Behind the turn they rode through the user, and so did the first ones of a race, who turned round on the finish.
TEST(other_riders, whoComesBackRidesOnTheOtherSide) {
  const pv::SceneData stage = roadThereAndBack();
  pvw::OwnRider own;
  const std::string assets = support::programFolder() + "/assets/";
  own.gpu.model = pv::loadRiderModel(assets + "cyclist.glb");
  ASSERT_TRUE(own.gpu.model && pv::loadRigMap(*own.gpu.model, assets + "rider-rig.json"));
  const auto meets = [&](double userM, float riderM) {
    pv::Ride ride;
    ride.distanceM = userM;
    pvw::OtherRiders others;
    std::vector<pv::mp::Rider> riders = {{.id = 1, .distance = riderM, .speed = 9}};
    for (int frame = 0; frame < 120; ++frame, riders[0].distance += 0.15f)
      others.step(*own.gpu.model, stage,
                  {ride, {}, {riders, {}, nullptr, 0, nullptr}, 1 / 60.0, 0, pvw::pictureSwitches({})});
    return others.placements.at(0).world;
  };
  const pv::float4x4 onTheWay = meets(3900, 4080);  // 2 m before the user
  EXPECT_NEAR(onTheWay[12], 3902, 3);
  EXPECT_LT(onTheWay[14], -1.5f);
  EXPECT_NEAR(meets(7980, 7992)[12], -10, 3);
  EXPECT_NEAR(meets(20, 8030)[12], 48, 3);  // the user has finished too, and both ride out again
}

// Ridden the other way, a loop has its riders beyond the line too.
TEST(other_riders, areNearOverTheLineOfALoopBothWays) {
  pv::RouteLine loop;
  loop.positions = {{0, 0, 0}, {2000, 0, 0}, {2000, 0, 2000}, {0, 0, 2000}, {0, 0, 0}};
  loop.measure();
  loop.sourceSpacing = 2000;
  loop.sourceLength = 8000;
  const pv::RoadTraversals once = {.segments = {{0, 8000}},
                                   .traversals = {{0, 1, 0, 8000, 0, 8000, true}},
                                   .totalDistance = 8000,
                                   .turnarounds = {}};
  for (const pv::RouteLine& line : {loop, loop.reversed()})
    for (const auto& [rider, user] : {std::pair{8040.0f, 7960.0f}, {-40.0f, 40.0f}})
      EXPECT_NEAR(pv::mp::courseGap({line, &once}, rider, user), 80, 1) << line.back;
}

// The first ones of a race stood in each other on the line.
TEST(other_riders, rollOnBehindTheFinishOfARoad) {
  pv::SceneData stage;
  stage.roadLine.positions = {{0, 0, 0}, {1000, 50, 0}};
  stage.roadLine.measure();
  pvw::OwnRider own;
  const std::string assets = support::programFolder() + "/assets/";
  own.gpu.model = pv::loadRiderModel(assets + "cyclist.glb");
  ASSERT_TRUE(own.gpu.model && pv::loadRigMap(*own.gpu.model, assets + "rider-rig.json"));
  const std::vector<pv::mp::Rider> riders = {{.id = 1, .distance = stage.roadLine.length() + 20, .speed = 8}};
  pv::Ride ride;
  ride.distanceM = 990;
  pvw::OtherRiders others;
  for (int frame = 0; frame < 120; ++frame)
    others.step(*own.gpu.model, stage,
                {ride, {}, {riders, {}, nullptr, 0, nullptr}, 1 / 60.0, 0, pvw::pictureSwitches({})});
  ASSERT_EQ(others.placements.size(), 1u);
  EXPECT_NEAR(others.placements[0].world[12], 1020, 2);
  EXPECT_NEAR(others.placements[0].world[13], 51, 0.3);
}

}  // namespace
