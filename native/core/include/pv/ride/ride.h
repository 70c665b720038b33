#pragma once
#include <optional>

#include "pv/math/vector.h"

namespace pv {

struct RouteLine;

// After a turn-round of the road the rider swings into the new direction instead of jumping there.
struct HeadingHold {
  bool active = false;
  float startHeading = 0;  // radians
  double elapsed = 0;      // seconds
};

// The rider has come over the line at the end of the road.
struct Crossing {
  double agoS = 0;  // before the end of the step
};

// One ride in progress: what moves the rider, where the rider is and what the last step gave. Owned by the
// program, changed once a frame by stepRide and by whoever sets its inputs, all on the main thread.
struct Ride {
  // What moves the rider.
  double totalMassKg = 75;
  double cdA = 0.32;  // drag area in m²
  double crr = 0.004;
  double airDensity = 1.225;  // at height 0
  float powerW = 150;
  float ftpW = 200;
  float draftShare = 0;  // of the air drag that riders ahead take away
  float pinnedSpeedKmh = 0;
  bool speedPinned = false;  // the speed comes from a sensor or an option, not from the watts
  float sensorCadenceRpm = 0;
  bool hasSensorCadence = false;

  // Where. While stages are joined the distance may be negative or beyond the end of the road.
  double distanceM = 0;      // a double: single precision loses the centimetres of a frame after an hour
  float lateralOffsetM = 0;  // to the right of travel
  bool startRamp = false;    // rolling down the ramp of the start house, which begins at rampStartM
  float rampStartM = 0;
  const RouteLine* nextRoute = nullptr;
  const RouteLine* previousRoute = nullptr;

  // The mode.
  bool paused = false;     // nothing advances
  bool hold = false;       // start pen: speed 0
  bool noFinish = true;    // at the end the road begins again
  bool holdRider = false;  // preview: the rider stands, the legs turn at heldCadenceRpm
  float heldCadenceRpm = 80;
  double turnSeconds = 1;  // how long a heading hold takes

  // The camera.
  int cameraMode = 0;  // 0 behind, 1 far, 2 first person
  bool riderShown = false;
  float eyeHeightM = 1.7f;
  float lookDistanceM = 28;
  float orbitYaw = 0;  // the preview's, radians
  float orbitPitch = 0;
  float orbitDistance = 0;
  float orbitHeight = 0;
  bool fixedCamera = false;
  float3 fixedEye;
  float3 fixedTarget;

  // Results of the step.
  double speedMs = 0;
  double crankTurns = 0;
  // The ride's clock: it runs while the wheel turns, and whoever measures a ride adds up its steps.
  double stepS = 0;
  double stepM = 0;  // ridden in this step
  double movingS = 0;
  float speedKmh = 0;
  float cadenceRpm = 0;
  float gradient = 0;  // percent, smoothed
  float rampGradient = 0;
  float elevationM = 0;
  // Of the last step. Whoever lets the ride pass knows what lies behind the line, and puts the rider there.
  std::optional<Crossing> crossing;
  int laps = 0;
  HeadingHold headingHold;
  std::optional<float3> smoothEye;
  std::optional<float3> smoothTarget;
};

}  // namespace pv
