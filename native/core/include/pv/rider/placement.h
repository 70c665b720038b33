#pragma once
#include "pv/math/matrix.h"
#include "pv/rider/motion.h"
#include "pv/rider/posture.h"

namespace pv {

struct RigMap;
struct RouteLine;

// Where a rider is and what the rider does in this frame.
struct MotionInput {
  float distance = 0;                  // along the route, metres
  float lane = 0;                      // to the right of its middle
  float3 fallbackHeading = {1, 0, 0};  // where the route turns back on itself
  double dt = 0, ds = 0;               // seconds, metres ridden
  double speed = 0;                    // m/s
  double cadence = 0;                  // a minute
  double intensity = 0;                // power as a share of the threshold
  double grade = 0;                    // rise over run
  bool speedValid = true;
  bool fullMotion = true;  // the body moves too
  bool feetOnPedals = true;
  bool handsOnBars = true;
  bool heightGrid = false;  // the road's mesh has a row every 2 m, and tyres must touch it
  bool rampOn = false;      // the start house's ramp begins at rampStart
  float rampStart = 0;
  bool fixedHeadingOn = false;
  float3 fixedHeading = {1, 0, 0};
  float3 scale = {1, 1, 1};
  float lateralSpeed = 0;  // to the right, m/s
};

// What the pose needs: the inputs of one rider in one frame.
struct RiderFrame {
  float4x4 world;  // of the model, which faces +x
  float crankAngle = 0, rearWheelAngle = 0, frontWheelAngle = 0, steerAngle = 0;
  bool feetOnPedals = false;
  bool handsOnBars = false;
  bool bodyMotion = false;
  BodySway sway;
  Posture posture;  // the caller's; placeRider leaves it as the model was made
  MotionState motion;
};

// A bicycle that changes its lane points there. lateralSpeed: to the right; both m/s.
float3 towardsLane(float3 heading, float lateralSpeed, float speed);

// Puts both tyres on the road and moves the rider on by one frame.
RiderFrame placeRider(RiderMotion& motion, const RigMap& rig, const RouteLine& route,
                      const MotionInput& input);

}  // namespace pv
