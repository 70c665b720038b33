/*
 * Checks a map document against a loaded rider model and, if the two agree, leaves the model ready
 * to be posed. loadRigMap hands the parsed file to bindRigMap, which reads the map, takes the rest
 * pose, compares points and axes, then works out the chains and corrections kept in RigState. The
 * order matters: the comparisons need the rest globals, closeLoop needs the body chain, and
 * testTurn needs map and state already moved into the model. A failed check goes through refuse,
 * which drops the state and keeps the reason in rigError.
 */
#include "pv/rider/rig.h"

#include <cmath>

#include "pv/base/file.h"
#include "pv/base/text.h"
#include "pv/math/quaternion.h"
#include "pv/rider/model.h"
#include "rig_reader.h"

// Binds a rig map to its model: is the bicycle where the map has it, and does it turn like one?
namespace pv {
namespace {

constexpr float clipStart = 2;  // of the pedalling clip, seconds
// The test is strict, so a worst point at exactly 2 mm is refused.
constexpr float allowedMm = 2;

// A node of -1 would wrap to a huge index, so it must be known to be non-negative here. The
// required roles are, once readRigMap has passed; the optional body roles are tested first in
// findBody.
std::size_t at(std::int32_t node) {
  return static_cast<std::size_t>(node);
}

// Compares direct parents, so even a helper node between thigh and calf is refused: legChainAt
// multiplies thigh, calf, foot and toe with nothing in between.
std::string checkJoints(const RiderModel& model, const RigMap& map) {
  const auto under = [&](std::int32_t node, std::int32_t above) { return model.parent[at(node)] == above; };
  const auto& [left, right] = map.legs;
  // Both thighs must share a parent because findChains follows the left thigh alone, and
  // legChainAt uses that one bodyChain for either leg.
  if (!under(map.frontWheel, map.fork) || !under(left.pedal, map.crank) || !under(right.pedal, map.crank) ||
      !under(right.thigh, model.parent[at(left.thigh)]))
    return "the joints are not arranged as the map's roles need";
  for (const RigLeg& leg : map.legs) {
    if (!under(leg.calf, leg.thigh) || !under(leg.foot, leg.calf) || !under(leg.toe, leg.foot))
      return "a leg is not thigh -> calf -> foot -> toe";
  }
  for (const RigArm& arm : map.arms) {
    if (!under(arm.forearm, arm.upperArm) || !under(arm.hand, arm.forearm))
      return "an arm is not upper arm -> forearm -> hand";
  }
  return "";
}

// The clip's start becomes the rest pose, of the model too.
void takeRestPose(RiderModel& model, RigState& rig) {
  // Each pair is the translation channel, then the rotation channel, with -1 for none. Scale
  // channels are not recorded, so legChainAt keeps the scale of the rest pose.
  rig.channelOf.assign(model.parent.size(), {-1, -1});
  for (std::size_t i = 0; i < model.channels.size(); ++i) {
    const RiderModel::Channel& channel = model.channels[i];
    const float4 value = sampleChannel(channel, clipStart);
    const std::size_t node = at(channel.node);
    const auto index = static_cast<std::int32_t>(i);
    if (channel.path == RiderModel::rotation) {
      model.rotations[node] = quatNormalize(value);
      rig.channelOf[node][1] = index;
    } else if (channel.path == RiderModel::translation) {
      model.translations[node] = {value.x, value.y, value.z};
      rig.channelOf[node][0] = index;
    } else {
      model.scales[node] = {value.x, value.y, value.z};
    }
  }
  // Copied after the channels are applied, so a node without a track keeps the model's own values
  // as its rest.
  rig.restTranslations = model.translations;
  rig.restRotations = model.rotations;
  rig.restScales = model.scales;
  rig.restGlobals.resize(model.parent.size());
  // Relies on model.order naming a parent before its children, as the parent's global must be
  // ready when the child multiplies by it.
  for (const std::int32_t node : model.order) {
    const std::int32_t above = model.parent[at(node)];
    const float4x4 local = model.localOf(node);
    rig.restGlobals[at(node)] = above < 0 ? local : multiply(rig.restGlobals[at(above)], local);
  }
  rig.globals = rig.restGlobals;
}

// The largest distance between the map's points and the model's, in millimetres.
struct WorstPoint {
  float mm = 0;
  std::string label;

