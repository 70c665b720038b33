/*
 * Computes the global matrix of the nodes of bicycle and rider for one frame. pose starts from the
 * rest pose, turns crank, pedals, wheels and fork, samples the leg clip at the time that fits the
 * crank, and then walks the nodes from parent to child, adding posture and sway on the way. Legs
 * and arms come last: poseLeg and poseArm need the finished pedals, hips, shoulders and fork, and
 * overwrite the limbs' globals so that feet and hands meet the bicycle. The results live in
 * rigState, which the next call overwrites.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "pv/math/quaternion.h"
#include "pv/rider/model.h"
#include "pv/rider/two_bone.h"

namespace pv {

// Finds the middle joint by the cosine rule. With both bones 0.4 long and the target 0.6 away, the
// joint lies 0.3 along the line and 0.265 aside, on the side that pole points to.
float3 solveTwoBone(float3 root, float3 target, float l1, float l2, float3 pole) {
  const float3 way = target - root;
  const float distance = length(way);
  if (distance <= 1e-5f) return root + normalize(pole) * l1;
  // A target out of reach is treated as one just short of full stretch, so that the limb keeps a
  // slight bend and its side stays defined.
  const float reach = std::min((l1 + l2) * 0.9995f, distance);
  const float along = (l1 * l1 - l2 * l2 + reach * reach) / (2 * reach);
  // The floor of 0 guards the root when the target is too near for two bones of unequal length.
  const float aside = std::sqrt(std::max(l1 * l1 - along * along, 0.0f));
  const float3 d = way * (1 / distance);
  float3 side = pole - d * dot(pole, d);
  // A pole along the limb names no side, so one square to the limb and to z is taken.
  if (length(side) <= 1e-5f) side = cross(d, {0, 0, 1});
  return root + d * along + normalize(side) * aside;
}

namespace {

std::size_t at(std::int32_t node) {
  return static_cast<std::size_t>(node);
}

// The matrix turned by q and put at a place.
float4x4 turnedAt(const float4x4& m, const float4& q, float3 place) {
  // The product also swings the matrix's own position; writing the place over it makes this a turn
  // about the node's origin.
  float4x4 out = multiply(rotationFromQuaternion(q), m);
  out[12] = place.x, out[13] = place.y, out[14] = place.z;
  return out;
}

float4x4 turnedAbout(const float4x4& m, const float4& q, float3 point) {
  return turnedAt(m, q, point + rotateByQuat(q, translationOf(m) - point));
}

// The turn that swings one bone into another.
float4 swing(float3 from, float3 to) {
  return quatFromTo(normalize(from), normalize(to));
}

// From the line between a limb's ends to its joint: the side to which it bends.
float3 bendOf(float3 root, float3 joint, float3 end) {
  const float3 d = normalize(end - root), k = joint - root;
  return k - d * dot(k, d);
}

float4 axisTurn(float3 axis, float angle) {
  return quatFromAxisAngle(normalize(axis), angle);
}

float clipTimeAt(const std::vector<CrankKey>& table, float angle) {
  // The search leaves out the first and the last key, so later always has a key before it and is
  // never the end. The table needs at least two keys in order of angle; an angle outside them
  // continues the nearest segment.
  const auto later = std::upper_bound(table.begin() + 1, table.end() - 1, angle,
                                      [](float a, const CrankKey& key) { return a < key.angle; });
  const CrankKey& a = *(later - 1);
  const CrankKey& b = *later;
  return a.time + (b.time - a.time) * (angle - a.angle) / std::max(1e-6f, b.angle - a.angle);
}

}  // namespace

const std::vector<float4x4>& RiderModel::pose(const RiderFrame& frame) {
  RigState& rig = *rigState;
  const RigMap& map = rigMap;
  // Starting from rest in each frame keeps the turns below from adding up.
  translations = rig.restTranslations;
  rotations = rig.restRotations;
  scales = rig.restScales;

  const auto turn = [&](std::int32_t node, float3 axis, float angle) {
    // Multiplied from the right, so the axis is in the node's own space, on top of its rest
    // rotation.
    rotations[at(node)] = quatMul(rotations[at(node)], axisTurn(axis, angle));
  };
  const float cranked = frame.crankAngle - map.phase0;
  turn(map.crank, map.crankAxis, cranked);
  // Turning back by the crank's angle keeps the pedals level as they go round.
  for (std::size_t side = 0; side < 2; ++side) turn(map.legs[side].pedal, map.pedalAxes[side], -cranked);
  turn(map.rearWheel, map.rearWheelAxis, frame.rearWheelAngle);
  turn(map.frontWheel, map.frontWheelAxis, frame.frontWheelAngle);
  turn(map.fork, map.steeringAxis, frame.steerAngle * map.steerSign);

  constexpr float full = 2 * std::numbers::pi_v<float>;
  float stroke = std::fmod(frame.crankAngle - map.strokeAngle0, full);
  if (stroke < 0) stroke += full;
  const float strokeTime = clipTimeAt(map.crankTable, stroke);
  // Runs from -0.5 at the start of the stroke through 0 at half a turn to almost 0.5. The clip's
  // end does not quite meet its beginning; each end takes half of the difference, so nothing jumps
  // when the stroke wraps round.
  const float closing = stroke / full - 0.5f;  // how much of the clip's gap is taken out here
  for (std::size_t side = 0; side < 2; ++side) {
    const RigLeg& leg = map.legs[side];
    for (const std::int32_t node : {leg.thigh, leg.calf, leg.foot, leg.toe}) {
      const auto [moves, turns] = rig.channelOf[at(node)];
      if (turns >= 0) rotations[at(node)] = quatNormalize(sampleChannel(channels[at(turns)], strokeTime));
      // A node without a channel keeps its rest value.
      if (moves < 0) continue;
      const float4 place = sampleChannel(channels[at(moves)], strokeTime);
      translations[at(node)] = {place.x, place.y, place.z};
    }
    translations[at(leg.thigh)] += rig.thighDrift[side] * closing;
  }

  const BodySway& sway = frame.sway;
  const auto bodyTurn = [&](double yaw, double roll) {
    return quatMul(axisTurn(rig.axisY, static_cast<float>(yaw)),
                   axisTurn(rig.axisX, static_cast<float>(-roll)));
  };
  const bool body = frame.bodyMotion && map.hasBody, seated = !map.hasBody || frame.posture == Posture{};
  // The order must put parents before children, since a node is built on its parent's finished
  // global. For the same reason posture and sway are added right here: what hangs on the node
  // inherits them.
  for (const std::int32_t node : order) {
    float4x4& global = rig.globals[at(node)];
    const std::int32_t above = parent[at(node)];
    global = above < 0 ? localOf(node) : multiply(rig.globals[at(above)], localOf(node));
    if (!seated) takePosture(node, frame);
    if (!body) continue;
    const auto roll = [&](double share) {
      const float4 turned = axisTurn(rig.axisX, static_cast<float>(share * sway.hipRoll));
      global = turnedAt(global, turned, translationOf(global));
    };
    // The shares add up along the spine: 1 - 0.5 - 0.3 leaves a fifth of the hips' roll above
    // spine[2], so the upper body stays calmer than the pelvis.
    if (node == map.pelvis) roll(1);
    if (node == map.spine[1]) roll(-0.5);
    if (node == map.spine[2]) roll(-0.3);
    if (node == map.neck)
      global = turnedAt(global, bodyTurn(sway.neckYaw, sway.neckRoll), translationOf(global));
    if (node == map.head)
      global = turnedAt(global, bodyTurn(sway.headYaw, sway.headRoll), translationOf(global));
  }

  if (frame.feetOnPedals) {
    for (int side = 0; side < 2; ++side) poseLeg(side, frame, strokeTime, closing);
  }
  // With straight bars, no body motion and the seated posture nothing has moved shoulders or
  // grips, and the arms can stay as they are.
  if (frame.handsOnBars && (std::fabs(frame.steerAngle) > 1e-5f || body || !seated)) {
    const float4 steering = axisTurn(rig.steerAxis, frame.steerAngle * map.steerSign);
    for (int side = 0; side < 2; ++side) poseArm(side, steering, frame.posture.drops);
  }
  return rig.globals;
}

// The back bends from the hips on and the head looks ahead all the same. Who stands has the hips over the crank
// and rocks the bicycle away from the foot that pushes.
void RiderModel::takePosture(std::int32_t node, const RiderFrame& frame) {
  RigState& rig = *rigState;
  const Posture& posture = frame.posture;
  float4x4& global = rig.globals[at(node)];
  const auto lower = [&](float angle) {
    global = turnedAt(global, axisTurn(rig.axisZ, -angle), translationOf(global));
  };
  if (node == rigMap.frame) {
    // Up to 0.085 rad, about 5 degrees, for a rider who stands fully, and none for one who sits.
    // The turn is about rig.ground, so that point keeps its place.
    const float rock = -0.085f * posture.standing * std::cos(frame.crankAngle - rigMap.phase0 - 0.3f);
    global = turnedAbout(global, axisTurn(rig.axisX, rock), rig.ground);
  } else if (node == rigMap.pelvis) {
    const float3 forward = (rig.axisX * 0.13f + rig.axisY * 0.035f) * (posture.standing * rig.metre);
    global = turnedAt(global, identityQuat, translationOf(global) + forward);
  } else if (node == rigMap.spine[0]) {
    // The three parts of the spine add up to the whole bend: 0.5 + 0.25 + 0.25. Neck and head take
    // back 0.42 each, which leaves the head at 0.16 of it.
    lower(0.5f * posture.bend);
  } else if (node == rigMap.spine[1] || node == rigMap.spine[2]) {
    lower(0.25f * posture.bend);
  } else if (node == rigMap.neck || node == rigMap.head) {
    lower(-0.42f * posture.bend);
  }
}

// The clip says how the leg moves; then the cleat goes onto the spindle and the knee follows.
void RiderModel::poseLeg(int side, const RiderFrame& frame, float strokeTime, float closing) {
  RigState& rig = *rigState;
  const RigLeg& leg = rigMap.legs[at(side)];
  const LegChain clip = legChainAt(*this, rig, leg, strokeTime);
  // slerp gets a share from 0 to 0.5, so the sign of closing has to come from the direction of the
  // turn.
  const float4 whole = closing >= 0 ? rig.footTurn[at(side)] : conjugate(rig.footTurn[at(side)]);
  const float4 closed = slerp(identityQuat, whole, std::fabs(closing));

  const float3 pedal = translationOf(rig.globals[at(leg.pedal)]);
  // The foot is turned at the origin first, to learn where the cleat lies from the ankle. The
  // ankle then goes that far from the pedal, and the cleat meets the spindle.
  float4x4 foot = turnedAt(clip.foot, closed, {});
  const float3 ankle = pedal - transformDirection(foot, leg.cleatLocal);
  foot = turnedAt(clip.foot, closed, ankle);
  float4x4 toe = turnedAt(clip.toe, closed,
                          ankle + rotateByQuat(closed, translationOf(clip.toe) - translationOf(clip.foot)));
  if (frame.bodyMotion) {
    const float3 axle = transformDirection(rig.globals[at(rigMap.crank)], rigMap.crankAxis);
    const auto angle = static_cast<float>(side == 0 ? frame.sway.ankleL : frame.sway.ankleR);
    // The heel moves about the pedal, not the ankle, or the cleat would leave the spindle. The
    // knee is solved afterwards and so takes the moved ankle into account.
    const float4 heel = axisTurn(axle, angle * rig.footSide[at(side)]);
    foot = turnedAbout(foot, heel, pedal);
    toe = turnedAbout(toe, heel, pedal);
  }

  // The hip is the one that posture and sway have moved, while bone lengths and the side of the
  // knee come from the clip. So the bones do not stretch; the knee's angle makes up the
  // difference.
  const float3 hip = translationOf(rig.globals[at(leg.thigh)]);
  const float3 clipHip = translationOf(clip.thigh), clipKnee = translationOf(clip.calf),
               clipAnkle = translationOf(clip.foot);
  const float3 pole = bendOf(clipHip, clipKnee, clipAnkle) + rig.kneePoleDrift[at(side)] * closing;
  const float3 knee =
      solveTwoBone(hip, translationOf(foot), length(clipKnee - clipHip), length(clipAnkle - clipKnee), pole);
  rig.globals[at(leg.thigh)] = turnedAt(clip.thigh, swing(clipKnee - clipHip, knee - hip), hip);
  rig.globals[at(leg.calf)] =
      turnedAt(clip.calf, swing(clipAnkle - clipKnee, translationOf(foot) - knee), knee);
  rig.globals[at(leg.foot)] = foot;
  rig.globals[at(leg.toe)] = toe;
}

void RiderModel::poseArm(int side, const float4& steering, float drops) {
  RigState& rig = *rigState;
  const RigArm& arm = rigMap.arms[at(side)];
  float4x4& upper = rig.globals[at(arm.upperArm)];
  float4x4& lower = rig.globals[at(arm.forearm)];
  // From 0 the hands go to the tops at -1 and to the drops at 1.
  const float3 held = mix(arm.anchorInFork, drops < 0 ? arm.topsInFork : arm.dropsInFork, std::fabs(drops));
  const float3 grip = transformPoint(rig.globals[at(rigMap.fork)], held);
  // Taken before upper and lower are rewritten, because the swings below start from the old bones.
  const float3 shoulder = translationOf(upper), elbow = translationOf(lower),
               hand = translationOf(rig.globals[at(arm.hand)]);
  const float3 bent = solveTwoBone(shoulder, grip, length(elbow - shoulder), length(hand - elbow),
                                   bendOf(shoulder, elbow, hand));
  upper = turnedAt(upper, swing(elbow - shoulder, bent - shoulder), shoulder);
  lower = turnedAt(lower, swing(hand - elbow, grip - bent), bent);
  // The hand and what it carries come from the rest pose as one rigid piece, turned with the bars
  // about the grip. So the fingers keep their hold whatever the arm does.
  const float3 restHand = translationOf(rig.restGlobals[at(arm.hand)]);
  for (const std::int32_t node : rig.handCarried[at(side)]) {
    const float4x4& rest = rig.restGlobals[at(node)];
    rig.globals[at(node)] =
        turnedAt(rest, steering, grip + rotateByQuat(steering, translationOf(rest) - restHand));
  }
}

}  // namespace pv
