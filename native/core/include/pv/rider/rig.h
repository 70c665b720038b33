#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "pv/math/matrix.h"

namespace pv {

class Json;
struct RiderModel;

struct CrankKey {
  float time = 0;   // of the pedalling clip, seconds
  float angle = 0;  // of the crank, radians
};

struct RigLeg {
  std::int32_t thigh = -1, calf = -1, foot = -1, toe = -1, pedal = -1;  // nodes
  float3 cleatLocal;                                                    // in the foot's frame
};

struct RigArm {
  std::int32_t upperArm = -1, forearm = -1, hand = -1;
  float3 anchorInFork;  // where the hand holds the bars: on the hoods
  float3 dropsInFork;   // low on them
  float3 topsInFork;    // and beside the stem
};

// Which nodes of a rider's model do what, and the measures of its bicycle: rider-rig.json. Points in model
// space (x ahead, y up, z to the right, metres), axes in their node's own frame. Left comes before right.
struct RigMap {
  std::int32_t frame = -1, rearWheel = -1, frontWheel = -1, crank = -1, fork = -1;
  float3 rearWheelAxis, frontWheelAxis, crankAxis, steeringAxis;
  std::array<float3, 2> pedalAxes;
  float3 rearHub, frontHub;
  float rearRadius = 0, frontRadius = 0, tyreHalfWidth = 0, wheelbase = 0;
  float headAngle = 0;  // of the steering axis from the horizontal, radians
  float phase0 = 0;     // the crank angle of the rest pose
  float steerSign = 1;
  std::array<RigLeg, 2> legs;
  std::array<RigArm, 2> arms;
  std::vector<CrankKey> crankTable;  // one revolution of the clip
  float strokeAngle0 = 0;
  bool hasBody = false;  // the nodes below can be moved
  std::int32_t pelvis = -1, neck = -1, head = -1;
  std::array<std::int32_t, 3> spine = {-1, -1, -1};  // -1: carries the legs
};

// A map bound to its model: what the pose starts from and where it writes.
struct RigState {
  std::vector<float3> restTranslations, restScales;
  std::vector<float4> restRotations;
  std::vector<float4x4> restGlobals;
  std::vector<float4x4> globals;                         // of the last pose
  std::vector<std::array<std::int32_t, 2>> channelOf;    // moves and turns each node; -1: none
  std::vector<std::int32_t> bodyChain;                   // from the root to the thighs' parent
  std::array<std::vector<std::int32_t>, 2> handCarried;  // each hand with all below it

  // The clip's last picture is not quite its first. These take the difference out over a revolution.
  std::array<float4, 2> footTurn = {float4{0, 0, 0, 1}, float4{0, 0, 0, 1}};
  std::array<float3, 2> kneePoleDrift, thighDrift;

  std::array<float, 2> footSide = {1, 1};
  float3 steerAxis = {0, 1, 0};
  float3 axisX = {1, 0, 0}, axisY = {0, 1, 0}, axisZ = {0, 0, 1};  // of the model, in the nodes' space
  float3 ground;                                                   // a point between the tyres
  float metre = 1;
};

// Reads the map beside a model and binds it. The model's rigReady says whether it was accepted, rigError why
// not; without it the rider plays the model's own clip.
[[nodiscard]] bool loadRigMap(RiderModel& model, const std::string& path);
[[nodiscard]] bool bindRigMap(RiderModel& model, const Json& map);

// Thigh, calf, foot and toe as the clip has them at a time.
struct LegChain {
  float4x4 thigh, calf, foot, toe;
};
LegChain legChainAt(const RiderModel& model, const RigState& rig, const RigLeg& leg, float time);

}  // namespace pv
