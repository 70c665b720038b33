#pragma once

namespace pv {

// What one frame brings to a rider's motion. Metres, seconds, radians.
struct MotionStep {
  double dt = 0;
  double ds = 0;  // ridden in this frame
  double speed = 0;
  double cadence = 0;  // a minute
  double curvatureAhead = 0;
  double curvatureHere = 0;
  double rearHeight = 0;  // of the road below each tyre
  double frontHeight = 0;
  double intensity = 0;  // power as a share of the threshold
  double grade = 0;      // rise over run
};

// Small turns of the body, in radians. Roll is about the bicycle's length, yaw about the vertical.
struct BodySway {
  double hipRoll = 0;  // positive: the right one is low; the back takes most of it out again
  double neckRoll = 0, neckYaw = 0;
  double headRoll = 0, headYaw = 0;
  double ankleL = 0, ankleR = 0;
};

struct BikeGeometry {
  double rearRadius = 0.3731;
  double frontRadius = 0.3728;
  double wheelbase = 1.1122;
  double steerTilt = 0.3424335992412875;  // of the steering axis from the vertical
  double tyreHalfWidth = 0.0135;
};

struct MotionState {
  double rearWheelAngle = 0, frontWheelAngle = 0, crankAngle = 0;  // grow without bound
  double crankRate = 0;                                            // radians a second
  double coastTime = 0, coastTarget = 0;
  bool coastTargetSet = false;
  double lean = 0, leanRate = 0;  // positive to the left
  double bar = 0;
  double pitch = 0;
  double rideHeight = 0;
  double intensityLevel = 0;
  double effort = 0;
  double sway = 0;
};

// The physics of one rider: wheels roll by the way ridden, the crank follows the cadence and coasts to rest,
// the bicycle leans into the bend ahead. One for every rider that is drawn.
class RiderMotion {
 public:
  BikeGeometry bike;  // of the rider's model; set before each step
  MotionState state;

  const MotionState& step(const MotionStep& in);
  BodySway bodySway() const;

  static constexpr double lookAheadS = 0.45;  // of travel: where the lean looks for its bend

 private:
  void turnCrank(double cadence, double t);
  void coast(double t);
  void lean(double target, double t);
};

// For riders without a sensor; 0: not pedalling.
double estimateCadence(double speed, double power, double ftp);

// Of the circle through three points of the ground, 1/m; positive in a left-hand bend.
double curvatureThrough(double x1, double z1, double x2, double z2, double x3, double z3);

}  // namespace pv
