/*
 * Moves a camera around a target point and converts between screen pixels and places in the world.
 * The moves change just the target, yaw, pitch and distance; the eye is worked out from these when
 * asked for, and view builds the camera from it. Ground is optional: where there is some, the
 * target is set on it and the eye is kept above it. For picking, rayThroughPixel reverses
 * projectToScreen, and marchRayToGround follows such a ray to the land.
 */
#include "studio/orbit_camera.h"

#include <algorithm>
#include <cmath>

#include "pv/stage/scene.h"

namespace pvw {
namespace {

// Without a ground, or beside it, the point keeps its height.
void standOnGround(pv::float3& point, const StageGround* ground) {
  if (!ground) return;
  if (const auto height = ground->heightAt(point.x, point.z)) point.y = *height;
}

}  // namespace

// The index has its own coordinates, so the origin is added on the way in and taken off the
// result: with an origin 200 m up, an indexed height of 230 is 30 here.
std::optional<float> StageGround::heightAt(float x, float z) const {
  const auto height = index_.heightAt(x + origin_.x, z + origin_.z);
  return height ? std::optional(*height - origin_.y) : std::nullopt;
}

void OrbitCamera::clamp() {
  // About 7 to 83 degrees. The eye thus stays above the target's level and never straight over it,
  // where no side would be up.
  pitch = std::clamp(pitch, 0.12f, 1.45f);
  distance = std::clamp(distance, 3.0f, 900.0f);
}

void OrbitCamera::orbit(float dx, float dy) {
  yaw -= 0.006f * dx;
  pitch += 0.005f * dy;
  clamp();
}

// What was under the pointer stays there.
void OrbitCamera::pan(float dx, float dy, pv::Viewport viewport, const StageGround* ground) {
  clamp();
  // Metres per pixel at the target's distance. At 100 m, with a tanHalfFov of 0.5 and 1000 pixels,
  // it is 0.1. Only the angle of the view is needed, so no ground is passed.
  const float metresPerPixel =
      distance * 2 * view(nullptr, viewport).tanHalfFov / std::max(viewport.height, 1.0f);
  // Seen at a slant the ground is foreshortened, so a pixel up or down covers more of it. The
  // limit of 0.3 keeps a flat view from leaping: at most 3.3 times as far.
  const float aside = metresPerPixel * dx, ahead = metresPerPixel * dy / std::max(std::sin(pitch), 0.3f);
  target.x += std::cos(yaw) * ahead - std::sin(yaw) * aside;
  target.z -= std::sin(yaw) * ahead + std::cos(yaw) * aside;
  standOnGround(target, ground);
}

void OrbitCamera::zoom(float notches) {
  // Positive notches come nearer, 18 % each. The lower limit means that one call can't go out by
  // more than five times.
  distance /= std::max(std::pow(1.18f, notches), 0.2f);
  clamp();
}

void OrbitCamera::fly(const Flight& flight, double seconds, const StageGround* ground) {
  clamp();
  const auto step = static_cast<float>(std::min(seconds, 0.1));  // a long frame is no leap
  // Speed follows the distance, so that the land passes at a similar pace on screen: 90 m a second
  // at 100 m, and at least 6.
  const float way = std::max(0.9f * distance, 6.0f) * step;
  target.x += way * (flight.forward * std::cos(yaw) + flight.strafe * std::sin(yaw));
  target.z += way * (flight.strafe * std::cos(yaw) - flight.forward * std::sin(yaw));
  standOnGround(target, ground);
  // As a power of the time, the result doesn't depend on the frame rate. A rise of 1 held for a
  // second divides the distance by 2.56.
  distance *= std::pow(1.6f, -2 * flight.rise * step);
  clamp();
}

void OrbitCamera::focusRoute(const pv::RouteLine& road, float at) {
  const float length = road.length();
  at = std::clamp(at, 0.0f, length);
  target = road.pointAt(at);
  // Two metres to each side give a direction even at the ends, where one of the two points is the
  // end itself.
  const pv::float3 behind = road.pointAt(std::max(at - 2, 0.0f)),
                   ahead = road.pointAt(std::min(at + 2, length));
  yaw = std::atan2(behind.z - ahead.z, ahead.x - behind.x);
  clamp();
}

pv::float3 OrbitCamera::eye(const StageGround* ground) const {
  const float level = std::cos(pitch) * distance;
  pv::float3 eye =
      target + pv::float3{-std::cos(yaw) * level, std::sin(pitch) * distance, std::sin(yaw) * level};
  if (const auto height = ground ? ground->heightAt(eye.x, eye.z) : std::nullopt)
    eye.y = std::max(eye.y, *height + 1.2f);
  return eye;
}

pv::CameraView OrbitCamera::view(const StageGround* ground, pv::Viewport viewport) const {
  const pv::float3 from = eye(ground);
  // As wide as the ride's camera, which draws the picture.
  return pv::viewAlong(from, lookAt() - from, viewport.width >= viewport.height ? 58.0f : 76.0f, viewport);
}

std::optional<platform::Point> projectToScreen(const pv::CameraView& view, pv::Viewport viewport,
                                               pv::float3 point) {
  const pv::float3 way = point - view.eye;
  const float depth = pv::dot(way, view.forward);
  // Behind the eye or almost at it, the division below would mirror the point or blow it up.
  // Points beside the picture do get a place, outside the viewport.
  if (depth < 0.05f) return std::nullopt;
  const float half = depth * view.tanHalfFov;
  return platform::Point{(pv::dot(way, view.right) / (half * view.aspect) + 1) / 2 * viewport.width,
                         (1 - pv::dot(way, view.up) / half) / 2 * viewport.height};
}

pv::float3 rayThroughPixel(const pv::CameraView& view, pv::Viewport viewport, platform::Point pixel) {
  const float x = 2 * pixel.x / viewport.width - 1, y = 1 - 2 * pixel.y / viewport.height;
  return pv::normalize(view.forward + view.right * (x * view.tanHalfFov * view.aspect) +
                       view.up * (y * view.tanHalfFov));
}

std::optional<pv::float3> marchRayToGround(const StageGround& ground, pv::float3 from, pv::float3 direction) {
  constexpr float reach = 4000;
  const auto below = [&](float t) {
    const pv::float3 at = from + direction * t;
    const auto height = ground.heightAt(at.x, at.z);
    return height && at.y <= *height;
  };
  // From under the ground there is no way down to it. Where the ground has no height, a point
  // doesn't count as below.
  if (below(0)) return std::nullopt;
  float above = 0;
  // Steps are half a metre at first and 3 % of the way beyond about 17 m, since far land needs
  // less detail.
  for (float t = 0.5f; t < reach; t += std::max(0.03f * t, 0.5f)) {
    if (!below(t)) {
      above = t;
      continue;
    }
    // The ground lies between above and t. Twelve halvings bring a step of 30 m down to less than
    // a centimetre.
    for (int i = 0; i < 12; ++i) {
      const float middle = (above + t) / 2;
      (below(middle) ? t : above) = middle;
    }
    pv::float3 hit = from + direction * t;
    hit.y = ground.heightAt(hit.x, hit.z).value_or(hit.y);
    return hit;
  }
  return std::nullopt;
}

}  // namespace pvw
