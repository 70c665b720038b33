/*
 * Describes the finished model to the program as JSON: which node plays which part, where the
 * moving parts turn and about which axes, and where feet and hands hold on. World places are
 * measured on the loaded model by chaining its node transforms. Offsets within a foot or the fork
 * come from the skeleton's table, turned into the file's axes. Both agree only while the model's
 * nodes keep the order of the Joint enum.
 */
#include "make_assets/rider/rig_map.h"

#include <numbers>

#include "make_assets/rider/skeleton.h"

namespace rider {
namespace {

pv::Json vectorJson(pv::float3 v) {
  return pv::Json::array().push(v.x).push(v.y).push(v.z);
}

pv::Json object(std::initializer_list<std::pair<const char*, pv::Json>> members) {
  pv::Json out = pv::Json::object();
  for (const auto& [key, value] : members) out.set(key, value);
  return out;
}

// The bars' lower ends lie behind and below the hoods, and a little farther out.
pv::float3 dropsFromHoods(int hand) {
  // The sign of z tells the side: the left hand at z -.207 gets its drops at -.217, the right hand
  // at .217.
  return {-.092f, -.158f, placeOf(hand).z < 0 ? -.010f : .010f};
}

// The tops lie behind the hoods and nearer the middle, so the sign is the reverse of that for the
// drops: from -.207 the left hand comes in to -.119.
pv::float3 topsFromHoods(int hand) {
  return {-.140f, -.030f, placeOf(hand).z < 0 ? .088f : -.088f};
}

pv::Json roles() {
  constexpr struct {
    const char* role;
    int joint;
  } rows[] = {{"frame", frame},         {"rearWheel", rearWheel}, {"frontWheel", frontWheel},
              {"crank", crank},         {"pedalL", pedalL},       {"pedalR", pedalR},
              {"fork", fork},           {"thighL", thighL},       {"calfL", calfL},
              {"footL", footL},         {"toeL", toeL},           {"thighR", thighR},
              {"calfR", calfR},         {"footR", footR},         {"toeR", toeR},
              {"upperArmL", upperarmL}, {"forearmL", forearmL},   {"handL", handL},
              {"upperArmR", upperarmR}, {"forearmR", forearmR},   {"handR", handR},
              {"pelvis", pelvis},       {"spine0", spine0},       {"spine1", spine1},
              {"spine2", spine2},       {"neck", neck},           {"head", head}};
  pv::Json out = pv::Json::object();
  for (const auto& row : rows) {
    // The enum value serves as row of the skeleton and as node number in the file. Thus thighL
    // becomes node 16 with parent 10, the pelvis.
    const JointPlace& joint = skeleton()[static_cast<std::size_t>(row.joint)];
    out.set(row.role, object({{"node", row.joint}, {"name", joint.name}, {"parent", joint.parent}}));
  }
  return out;
}

pv::Json crankTable() {
  pv::Json table = pv::Json::array();
  // Nine rows for one turn, both ends included: i = 2 gives 2.25 and a quarter turn. The last row
  // holds 2 pi and not 0, so the angle rises through the whole table. Dividing by 8.0 keeps the
  // fractions that whole numbers would lose.
  for (int i = 0; i <= 8; ++i) {
    table.push(pv::Json::array().push(2 + i / 8.0).push(i / 8.0 * 2 * std::numbers::pi));
  }
  return table;
}

}  // namespace

pv::Json rigMap(const pv::RiderModel& model) {
  std::vector<pv::float4x4> globals(jointCount);
  // The order must put parents before children, because a node's global transform is built on its
  // parent's, which has to be there already.
  for (const std::int32_t node : model.order) {
    const auto n = static_cast<std::size_t>(node);
    const pv::float4x4 local = model.localOf(node);
    globals[n] =
        model.parent[n] < 0 ? local : pv::multiply(globals[static_cast<std::size_t>(model.parent[n])], local);
  }
  const auto place = [&](int joint) {
    return vectorJson(
        pv::transformPoint(model.normalise, pv::translationOf(globals[static_cast<std::size_t>(joint)])));
  };
  // One direction in two spaces: the rider's left is -z in model space, and toFile turns that into
  // +x. The joints rest without a turn, so the file's axes are also their local ones.
  const pv::Json along = vectorJson({1, 0, 0}), toTheLeft = vectorJson({0, 0, -1});
  const auto wheel = [&](int joint) {
    return object({{"hub", place(joint)},
                   {"axisLocal", along},
                   {"axisWorld", toTheLeft},
                   {"radius", wheelRadius},
                   {"tyreHalfWidth", tyreHalfWidth}});
  };
  // From ankle to spindle, in the foot's own space: for the left foot (.135, -.125, -.020) in
  // model space becomes (.020, -.125, .135).
  const auto cleat = [&](int foot, int pedal) {
    return object({{"cleatLocal", vectorJson(toFile(placeOf(pedal) - placeOf(foot)))}});
  };
  // The three grips are given from the fork's joint, so they go round with the bars when the fork
  // is steered.
  const auto hand = [&](int joint) {
    return object(
        {{"anchorInFork", vectorJson(toFile(placeOf(joint) - placeOf(fork)))},
         {"dropsInFork", vectorJson(toFile(placeOf(joint) + dropsFromHoods(joint) - placeOf(fork)))},
         {"topsInFork", vectorJson(toFile(placeOf(joint) + topsFromHoods(joint) - placeOf(fork)))},
         {"joint", place(joint)}});
  };
  const auto pedal = [&](int joint) { return object({{"axisLocal", along}, {"spindle", place(joint)}}); };

  // The head angle repeats what steeringAxis says, since .31730 and .94832 are the cosine and sine
  // of 71.5 degrees: change both together.
  const pv::Json mechanics =
      object({{"rearWheel", wheel(rearWheel)},
              {"frontWheel", wheel(frontWheel)},
              {"crank", object({{"axisLocal", along},
                                {"axisWorld", toTheLeft},
                                {"bottomBracket", place(crank)},
                                {"phase0", 0}})},
              {"steering", object({{"axisLocal", vectorJson(toFile(steeringAxis))},
                                   {"axisWorld", vectorJson(steeringAxis)},
                                   {"origin", place(fork)},
                                   {"headAngleDeg", 71.5},
                                   {"steerSign", 1}})},
              {"pedalL", pedal(pedalL)},
              {"pedalR", pedal(pedalR)},
              {"feet", object({{"L", cleat(footL, pedalL)}, {"R", cleat(footR, pedalR)}})},
              {"hands", object({{"L", hand(handL)}, {"R", hand(handR)}})},
              {"wheelbase", wheelbase},
              {"saddle", object({{"top", vectorJson(saddleTop)}})}});
  return object({{"format", "pelvantir-rider-rig/1"},
                 {"model", object({{"nodes", static_cast<int>(jointCount)}})},
                 {"roles", roles()},
                 {"mechanics", mechanics},
                 {"clip", object({{"crankTable", crankTable()}, {"stroke", object({{"angle0", 0}})}})}});
}

}  // namespace rider