  void compare(const char* name, float3 model, std::optional<float3> map) {
    // A point that the map lacks counts as 999 mm, far above allowedMm, so it leads to a refusal
    // like a misplaced one.
    if (!map) {
      mm = 999;
      label = std::string(name) + " (missing)";
      return;
    }
    // The points are taken as metres: 0.0015 apart gives 1.5 mm. On a tie the earlier label stays.
    const float distance = length(model - *map) * 1000;
    if (distance <= mm) return;
    mm = distance;
    label = name;
  }
};

WorstPoint comparePoints(const RiderModel& model, const RigMap& map, const RigState& rig,
                         const Json& mechanics) {
  // Rest globals are in the model's own space; model.normalise brings them into the space in which
  // the map gives its world points.
  const auto place = [&](std::int32_t node) {
    return transformPoint(model.normalise, translationOf(rig.restGlobals[at(node)]));
  };
  const auto& [left, right] = map.legs;
  const Json hands = mechanics["hands"];
  WorstPoint worst;
  worst.compare("rear hub", place(map.rearWheel), map.rearHub);
  worst.compare("front hub", place(map.frontWheel), map.frontHub);
  worst.compare("bottom bracket", place(map.crank), rigVector(mechanics["crank"]["bottomBracket"]));
  worst.compare("fork joint", place(map.fork), rigVector(mechanics["steering"]["origin"]));
  worst.compare("left pedal", place(left.pedal), rigVector(mechanics["pedalL"]["spindle"]));
  worst.compare("right pedal", place(right.pedal), rigVector(mechanics["pedalR"]["spindle"]));
  worst.compare("left hand", place(map.arms[0].hand), rigVector(hands["L"]["joint"]));
  worst.compare("right hand", place(map.arms[1].hand), rigVector(hands["R"]["joint"]));
  // The cleat is stored in the foot's space, so it goes through the foot's rest global first and
  // model.normalise second. It has to land on the pedal joint.
  const auto cleat = [&](const RigLeg& leg) {
    return transformPoint(model.normalise, transformPoint(rig.restGlobals[at(leg.foot)], leg.cleatLocal));
  };
  worst.compare("left cleat", cleat(left), place(left.pedal));
  worst.compare("right cleat", cleat(right), place(right.pedal));
  // A hand's place is measured from the fork, without model.normalise, because anchorInFork is
  // given in the fork's own space.
  const float4x4 intoFork = affineInverse(rig.restGlobals[at(map.fork)]);
  const auto onBars = [&](const RigArm& arm) {
    return transformPoint(intoFork, translationOf(rig.restGlobals[at(arm.hand)]));
  };
  worst.compare("left hand's place on the bars", onBars(map.arms[0]), map.arms[0].anchorInFork);
  worst.compare("right hand's place on the bars", onBars(map.arms[1]), map.arms[1].anchorInFork);
  return worst;
}

// Carries each local axis through its joint's rest global and model.normalise, then compares
// directions. The limit of 0.9999 allows about 0.8 degrees, and an axis pointing the opposite way
// gives -1 and fails.
bool axesAgree(const RiderModel& model, const RigMap& map, const RigState& rig, const Json& mechanics) {
  const struct {
    std::int32_t node;
    float3 axis;
    const char* part;
  } rows[] = {{map.rearWheel, map.rearWheelAxis, "rearWheel"},
              {map.frontWheel, map.frontWheelAxis, "frontWheel"},
              {map.crank, map.crankAxis, "crank"},
              {map.fork, map.steeringAxis, "steering"}};
  for (const auto& row : rows) {
    const float3 axis =
        transformDirection(model.normalise, transformDirection(rig.restGlobals[at(row.node)], row.axis));
    const float3 said = rigVector(mechanics[row.part]["axisWorld"]).value_or(float3{});
    // Written as a negated greater-than so that a NaN refuses as well.
    if (!(dot(normalize(axis), normalize(said)) > 0.9999f)) return false;
  }
  return true;
}

// Looks at the rotation entry of channelOf, so takeRestPose must have filled it. Toes and arms may
// do without a track.
std::string checkTracks(const RigMap& map, const RigState& rig) {
  const auto& [left, right] = map.legs;
  for (const std::int32_t node : {map.rearWheel, map.frontWheel, map.crank, map.fork, left.pedal, right.pedal,
                                  left.thigh, left.calf, left.foot, right.thigh, right.calf, right.foot}) {
    if (rig.channelOf[at(node)][1] < 0) return "joint " + std::to_string(node) + " has no rotation track";
  }
  return "";
}

// Walks up from the left thigh's parent and inserts at the front, which leaves the root first: a
// thigh under hips under root gives root, hips. legChainAt multiplies in that order.
void findChains(const RiderModel& model, const RigMap& map, RigState& rig) {
  for (std::int32_t node = model.parent[at(map.legs[0].thigh)]; node >= 0; node = model.parent[at(node)])
    rig.bodyChain.insert(rig.bodyChain.begin(), node);
  for (std::size_t side = 0; side < 2; ++side) {
    for (const std::int32_t node : model.order) {
      // Climbs until it meets the hand or runs past the root to a negative parent. The hand itself
      // is included, and the list keeps the order of model.order.
      std::int32_t above = node;
      while (above >= 0 && above != map.arms[side].hand) above = model.parent[at(above)];
      if (above >= 0) rig.handCarried[side].push_back(node);
    }
  }
}

// Without the whole body the rider still rides, with a stiff neck.
void findBody(const RiderModel& model, const Json& document, RigMap& map, RigState& rig) {
  const char* const roles[] = {"pelvis", "spine0", "spine1", "spine2", "neck", "head"};
  std::int32_t nodes[6];
  for (std::size_t i = 0; i < 6; ++i) {
    nodes[i] = roleNode(document, roles[i]);
    // Each role must hang directly under the one before it. Returning here leaves the map's body
    // fields untouched, and binding goes on.
    if (nodes[i] < 0 || (i > 0 && model.parent[at(nodes[i])] != nodes[i - 1])) return;
  }
  const std::int32_t hips = model.parent[at(map.legs[0].thigh)];
  if (!rigVector(document["mechanics"]["saddle"]["top"]) || model.parent[at(nodes[0])] < 0 ||
      (hips != nodes[0] && hips != nodes[1]))
    return;
  map.hasBody = true;
  map.pelvis = nodes[0];
  // If the thighs hang under spine0, its entry becomes -1, since turning that joint would carry
  // both legs along.
  map.spine = {hips == nodes[1] ? -1 : nodes[1], nodes[2], nodes[3]};
  map.neck = nodes[4];
  map.head = nodes[5];

  // The inverse brings the normalised space's axes, origin and unit length into model space. If
  // normalise scales by 0.01, metre becomes 100.
  const float4x4 fromModel = affineInverse(model.normalise);
  rig.axisX = normalize(transformDirection(fromModel, {1, 0, 0}));
  rig.axisY = normalize(transformDirection(fromModel, {0, 1, 0}));
  rig.axisZ = normalize(transformDirection(fromModel, {0, 0, 1}));
  rig.ground = transformPoint(fromModel, {0, 0, 0});
  rig.metre = length(transformDirection(fromModel, {1, 0, 0}));
  const float3 axle = normalize(transformDirection(rig.restGlobals[at(map.crank)], map.crankAxis));
  for (std::size_t side = 0; side < 2; ++side) {
    const RigLeg& leg = map.legs[side];
    const float3 heel =
        translationOf(rig.restGlobals[at(leg.foot)]) - translationOf(rig.restGlobals[at(leg.pedal)]);
    // The cross product is the way the foot joint moves in a positive turn about the crank axle.
    // The side is 1 if that turn lowers the joint and -1 otherwise.
    rig.footSide[side] = dot(cross(axle, heel), rig.axisY) < 0 ? 1.0f : -1.0f;
  }
}

// Measures how far each leg at the end of the stroke table is from its start, as start minus end.
// The table is not empty here, because readCrankTable demands at least four keys.
void closeLoop(const RiderModel& model, const RigMap& map, RigState& rig) {
  const float start = map.crankTable.front().time, end = map.crankTable.back().time;
  for (std::size_t side = 0; side < 2; ++side) {
    const RigLeg& leg = map.legs[side];
    const LegChain a = legChainAt(model, rig, leg, start), b = legChainAt(model, rig, leg, end);
    // The order of the product matters: footTurn times the end rotation gives the start rotation.
    rig.footTurn[side] = quatMul(quatFromMatrix(a.foot), conjugate(quatFromMatrix(b.foot)));
    // The knee's offset at right angles to the line from hip to foot. With the hip at 0, the foot
    // at (0, -1, 0) and the knee at (0.1, -0.5, 0), the part along the line is removed and (0.1,
    // 0, 0) remains.
    const auto pole = [](const LegChain& chain) {
      const float3 hip = translationOf(chain.thigh), knee = translationOf(chain.calf) - hip;
      const float3 d = normalize(translationOf(chain.foot) - hip);
      return knee - d * dot(knee, d);
    };
    rig.kneePoleDrift[side] = pole(a) - pole(b);
    const std::int32_t moves = rig.channelOf[at(leg.thigh)][0];
    // A thigh without a translation track stays at its rest place, so there is no drift to record.
    if (moves < 0) continue;
    const float4 drift =
        sampleChannel(model.channels[at(moves)], start) - sampleChannel(model.channels[at(moves)], end);
    rig.thighDrift[side] = {drift.x, drift.y, drift.z};
  }
}

// Turns the crank once: do the pedals stay level, and do they go forward?
std::string testTurn(RiderModel& model) {
  constexpr float turn = 1.3f;
  RiderFrame frame;
  // The rest pose is taken to stand at phase0, so the pedals should end up 1.3 rad further on than
  // they are at rest.
  frame.crankAngle = model.rigMap.phase0 + turn;
  const std::vector<float4x4>& posed = model.pose(frame);
  const std::vector<float4x4>& rest = model.rigState->restGlobals;
  for (const RigLeg& leg : model.rigMap.legs) {
    const float4 a = quatFromMatrix(posed[at(leg.pedal)]), b = quatFromMatrix(rest[at(leg.pedal)]);
    // The absolute value is needed because q and -q are the same rotation. The limit allows about
    // half a degree of tilt.
    if (!(std::fabs(a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w) > 0.99999f))
      return "a pedal does not stay level when the crank turns";
    const auto angle = [&](const std::vector<float4x4>& nodes) {
      const float3 arm =
          transformDirection(model.normalise, translationOf(nodes[at(leg.pedal)]) -
                                                  translationOf(nodes[at(model.rigMap.crank)]));
      // With y negated, an arm along +x reads 0 and one pointing straight down reads a quarter
      // turn, so the angle grows as the pedal goes down from +x.
      return std::atan2(-arm.y, arm.x);
    };
    // remainder removes whole turns. From 2.5 rad at rest, a turn of 1.3 reads as -2.483; the raw
    // difference is -6.283, which comes out near 0.
    const float off = std::fabs(std::remainder(angle(posed) - angle(rest) - turn, 6.2831855f));
    if (!(off < 0.002f))
      return "the crank does not turn forward about its axis (off by " + formatString("%.4f", off) + " rad)";
  }
  return "";
}

// Returns false so that callers can refuse and return in one statement. The rest pose that
// takeRestPose wrote into the model is not undone.
bool refuse(RiderModel& model, std::string text) {
  model.rigReady = false;
  model.rigState.reset();
  model.rigError = std::move(text);
  return false;
}

}  // namespace

// Gives the leg's globals in model space, before model.normalise, with the clip sampled at the
// given time. A node without a track falls back to its rest value. It needs channelOf, the rest
// arrays and bodyChain to be filled.
LegChain legChainAt(const RiderModel& model, const RigState& rig, const RigLeg& leg, float time) {
  const auto local = [&](std::int32_t node) {
    const auto [moves, turns] = rig.channelOf[at(node)];
    float3 place = rig.restTranslations[at(node)];
    float4 turn = rig.restRotations[at(node)];
    if (moves >= 0) {
      const float4 value = sampleChannel(model.channels[at(moves)], time);
      place = {value.x, value.y, value.z};
    }
    if (turns >= 0) turn = quatNormalize(sampleChannel(model.channels[at(turns)], time));
    return composeTRS(place, turn, rig.restScales[at(node)]);
  };
  float4x4 body;
  for (const std::int32_t node : rig.bodyChain) body = multiply(body, local(node));
  LegChain chain;
  chain.thigh = multiply(body, local(leg.thigh));
  chain.calf = multiply(chain.thigh, local(leg.calf));
  chain.foot = multiply(chain.calf, local(leg.foot));
  chain.toe = multiply(chain.foot, local(leg.toe));
  return chain;
}

bool loadRigMap(RiderModel& model, const std::string& path) {
  Bytes bytes;
  // An empty file is refused just like an unreadable one, before anything is parsed.
  if (!readFile(path, bytes) || bytes.empty()) return refuse(model, "no rig map at " + path);
  return bindRigMap(model, Json::parse(bytes.data(), bytes.size()));
}

bool bindRigMap(RiderModel& model, const Json& document) {
  // Clears the former binding first, so a second map that fails cannot leave the first one in use.
  model.rigReady = false;
  model.rigState.reset();
  model.rigError = model.rigReport = "";
  RigMap map;
  std::string problem = readRigMap(model, document, map);
  if (!problem.empty()) return refuse(model, problem);
  // A radius or wheelbase left out of the map reads as 0 and is caught here; the negated form
  // catches NaN too.
  if (!(map.rearRadius > 0.2f && map.frontRadius > 0.2f && map.wheelbase > 0.8f))
    return refuse(model, "the map's bicycle is not a bicycle");
  problem = checkJoints(model, map);
  if (!problem.empty()) return refuse(model, problem);

  auto rig = std::make_unique<RigState>();
  takeRestPose(model, *rig);
  const Json mechanics = document["mechanics"];
  const WorstPoint worst = comparePoints(model, map, *rig, mechanics);
  if (!(worst.mm < allowedMm))
    return refuse(model, worst.label + formatString(" is %.1f mm from where the map has it", worst.mm));
  if (!axesAgree(model, map, *rig, mechanics))
    return refuse(model, "an axis of the model is not where the map has it");
  problem = checkTracks(map, *rig);
  if (!problem.empty()) return refuse(model, problem);

  findChains(model, map, *rig);
  rig->steerAxis = normalize(transformDirection(rig->restGlobals[at(map.fork)], map.steeringAxis));
  // Must run before the map is moved into the model, as it fills in the map's body fields.
  findBody(model, document, map, *rig);
  closeLoop(model, map, *rig);
  model.rigMap = std::move(map);
  model.rigState = std::move(rig);
  problem = testTurn(model);
  if (!problem.empty()) return refuse(model, problem);
  // Set last, so rigReady is still false while testTurn poses the model.
  model.rigReady = true;
  model.rigReport = formatString("worst point %.2f mm: ", worst.mm) + worst.label +
                    (model.rigMap.hasBody ? "" : "; no body roles (Stage 1 only)");
  return true;
}

}  // namespace pv
