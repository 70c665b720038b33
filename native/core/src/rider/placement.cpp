/*
 * Finds where the bicycle stands on the route and builds its world matrix. placeRider looks up the
 * points below both wheels, takes the heading from them, and gathers curvature and road height
 * into a MotionStep for motion.step. The angles that come back are joined with the heading and the
 * rear wheel's point. Each call moves the rider's motion on by input.dt, so a frame should make
 * one call.
 */
#include "pv/rider/placement.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "pv/math/quaternion.h"
#include "pv/ride/start_ramp.h"
#include "pv/rider/rig.h"
#include "pv/route/route_line.h"

namespace pv {
namespace {

// Before the road's start and past its end it goes on straight.
float3 routePointAhead(const RouteLine& route, float d, float hint) {
  const float end = route.length();
  const auto beyond = [&](float edge, float inside, float way) {
    // The direction comes from the outermost metre of the route. The floor of 0.001 avoids a
    // division by zero on a route without length.
    const float3 at = route.pointAt(edge), step = at - route.pointAt(inside);
    return at + step * (way / std::max(length(step), 0.001f));
  };
  if (d < 0) return beyond(0, std::min(1.0f, end), -d);
  if (d > end) return beyond(end, std::max(end - 1, 0.0f), d - end);
  return route.pointThroughBreaks(d, hint);
}

float3 routePointBeside(const RouteLine& route, float d, float lane, float hint) {
  const float3 middle = routePointAhead(route, d, hint);
  if (lane == 0) return middle;
  // The direction is measured flat, from 1 m before to 1 m after. On a road along +x a positive
  // lane lies towards +z; where no direction can be found the middle has to do.
  const float3 way = routePointAhead(route, d + 1, hint) - routePointAhead(route, d - 1, hint);
  const float size = std::hypot(way.x, way.z);
  if (size < 0.001f) return middle;
  return {middle.x - way.z / size * lane, middle.y, middle.z + way.x / size * lane};
}

float roadHeightAt(const RouteLine& route, const MotionInput& input, float d) {
  const float end = route.length();
  float height = 0;
  // With heightGrid the wheels follow the straight pieces between the mesh's rows, not the route's
  // own curve: at d = 5 the height is the mean of those at 4 and 6. Outside the route the straight
  // continuation gives the height.
  if (input.heightGrid && d >= 0 && d <= end) {
    constexpr float spacing = 2;  // of the mesh's rows
    const float row = spacing * std::floor(d / spacing);
    height = mix(route.pointAt(row).y, route.pointAt(std::min(row + spacing, end)).y,
                 std::min((d - row) / spacing, 1.0f));
  } else {
    height = routePointAhead(route, d, input.distance).y;
  }
  return input.rampOn ? height + startRampHeight(d - input.rampStart) : height;
}

// Tyres roll over what a single row of the mesh would make them jump at.
float tyreHeight(const RouteLine& route, const MotionInput& input, float d) {
  constexpr float reach = 0.3f;
  return (roadHeightAt(route, input, d - reach) + roadHeightAt(route, input, d) +
          roadHeightAt(route, input, d + reach)) /
         3;
}

double roadCurvature(const RouteLine& route, const MotionInput& input, float at, float halfSpan) {
  // Without a bend the lean, the bar and the sway all settle back to zero.
  if (!input.speedValid || input.fixedHeadingOn) return 0;
  const auto point = [&](float d) { return routePointBeside(route, d, input.lane, input.distance); };
  const float3 a = point(at - halfSpan), b = point(at), c = point(at + halfSpan);
  return curvatureThrough(a.x, a.z, b.x, b.z, c.x, c.z);
}

float wrapped(double angle) {
  // Reduced while still a double, since a float would lose the fine steps of an angle that grows
  // over a whole ride. The sign is kept.
  return static_cast<float>(std::fmod(angle, 2 * std::numbers::pi));
}

float4x4 moved(float3 by) {
  float4x4 m;
  m[12] = by.x, m[13] = by.y, m[14] = by.z;
  return m;
}

}  // namespace

float3 towardsLane(float3 heading, float lateralSpeed, float speed) {
  if (lateralSpeed == 0) return heading;
  // At 10 m/s a sideways speed of 0.5 gives 0.05, about 3 degrees. The cap holds the turn to about
  // 14 degrees, even when the bicycle hardly moves.
  const float drift = std::clamp(lateralSpeed / std::max(1.0f, speed), -0.25f, 0.25f);
  return normalize(float3{heading.x - drift * heading.z, heading.y, heading.z + drift * heading.x});
}

RiderFrame placeRider(RiderMotion& motion, const RigMap& rig, const RouteLine& route,
                      const MotionInput& input) {
  const float3 rear = rig.rearHub - float3{0, rig.rearRadius, 0};
  const float3 front = rig.frontHub - float3{0, rig.frontRadius, 0};
  const float at = input.distance;
  const float3 rearPoint = routePointBeside(route, at + rear.x, input.lane, at);
  const float3 frontPoint = routePointBeside(route, at + front.x, input.lane, at);

  const float3 way = {frontPoint.x - rearPoint.x, 0, frontPoint.z - rearPoint.z};
  float3 heading = length(way) > 0.2f ? normalize(way) : input.fallbackHeading;
  const auto speed = static_cast<float>(input.speed);
  heading = towardsLane(heading, input.lateralSpeed, speed);

  float3 anchor = rearPoint;
  float along = 1;
  if (input.fixedHeadingOn) {
    const float3 held = input.fixedHeading;
    // How far the held heading agrees with the road. Square across it, both wheels take the height
    // at the rider's own distance; facing backwards, they change places.
    along = dot(heading, held);
    anchor = routePointBeside(route, at, input.lane, at) + held * rear.x;
    heading.x = held.x, heading.z = held.z;
  }

  MotionStep step = {.dt = input.dt,
                     .ds = input.ds,
                     .speed = input.speedValid ? input.speed : 0,
                     .cadence = input.cadence,
                     .intensity = input.intensity,
                     .grade = input.grade};
  // The lean prepares for the bend to come, while the bar follows the bend below the wheels. The
  // half span is 3 m up to 12 m/s and grows to 5 m at 20 m/s.
  step.curvatureAhead = roadCurvature(route, input, at + static_cast<float>(RiderMotion::lookAheadS) * speed,
                                      std::max(0.25f * speed, 3.0f));
  step.curvatureHere = roadCurvature(route, input, at, 2.5f);
  step.rearHeight = tyreHeight(route, input, rear.x * along + at);
  step.frontHeight = tyreHeight(route, input, front.x * along + at);

  RiderFrame frame;
  frame.motion = motion.step(step);
  frame.bodyMotion = input.fullMotion && rig.hasBody;
  if (frame.bodyMotion) frame.sway = motion.bodySway();
  frame.feetOnPedals = input.feetOnPedals;
  frame.handsOnBars = input.handsOnBars;
  frame.crankAngle = wrapped(frame.motion.crankAngle);
  frame.rearWheelAngle = wrapped(frame.motion.rearWheelAngle);
  frame.frontWheelAngle = wrapped(frame.motion.frontWheelAngle);
  frame.steerAngle = static_cast<float>(frame.motion.bar);

  // The line between the tyres' lowest points lies along +x; then lean, climb and turn.
  const float4 level = quatFromTo(normalize(front - rear), {1, 0, 0});
  // A bend with positive curvature turns from +x towards -z, and a negative turn about +x tips the
  // top to that same side, into the bend.
  const float4 leaned = quatFromAxisAngle({1, 0, 0}, static_cast<float>(-frame.motion.lean));
  const float4 pitched = quatFromAxisAngle({0, 0, 1}, static_cast<float>(frame.motion.pitch));
  const float4 turned = quatFromAxisAngle({0, 1, 0}, std::atan2(-heading.z, heading.x));
  // The rightmost turn acts first: lean about the bicycle's own length, then climb, then heading.
  // In another order the lean would no longer be about the bicycle's length.
  const float4 attitude = quatMul(turned, quatMul(pitched, leaned));
  const float3 place = {anchor.x - rear.z * heading.z, static_cast<float>(frame.motion.rideHeight),
                        anchor.z + rear.z * heading.x};
  const float4x4 upright = multiply(composeTRS({}, identityQuat, input.scale), rotationFromQuaternion(level));
  // Moving the rear tyre's lowest point to the origin first makes it the pivot, so that no turn
  // shifts it away from place.
  frame.world =
      multiply(moved(place), multiply(rotationFromQuaternion(attitude), multiply(upright, moved(-rear))));
  return frame;
}

}  // namespace pv
