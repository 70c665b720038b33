#include "pv/ride/ride_camera.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "pv/ride/ride_step.h"
#include "pv/ride/start_ramp.h"
#include "pv/route/route_line.h"

namespace pv {

namespace {

constexpr float pi = std::numbers::pi_v<float>;
constexpr float3 above = {0, 1, 0};

struct Look {
  float3 eye, target;
};

// The camera behind the rider: metres up, back and ahead, and how far it looks at the rider instead of the
// road.
struct Chase {
  float up, back, ahead, toRider;
};
constexpr Chase nearChase = {2.2f, 4.5f, 18, 0.5f};
constexpr Chase farChase = {3.4f, 10, 28, 0.4f};

float3 riderPoint(const Ride& ride, const RouteLine& route) {
  const auto at = static_cast<float>(ride.distanceM);
  float3 point = placeOnRide(ride, route, at);
  float height = 0;  // a mean, or every vertex of the road would be felt
  for (int i = -3; i <= 3; ++i) height += placeOnRide(ride, route, at + static_cast<float>(i)).y;
  point.y = height / 7;
  if (ride.startRamp) point.y += startRampHeight(at - ride.rampStartM);
  return point;
}

float headingOf(float3 direction) {
  return std::atan2(-direction.z, direction.x);
}

// A point of the road as seen from the rider: straight on where the road turns back on itself.
float3 seenFromRider(const Ride& ride, const RouteLine& route, float distance) {
  const float end = route.length();
  if ((distance > end && ride.nextRoute) || (distance < 0 && ride.previousRoute)) {
    return placeOnRide(ride, route, distance);
  }
  return route.pointThroughBreaks(std::clamp(distance, 0.0f, end), static_cast<float>(ride.distanceM));
}

// Turns the way to a point toward a direction where it lies farther beside it: on a hairpin the road ahead is soon
// behind one.
float3 keepAhead(float3 way, float3 direction, float widest) {
  const float side = way.z * direction.x - way.x * direction.z;
  const float ahead = way.x * direction.x + way.z * direction.z;
  if (std::atan2(std::abs(side), ahead) <= widest) return way;
  const float size = std::hypot(way.x, way.z);
  const float3 beside = float3{-direction.z, 0, direction.x} * std::copysign(size * std::sin(widest), side);
  return direction * (size * std::cos(widest)) + beside + above * way.y;
}

Look lookFromBehind(const Ride& ride, const RouteLine& route, const RideCamera& camera, const Chase& chase) {
  const float3 rider = camera.riderPosition;
  const auto at = static_cast<float>(ride.distanceM);
  float3 behind = seenFromRider(ride, route, at - chase.back);
  // Before a road begins and behind its end it goes on straight, or the camera would rush up and nod.
  if (!ride.previousRoute) behind += camera.direction * std::min(at - chase.back, 0.0f);
  if (camera.headingHeld || std::hypot(behind.x - rider.x, behind.z - rider.z) < 3) {
    behind = rider - camera.direction * chase.back;
  }
  float3 ahead = seenFromRider(ride, route, at + chase.ahead);
  if (!ride.nextRoute) ahead += camera.direction * std::max(at + chase.ahead - route.length(), 0.0f);
  if (camera.headingHeld) ahead = rider + camera.direction * chase.ahead;
  const float3 eye = {behind.x, std::max(rider.y - 0.5f, behind.y) + chase.up, behind.z};
  const float3 target = mix(ahead + above, rider + above * 1.1f, chase.toRider);
  constexpr float widest = 0.5f;  // radians: farther aside the rider would leave the picture
  return {eye, eye + keepAhead(target - eye, levelDirection(eye, rider), widest)};
}

Look lookAlongRoad(const Ride& ride, const RouteLine& route, const RideCamera& camera) {
  const bool seated = ride.riderShown && ride.cameraMode == 2;
  const float3 eye = camera.riderPosition + above * (seated ? 1.6f : ride.eyeHeightM);
  const float distance =
      static_cast<float>(ride.distanceM) + std::max(2 * static_cast<float>(ride.speedMs), ride.lookDistanceM);
  float3 target = seenFromRider(ride, route, distance) + above * 1.2f;
  // Straight on where the road ends, or the view would sink to the last metre of every lap.
  if (!ride.nextRoute) target += camera.direction * std::max(distance - route.length(), 0.0f);
  if (camera.headingHeld || length(target - eye) < 2) target = eye + camera.direction * 10;
  return {eye, eye + keepAhead(target - eye, camera.direction, pi / 4)};
}

Look lookAround(const Ride& ride, const RideCamera& camera) {
  const float3 target = camera.riderPosition + above * ride.orbitHeight;
  const float heading = headingOf(camera.direction) + pi + ride.orbitYaw;  // from behind at first
  const float level = std::cos(ride.orbitPitch);
  const float3 away = {level * std::cos(heading), std::sin(ride.orbitPitch), -level * std::sin(heading)};
  return {target + away * ride.orbitDistance, target};
}

Look follow(Ride& ride, Look wanted, double dt) {
  constexpr float farthest = 40;  // beyond that the rider was put somewhere else
  if (ride.smoothEye && ride.smoothTarget && dt > 0 && length(wanted.eye - *ride.smoothEye) < farthest) {
    const auto share = static_cast<float>(1 - std::exp(-4 * dt));
    wanted = {mix(*ride.smoothEye, wanted.eye, share), mix(*ride.smoothTarget, wanted.target, share)};
  }
  ride.smoothEye = wanted.eye;
  ride.smoothTarget = wanted.target;
  return wanted;
}

Look chooseLook(Ride& ride, const RouteLine& route, const RideCamera& camera, double dt) {
  if (ride.fixedCamera) return {ride.fixedEye, ride.fixedTarget};
  if (ride.holdRider) return lookAround(ride, camera);
  if (!ride.riderShown || ride.cameraMode == 2) return follow(ride, lookAlongRoad(ride, route, camera), dt);
  return follow(ride, lookFromBehind(ride, route, camera, ride.cameraMode == 1 ? farChase : nearChase), dt);
}

float4x4 riderWorld(const Ride& ride, const RideCamera& camera) {
  const float tilt = std::atan((ride.gradient + ride.rampGradient) / 100);
  const float4x4 turned = rotationFromQuaternion(quatFromAxisAngle(above, headingOf(camera.direction)));
  float4x4 world = multiply(turned, rotationFromQuaternion(quatFromAxisAngle({0, 0, 1}, tilt)));
  world[12] = camera.riderPosition.x;
  world[13] = camera.riderPosition.y;
  world[14] = camera.riderPosition.z;
  return world;
}

}  // namespace

RideCamera placeCamera(Ride& ride, const RouteLine& route, double dt, Viewport viewport) {
  RideCamera camera;
  camera.riderPosition = riderPoint(ride, route);
  camera.direction = travelDirection(ride, route);
  camera.headingHeld = ride.headingHold.active;
  camera.riderPosition += float3{-camera.direction.z, 0, camera.direction.x} * ride.lateralOffsetM;
  camera.riderWorld = riderWorld(ride, camera);

  const Look look = chooseLook(ride, route, camera, dt);
  camera.target = look.target;
  const float3 forward = look.target - look.eye;
  const bool wide = viewport.width >= std::max(viewport.height, 1.0f);
  camera.view = viewAlong(look.eye, length(forward) < 0.5f ? camera.direction : forward,
                          ride.holdRider ? 32.0f
                          : wide         ? 58.0f
                                         : 76.0f,
                          viewport);
  return camera;
}

}  // namespace pv
