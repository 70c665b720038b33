#include "pv/ride/ride_step.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "pv/ride/start_ramp.h"
#include "pv/route/grade_ahead.h"
#include "pv/route/route_line.h"
#include "pv/route/trainer_grade.h"

namespace pv {

namespace {

constexpr double gravity = 9.81;
constexpr double fastest = 25;       // m/s
constexpr double moving = 0.3;       // m/s: slower counts as standing
constexpr float usualCadence = 70;   // when no sensor tells
constexpr float metresATurn = 5.5f;  // of the crank, in the preview

float smoothingFactor(double dt, double seconds) {
  return static_cast<float>(1 - std::exp(-dt / seconds));
}

double orStart(double value, double start) {
  return std::isfinite(value) ? value : start;
}

void measureSlope(Ride& ride, const RouteLine& route, double dt) {
  const auto at = static_cast<float>(ride.distanceM);
  ride.elevationM = placeOnRide(ride, route, at).y;
  auto [low, high] = route.breakWindow(at, 10);
  if (!ride.previousRoute) low = std::max(low, 0.0f);
  if (!ride.nextRoute) high = std::min(high, route.length());
  const float slope = gradeBetween(placeOnRide(ride, route, low), placeOnRide(ride, route, high), high - low);
  ride.gradient += (slope - ride.gradient) * smoothingFactor(dt, 0.4);

  float rampSlope = 0;
  if (ride.startRamp) {
    constexpr float forgotten = 30;  // metres behind the ramp
    const float past = at - ride.rampStartM;
    ride.startRamp = past >= -1 && past <= startRampEnd + forgotten;
    if (ride.startRamp) rampSlope = startRampGrade(past);
  }
  ride.rampGradient += (rampSlope - ride.rampGradient) * smoothingFactor(dt, 0.12);
}

// The speed after dt seconds of power against gravity, rolling resistance and air.
double speedFromPower(const Ride& ride, const RouteLine& route, double dt) {
  const Ride start;
  double mass = orStart(ride.totalMassKg, start.totalMassKg);
  if (mass < 1) mass = start.totalMassKg;
  const double power = orStart(ride.powerW, 0);
  const double speed = std::max(0.1, ride.speedMs);
  const double slope = std::atan((ride.gradient + ride.rampGradient) / 100.0);
  const double air = std::exp(-ride.elevationM / 8500.0) * orStart(ride.airDensity, start.airDensity);
  const double drag = air * 0.5 * orStart(ride.cdA, start.cdA) * (1 - ride.draftShare) * speed * speed;
  const double rough = surfaceFactor(route, static_cast<float>(ride.distanceM));
  const double rolling = mass * rough * orStart(ride.crr, start.crr) * gravity * std::cos(slope);
  const double climb = mass * gravity * std::sin(slope);
  const double push = power / std::max(0.5, speed);
  const double next = std::clamp(speed + (push - climb - rolling - drag) / mass * dt, 0.0, fastest);
  return power <= 0 && next < moving ? 0 : next;
}

void turnCrank(Ride& ride, float cadence, double dt) {
  ride.cadenceRpm = cadence;
  ride.crankTurns += dt * cadence / 60;
}

void roll(Ride& ride, const RouteLine& route, double dt) {
  ride.speedMs = ride.speedPinned ? orStart(ride.pinnedSpeedKmh, 0) / 3.6 : speedFromPower(ride, route, dt);
  ride.speedKmh = static_cast<float>(ride.speedMs * 3.6);
  ride.stepM = ride.speedMs * dt;
  const double before = ride.distanceM;
  ride.distanceM += ride.stepM;
  if (ride.speedMs > moving) ride.stepS = dt;
  ride.movingS += ride.stepS;
  const auto turn = std::upper_bound(route.breaks.begin(), route.breaks.end(), before);
  if (turn != route.breaks.end() && *turn <= ride.distanceM) holdHeadingAt(ride, route, *turn);

  const bool pedalling = (ride.powerW > 0 || ride.speedPinned) && ride.speedMs > 0.5;
  const float measured = ride.hasSensorCadence ? ride.sensorCadenceRpm : 0;
  turnCrank(ride, measured > 0 ? measured : pedalling ? usualCadence : 0, dt);
}

float3 roadDirection(const Ride& ride, const RouteLine& route) {
  const auto [low, high] = route.breakWindow(static_cast<float>(ride.distanceM), 1.5f);
  return levelDirection(placeOnRide(ride, route, low), placeOnRide(ride, route, high));
}

// How far the road has turned since the swing began, -pi to pi.
float turnOf(const HeadingHold& hold, float3 direction) {
  return std::remainder(std::atan2(-direction.z, direction.x) - hold.startHeading,
                        2 * std::numbers::pi_v<float>);
}

void swingRound(Ride& ride, const RouteLine& route, double dt) {
  constexpr float gentle = 1.2f;  // radians: a bend, not a turn-round
  HeadingHold& hold = ride.headingHold;
  if (!hold.active) return;
  hold.elapsed += dt;
  // A rider who comes to stand exactly on the turn sees the new direction one step later.
  const bool noTurn = hold.elapsed > dt && std::abs(turnOf(hold, roadDirection(ride, route))) < gentle;
  hold.active = hold.elapsed < ride.turnSeconds && !ride.holdRider && !noTurn;
}

void reportCrossing(Ride& ride, const RouteLine& route) {
  const double beyond = ride.distanceM - route.length();
  if (route.length() <= 0 || beyond < 0) return;
  ride.crossing = {.agoS = ride.speedMs > 0 ? beyond / ride.speedMs : 0};
}

}  // namespace

float3 placeOnRide(const Ride& ride, const RouteLine& route, float distance) {
  const float end = route.length();
  if (distance > end && ride.nextRoute) return ride.nextRoute->pointAt(distance - end);
  if (distance < 0 && ride.previousRoute)
    return ride.previousRoute->pointAt(ride.previousRoute->length() + distance);
  return route.pointAt(distance);
}

// Swings from the old direction into the new one, always the same way round, as one turns a bicycle.
float3 travelDirection(const Ride& ride, const RouteLine& route) {
  const float3 direction = roadDirection(ride, route);
  const HeadingHold& hold = ride.headingHold;
  if (!hold.active) return direction;
  const float turn = turnOf(hold, direction);
  const float share = smoothstep01(static_cast<float>(hold.elapsed / ride.turnSeconds));
  const float heading = hold.startHeading + share * (turn < 0 ? turn + 2 * std::numbers::pi_v<float> : turn);
  return {std::cos(heading), 0, -std::sin(heading)};
}

void holdHeadingAt(Ride& ride, const RouteLine& route, float distance) {
  const float3 before = route.pointAt(distance - 1.5f);
  const float3 at = route.pointAt(distance);
  if (!(ride.turnSeconds > 0) || std::hypot(at.x - before.x, at.z - before.z) <= 0.001f) return;
  ride.headingHold = {true, std::atan2(before.z - at.z, at.x - before.x), 0};
}

void beginLap(Ride& ride, const RouteLine& route) {
  const float end = route.length();
  if (route.sourceSpacing > 0 && route.closes()) holdHeadingAt(ride, route, end);
  // Few loops end exactly where they began. The camera comes along, or the rider would rush away from it.
  if (route.closes() && ride.smoothEye && ride.smoothTarget) {
    const float3 gap = route.pointAt(0) - route.pointAt(end);
    *ride.smoothEye += gap;
    *ride.smoothTarget += gap;
  }
  ride.distanceM = std::max(ride.distanceM - end, 0.0);
  ride.laps += 1;
  ride.startRamp = false;
}

void stopAtEnd(Ride& ride, const RouteLine& route) {
  ride.distanceM = route.length();
  ride.speedMs = 0;
  ride.speedKmh = 0;
}

void advanceRide(Ride& ride, const RouteLine& route, double dt) {
  measureSlope(ride, route, dt);
  ride.stepS = ride.stepM = 0;
  ride.crossing.reset();
  if (ride.holdRider) {
    ride.speedMs = 0;
    ride.speedKmh = 0;
    ride.stepM = ride.heldCadenceRpm / 60 * metresATurn * dt;
    turnCrank(ride, ride.heldCadenceRpm, dt);
  } else if (ride.paused) {
    ride.speedKmh = 0;
  } else if (ride.hold) {
    ride.speedMs = 0;
    ride.speedKmh = 0;
    ride.cadenceRpm = ride.hasSensorCadence ? ride.sensorCadenceRpm : 0;
  } else {
    roll(ride, route, dt);
    reportCrossing(ride, route);
  }
  swingRound(ride, route, dt);
}

}  // namespace pv
