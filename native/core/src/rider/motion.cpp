/*
 * Turns the numbers of a ride, frame by frame, into the smoothed angles of a bicycle and its
 * rider. One state carries everything from frame to frame: step moves the crank and the lean on
 * first, because the bar, the ride height and the effort are computed from their new values.
 * bodySway derives the small movements of the joints from that state without changing it, so it is
 * to be read after step. Two free functions stand beside this: a cadence estimated from speed and
 * power, and the signed curvature of a path through three points.
 */
#include "pv/rider/motion.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace pv {
namespace {

constexpr double pi = std::numbers::pi;
constexpr double degree = pi / 180;
constexpr double gravity = 9.80665;

// --- how a rider moves: tuned by eye against film ---
constexpr double maxLean = 38 * degree, maxLeanRate = 70 * degree, leanStiffness = 6;
constexpr double maxBar = 35 * degree, barTau = 0.1;
constexpr double crankTau = 0.15, coastDelay = 0.25, coastLead = 0.25;
constexpr double intensityTau = 0.6, swayTau = 0.35;
constexpr double fullMotionRate = 40 * 2 * pi / 60;  // of the crank
constexpr double refCadence = 85, effortExponent = 1.5, gradeGain = 2.5, effortCap = 1.5;
constexpr double headCounterLean = 0.65, headMax = 25 * degree;
constexpr double swayGain = 0.7, swayMax = 22 * degree, swaySpeedMin = 8, swaySpeedGain = 1.2;
constexpr double hipBase = 1.1 * degree, hipGain = 1.3 * degree;
constexpr double ankleBase = 1.5 * degree, ankleGain = 3.5 * degree, anklePhase = 20 * degree;

double clampTo(double v, double limit) {
  return std::clamp(v, -limit, limit);
}

double approach(double from, double to, double t, double tau) {
  return from + (to - from) * (1 - std::exp(-t / tau));
}

}  // namespace

const MotionState& RiderMotion::step(const MotionStep& in) {
  const double t = std::max(in.dt, 0.0);
  const double steering = std::atan(bike.wheelbase * in.curvatureHere);
  state.rearWheelAngle += in.ds / bike.rearRadius;
  // The front wheel runs the longer arc, by 1 / cos(steering); the floor of 0.5 holds that factor
  // to 2.
  state.frontWheelAngle += in.ds / (std::max(std::cos(steering), 0.5) * bike.frontRadius);
  turnCrank(in.cadence, t);
  // At 10 m/s and a curvature of 0.05 the lean that balances is atan(5 / 9.80665), about 27
  // degrees.
  lean(clampTo(std::atan(in.speed * in.speed * in.curvatureAhead / gravity), maxLean), t);

  const double bar = std::atan(std::tan(steering) * std::cos(state.lean) / std::cos(bike.steerTilt));
  state.bar = approach(state.bar, clampTo(bar, maxBar), t, barTau);
  state.pitch = std::asin(clampTo((in.frontHeight - in.rearHeight) / bike.wheelbase, 0.7));
  state.rideHeight = (1 - std::cos(state.lean)) * bike.tyreHalfWidth + in.rearHeight;

  state.intensityLevel = approach(state.intensityLevel, std::max(in.intensity, 0.0), t, intensityTau);
  const double cadence = state.crankRate * 60 / (2 * pi);
  // At 85 turns a minute on the flat this equals the intensity level. A grade of 0.08 raises it by
  // a factor of 1.2, while a descent counts as flat.
  state.effort = std::min(std::pow(refCadence / std::max(cadence, 50.0), effortExponent) *
                              state.intensityLevel * (std::max(in.grade, 0.0) * gradeGain + 1),
                          effortCap);
  const double sway =
      in.speed <= 0.5 ? 0
                      : swayGain * in.curvatureAhead * std::max(in.speed * swaySpeedGain, swaySpeedMin) * 0.5;
  state.sway = approach(state.sway, clampTo(sway, swayMax), t, swayTau);
  return state;
}

void RiderMotion::turnCrank(double cadence, double t) {
  const double wanted = std::max(cadence, 0.0) * 2 * pi / 60;
  if (wanted <= 0.1) {
    if (t > 0) coast(t);
    return;
  }
  state.coastTime = 0;
  // Pedalling drops the old resting point, or the next coast would aim at an angle long passed.
  state.coastTargetSet = false;
  // The exact way of a lag of first order, so that the stroke is the same at every frame rate.
  const double gap = wanted - state.crankRate, closed = 1 - std::exp(-t / crankTau);
  state.crankAngle += t * wanted - crankTau * gap * closed;
  state.crankRate += gap * closed;
}

