/*
 * Loads the shipped cyclist, binds the rig map to it and checks the posed skeleton: feet on
 * pedals, hands on bars, limbs of constant length, wheels on the road. A test fills a RiderFrame
 * and calls pose, which renews the node matrices, and the fixture's helpers then read points from
 * them. Other tests spoil the map or the model file and expect it to be refused or partly left
 * out. Tolerances are in metres.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <numbers>

#include "pv/base/file.h"
#include "pv/rider/model.h"
#include "pv/route/route_line.h"
#include "support.h"

// The rider that ships, moved by the rig.
namespace {

constexpr float turn = 2 * std::numbers::pi_v<float>;

std::string asset(const std::string& name) {
  return pv::joinPath(support::programFolder(), "assets", name);
}

pv::Json shippedMap() {
  pv::Bytes bytes;
  EXPECT_TRUE(pv::readFile(asset("rider-rig.json"), bytes));
  return pv::Json::parse(bytes.data(), bytes.size());
}

// Null when either the model or its map fails, so SetUp stops each test before it touches a
// missing model.
std::unique_ptr<pv::RiderModel> riggedModel() {
  auto model = pv::loadRiderModel(asset("cyclist.glb"));
  if (!model || !pv::bindRigMap(*model, shippedMap())) return nullptr;
  return model;
}

class RiderPose : public testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(model); }
  // Node matrices are in the space of the model file; normalise brings them to the space in which
  // the tests measure. The answer belongs to the last pose.
  pv::float3 at(std::int32_t node) const {
    return pv::transformPoint(model->normalise, pv::translationOf(nodes()[static_cast<std::size_t>(node)]));
  }
  pv::float3 pointOf(std::int32_t node, pv::float3 local) const {
    return pv::transformPoint(model->normalise,
                              pv::transformPoint(nodes()[static_cast<std::size_t>(node)], local));
  }
  const std::vector<pv::float4x4>& nodes() const { return model->rigState->globals; }
  static float apart(pv::float3 a, pv::float3 b) { return pv::length(a - b); }

  // A new fixture is made for each test, so levels added or maps bound in one test do not reach
  // the next.
  std::unique_ptr<pv::RiderModel> model = riggedModel();
};
using rider = RiderPose;

TEST_F(rider, feetStayOnLevelPedalsAllRound) {
  pv::RiderFrame frame;
  frame.feetOnPedals = frame.handsOnBars = frame.bodyMotion = true;
  pv::float3 knees[2];
  // 97 poses, 3.75 degrees apart. The last is the first again after a whole turn, so the seam is
  // checked as well.
  for (int step = 0; step <= 96; ++step) {
    frame.crankAngle = turn * static_cast<float>(step) / 96;
    model->pose(frame);
    for (std::size_t side = 0; side < 2; ++side) {
      const pv::RigLeg& leg = model->rigMap.legs[side];
      // Measured at the cleat, a point fixed in the foot, because the foot's own node is not what
      // touches the pedal.
      EXPECT_LT(apart(pointOf(leg.foot, leg.cleatLocal), at(leg.pedal)), 0.0005f) << step;
      const pv::float3 up = pv::transformDirection(nodes()[static_cast<std::size_t>(leg.pedal)], {0, 1, 0});
      EXPECT_GT(up.y, 0.9999f) << step;
      // A knee that jumps, also where the turn closes, is seen at once.
      const pv::float3 knee = at(leg.calf);
      // The first pose has none before it and is compared with itself.
      EXPECT_LT(apart(knee, step > 0 ? knees[side] : knee), 0.03f) << step;
      knees[side] = knee;
    }
  }
}

TEST_F(rider, handsHoldTheTurnedBars) {
  pv::RiderFrame frame;
  frame.handsOnBars = true;
  for (const float steer : {-0.5f, 0.0f, 0.5f}) {
    frame.steerAngle = steer;
    model->pose(frame);
    // The anchor is given in the fork's space and so turns with the bars. A hand that stayed where
    // the straight bars were would miss it.
    for (const pv::RigArm& arm : model->rigMap.arms)
      EXPECT_LT(apart(at(arm.hand), pointOf(model->rigMap.fork, arm.anchorInFork)), 0.001f) << steer;
  }
}

TEST_F(rider, rocksTheHipsBelowQuietShoulders) {
  pv::RiderFrame frame;
  frame.feetOnPedals = frame.handsOnBars = frame.bodyMotion = true;
  frame.sway.hipRoll = 0.04;
  model->pose(frame);
  const auto tilt = [&](std::int32_t left, std::int32_t right) {
    // Height difference over distance is the sine of the tilt, which for an angle as small as 0.04
    // is practically the angle itself.
    return (at(left).y - at(right).y) / apart(at(left), at(right));
  };
  const auto& [leftLeg, rightLeg] = model->rigMap.legs;
  const auto& [leftArm, rightArm] = model->rigMap.arms;
  EXPECT_NEAR(tilt(leftLeg.thigh, rightLeg.thigh), 0.04f, 0.001f);
  // The shoulders may take on well under half of the roll of the hips.
  EXPECT_LT(std::fabs(tilt(leftArm.upperArm, rightArm.upperArm)), 0.015f);
  EXPECT_LT(apart(at(rightArm.hand), pointOf(model->rigMap.fork, rightArm.anchorInFork)), 0.001f);
}

// Out of reach, a limb would part from its hand or foot.
TEST_F(rider, limbsReachPedalsAndBarsInEveryPosture) {
  // Lengths of thigh, shin, upper arm and forearm on both sides, legs first. In a failure message,
  // bones 0 to 3 are therefore legs and 4 to 7 arms.
  const auto sizes = [&] {
    std::vector<float> out;
    for (const pv::RigLeg& leg : model->rigMap.legs)
      out.insert(out.end(), {apart(at(leg.thigh), at(leg.calf)), apart(at(leg.calf), at(leg.foot))});
    for (const pv::RigArm& arm : model->rigMap.arms)
      out.insert(out.end(), {apart(at(arm.upperArm), at(arm.forearm)), apart(at(arm.forearm), at(arm.hand))});
    return out;
  };
  pv::RiderFrame frame;
  frame.feetOnPedals = frame.handsOnBars = frame.bodyMotion = true;
  model->pose(frame);
  // The lengths in the default posture are the measure for all the others. A limb pulled beyond
  // its reach would show up as a longer bone.
  const std::vector<float> whole = sizes();
  for (const pv::Posture posture : {pv::Posture{.bend = -0.05f},
                                    {.bend = 0.16f},
                                    {.bend = 0.32f, .drops = 1},
                                    {.bend = -0.12f, .drops = -1},
                                    {.bend = 0.06f, .standing = 1}}) {
    frame.posture = posture;
    for (int step = 0; step < 24; ++step) {
      frame.crankAngle = turn * static_cast<float>(step) / 24;
      model->pose(frame);
      const std::vector<float> now = sizes();
      for (std::size_t i = 0; i < now.size(); ++i)
        EXPECT_NEAR(now[i], whole[i], 0.001f)
            << "bend " << posture.bend << ", step " << step << ", bone " << i;
    }
  }
}

TEST_F(rider, standsOnTheRoadAndLeansIntoTheBend) {
  pv::RouteLine road;  // a left-hand bend of 30 m on a slope
  for (int i = 0; i <= 60; ++i) {
    const float angle = static_cast<float>(i) / 30;
    // Each point is 1 m further along the arc and 5 cm higher, a slope of 5 percent. The bend's
    // centre is at x = 0, z = -30.
    road.positions.push_back(
        {30 * std::sin(angle), 0.05f * static_cast<float>(i), 30 * std::cos(angle) - 30});
  }
  road.measure();
  pv::RiderMotion motion;
  motion.bike = model->bikeGeometry();
  pv::MotionInput input;
  input.distance = 30;
  input.dt = 0.02;
  input.speed = 8;
  input.cadence = 90;
  pv::RiderFrame frame;
  // The distance stays at 30 m while 200 steps of 0.02 s pass, so the lean has 4 s to settle at
  // one place on the bend.
  for (int i = 0; i < 200; ++i) frame = pv::placeRider(motion, model->rigMap, road, input);
  // 8² / 30 is 2.13 m/s² sideways, a lean of about 12 degrees.
  EXPECT_NEAR(frame.motion.lean, std::atan(64 / (30 * 9.80665)), 0.01);
  const pv::float3 top = pv::transformPoint(frame.world, {0, 1, 0}),
                   foot = pv::transformPoint(frame.world, {0, 0, 0});
  // Leaning inwards, the point 1 m up is nearer to the bend's centre than the one on the ground.
  // Height is left out of both distances.
  EXPECT_LT(pv::length(pv::float3{top.x, 0, top.z + 30}), pv::length(pv::float3{foot.x, 0, foot.z + 30}));
  // Each wheel is checked at its own place along the road, so the bicycle must pitch with the
  // slope and stay on the ground while it leans.
  for (const pv::float3 hub : {model->rigMap.rearHub, model->rigMap.frontHub}) {
    const pv::float3 tyre = pv::transformPoint(frame.world, {hub.x, 0, 0});
    EXPECT_NEAR(tyre.y, road.pointAt(30 + hub.x).y, 0.01);
  }
}

// Each row changes one thing in the map that ships.
TEST_F(rider, refusesAMapThatDoesNotFit) {
  struct Row {
    const char* name;
    std::string from, to;
    const char* refusal;
  };
  const Row rows[] = {
      {"no change", "", "", ""},
      {"another format", "rider-rig/1", "rider-rig/2", "unknown format pelvantir-rider-rig/2"},
      {"another model", "\"nodes\":30", "\"nodes\":31",
       "the map is for a model of 31 nodes, this one has 30"},
      {"another node", "\"node\":3,", "\"node\":4,",
       "role frame: node 4 is \"bicycle_wheel_rear\", the map says \"bicycle_frame\""},
      {"another parent", "\"parent\":7", "\"parent\":2", "role pedalL: node 8 hangs under 7, the map says 2"},
      {"a role that nobody has", "\"toeR\"", "\"toe\"", "role toeR is missing from the map"},
      {"no cleats", "cleatLocal", "cleat", "the map's mechanics are incomplete"},
      {"half a turn", "6.28318531", "6.2", "the map's stroke table is not one revolution"},
      {"time goes back", "[2.125", "[2.5", "the map's stroke table is not monotonic"},
      {"tiny wheels", "\"radius\":0.37", "\"radius\":0.07", "the map's bicycle is not a bicycle"},
      {"a missing point", "\"spindle\"", "\"spindel\"",
       "left pedal (missing) is 999.0 mm from where the map has it"},
      {"an axis the other way", "\"axisWorld\":[0,0,-1]", "\"axisWorld\":[0,0,1]",
       "an axis of the model is not where the map has it"},
  };
  // The texts in the rows are searched for in this dump, so their spacing and number format have
  // to match what dump() writes.
  const std::string shipped = shippedMap().dump();
  support::forEachRow(rows, [&](const Row& row) {
    std::string text = shipped;
    if (!row.from.empty()) {
      // A text no longer found in the map would test nothing, and replace() at npos would throw.
      // ASSERT leaves only this row's function.
      ASSERT_NE(text.find(row.from), std::string::npos);
      text.replace(text.find(row.from), row.from.size(), row.to);
    }
    // Only the row without a change may bind, and its empty refusal means that no error is left
    // behind.
    EXPECT_EQ(pv::bindRigMap(*model, pv::Json::parse(text)), row.from.empty());
    EXPECT_EQ(model->rigError, row.refusal);
  });
}

// The second time of the first channel is no number, or lies before the first.
TEST_F(rider, aChannelWhoseTimesDontRiseIsLeftOut) {
  pv::Bytes file;
  ASSERT_TRUE(pv::readFile(asset("cyclist.glb"), file));
  std::uint32_t document;
  // A GLB file has a 12-byte header, and the length of the JSON chunk comes right after it.
  std::memcpy(&document, &file[12], 4);
  const pv::Json& json = model->glb->json();
  // A missing byteOffset means 0 in glTF, which is what the fallback gives.
  const auto number = [](const pv::Json& value) {
    return static_cast<std::size_t>(value.asInt().value_or(0));
  };
  const pv::Json input = json["accessors"].at(number(json["animations"].at(0)["samplers"].at(0)["input"]));
  // 28 is the file header of 12 bytes plus the two chunk headers of 8; with the length of the JSON
  // added, the binary data begins. The two offsets then lead to the list of times, and 4 more
  // bytes to its second float.
  const std::size_t second = 28 + document +
                             number(json["bufferViews"].at(number(input["bufferView"]))["byteOffset"]) +
                             number(input["byteOffset"]) + 4;
  const support::TemporaryHome home;
  for (const float time : {std::nanf(""), -1.0f}) {
    std::memcpy(&file[second], &time, 4);
    ASSERT_TRUE(pv::writeFile(home.file("bent.glb"), std::string(file.begin(), file.end())));
    const auto bent = pv::loadRiderModel(home.file("bent.glb"));
    ASSERT_TRUE(bent);
    // The model itself must still load. Fewer channels are asked for, not exactly one less,
    // because several can share one list of times.
    EXPECT_LT(bent->channels.size(), model->channels.size());
  }
}

TEST_F(rider, everyLevelAndHairStyleFitsTheModel) {
  EXPECT_TRUE(model->addLod(asset("cyclist-lod1.glb")));
  EXPECT_TRUE(model->addLod(asset("cyclist-lod2.glb")));
  // A file that is no level of this rider is refused and must not be added, so two levels remain.
  EXPECT_FALSE(model->addLod(asset("hair/bob.glb")));
  ASSERT_EQ(model->lods.size(), 2u);
  for (const auto& meshes : model->lods) {
    ASSERT_EQ(meshes.size(), model->meshes.size());
    // Meshes are matched by index, so each level needs the same materials in the same order as the
    // full model.
    for (std::size_t i = 0; i < meshes.size(); ++i)
      EXPECT_EQ(meshes[i].material.name, model->meshes[i].material.name);
  }
  for (const char* hair : {"ponytail", "long", "bob", "braid", "cropped"}) {
    const auto attachment = model->makeHeadAttachment(asset("hair/" + std::string(hair) + ".glb"));
    ASSERT_TRUE(attachment) << hair;
    EXPECT_GE(attachment->material.image, 0) << hair;
  }
}

}  // namespace