// Nobody stops with the pedals just anywhere: the crank spins on and comes to rest level.
void RiderMotion::coast(double t) {
  state.coastTime += t;
  if (state.coastTime < coastDelay) {
    state.crankAngle += t * state.crankRate;
    return;
  }
  if (!state.coastTargetSet) {
    // Rest is a multiple of pi, at least coastLead seconds of spinning away: from angle 10 at 9
    // rad/s, 12.25 goes up to 4 pi, about 12.57. A crank at 0.5 rad/s or less stops where it is.
    state.coastTarget = state.crankRate > 0.5
                            ? pi * std::ceil((state.crankRate * coastLead + state.crankAngle) / pi)
                            : state.crankAngle;
    state.coastTargetSet = true;
  }
  const double way = state.coastTarget - state.crankAngle;
  // Even braking reaches the target after 2 * way / crankRate seconds. A frame that long must end
  // here, since the steps below would carry the crank past it.
  if (way <= 1e-9 || state.crankRate <= 1e-6 || t >= 2 * way / state.crankRate) {
    state.crankAngle = std::max(state.crankAngle, state.coastTarget);
    state.crankRate = 0;
    return;
  }
  // The braking is worked out anew in each frame yet stays the same, because the angle moves on by
  // the mean of the old and the new rate.
  const double rate = std::max(state.crankRate - state.crankRate * state.crankRate / (2 * way) * t, 0.0);
  state.crankAngle += (rate + state.crankRate) / 2 * t;
  state.crankRate = rate;
}

// A critically damped spring in short steps, which stays calm after a long frame.
void RiderMotion::lean(double target, double t) {
  for (double left = t; left > 1e-9;) {
    const double h = std::min(left, 1.0 / 240);
    left -= h;
    const double pull =
        leanStiffness * leanStiffness * (target - state.lean) - 2 * leanStiffness * state.leanRate;
    state.leanRate = clampTo(state.leanRate + pull * h, maxLeanRate);
    state.lean += state.leanRate * h;
    // Dropping the rate at the limit lets the way back begin at once.
    if (std::fabs(state.lean) > maxLean) {
      state.lean = std::copysign(maxLean, state.lean);
      state.leanRate = 0;
    }
  }
}

// The head stays upright and looks into the bend; hips and ankles work.
BodySway RiderMotion::bodySway() const {
  // Hips and ankles fade in from a still crank to 40 turns a minute, so they come to rest with it.
  const double b = state.crankAngle, e = std::clamp(state.crankRate / fullMotionRate, 0.0, 1.0);
  const double upright = clampTo(-headCounterLean * state.lean, headMax);
  const double pedalling = (3 - 2 * e) * e * e, effort = std::min(state.effort, 1.0);
  const double ankle = (effort * ankleGain + ankleBase) * pedalling;
  BodySway sway;
  sway.hipRoll = std::sin(b) * (effort * hipGain + hipBase) * pedalling;
  sway.neckRoll = 0.4 * upright;
  sway.headRoll = 0.6 * upright;
  sway.neckYaw = 0.4 * state.sway;
  sway.headYaw = 0.6 * state.sway;
  sway.ankleL = std::cos(b + pi - anklePhase) * ankle;
  sway.ankleR = std::cos(b - anklePhase) * ankle;
  return sway;
}

double estimateCadence(double speed, double power, double ftp) {
  // Negated comparisons, so that a NaN gives 0 as well.
  if (!(power >= 20) || !(speed >= 0.5)) return 0;
  constexpr double lowGear = 2.6, highGear = 9.6;  // metres a turn
  const double push = std::clamp((power / std::max(ftp, 1.0) - 0.5) / 0.6, 0.0, 1.0);
  // The preferred 80 to 95 turns give way to the gears: at 3 m/s lowGear allows about 69, and at
  // 15 m/s highGear asks for about 94.
  const double cadence = std::max(std::min(speed / lowGear * 60, 80 + 15 * push), speed / highGear * 60);
  // Above 20 m/s even highGear would need more than 125 turns, and the rider is taken to coast.
  return cadence > 125 ? 0 : cadence;
}

double curvatureThrough(double x1, double z1, double x2, double z2, double x3, double z3) {
  const double a = std::hypot(x2 - x1, z2 - z1), b = std::hypot(x3 - x2, z3 - z2),
               c = std::hypot(x3 - x1, z3 - z1);
  if (!(a > 1e-6 && b > 1e-6 && c > 1e-6)) return 0;
  // Four times the triangle's area over the product of its sides, which is 1 / radius of the
  // circle through the points. A path along +x that bends towards -z counts as positive.
  return 2 * ((x3 - x2) * (z2 - z1) - (z3 - z2) * (x2 - x1)) / (a * b * c);
}

}  // namespace pv
