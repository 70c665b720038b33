#include <algorithm>
#include <cmath>
#include <numbers>

#include "pv/ride/ride_camera.h"
#include "pv/stage/uniforms.h"

// The matrices of the ride's cameras and lights.
namespace pv {

namespace {

struct Axes {
  float3 right, up, forward;
};

Axes axesAlong(float3 direction) {
  const float3 forward = normalize(direction);
  float3 right = cross(forward, {0, 1, 0});
  if (length(right) < 0.0001f) right = {0, 0, 1};  // straight up or down: north stays where it is
  right = normalize(right);
  return {right, cross(right, forward), forward};
}

// Row by row, as one writes a matrix down.
float4x4 fromRows(float4 a, float4 b, float4 c, float4 d) {
  return {{a.x, b.x, c.x, d.x, a.y, b.y, c.y, d.y, a.z, b.z, c.z, d.z, a.w, b.w, c.w, d.w}};
}

float4 row(float3 axis, float offset) {
  return {axis.x, axis.y, axis.z, offset};
}

}  // namespace

CameraView viewAlong(float3 eye, float3 forward, float fovDegrees, Viewport viewport) {
  const Axes axes = axesAlong(forward);
  CameraView view;
  view.eye = eye;
  view.right = axes.right;
  view.up = axes.up;
  view.forward = axes.forward;
  view.tanHalfFov = std::tan(fovDegrees * std::numbers::pi_v<float> / 360);
  view.aspect = viewport.width / std::max(viewport.height, 1.0f);
  return view;
}

CameraView lookLower(CameraView view, float share) {
  view.forward = normalize(view.forward - view.up * (2 * share * view.tanHalfFov));
  view.up = cross(view.right, view.forward);
  return view;
}

void setView(FrameUniforms& uniforms, const CameraView& view, Viewport viewport, float time) {
  // Reversed depth: 1 at the near plane, falling toward 0 at 60 km.
  constexpr float nearest = 0.3f;
  constexpr float slope = 5e-6f;
  const float scale = 1 / view.tanHalfFov;
  const float4x4 toCamera =
      fromRows(row(view.right, -dot(view.eye, view.right)), row(view.up, -dot(view.eye, view.up)),
               row(-view.forward, dot(view.eye, view.forward)), {0, 0, 0, 1});
  const float4x4 projection = fromRows({scale / view.aspect, 0, 0, 0}, {0, scale, 0, 0},
                                       {0, 0, slope, nearest * (1 + slope)}, {0, 0, -1, 0});
  uniforms.viewProj = multiply(projection, toCamera);
  uniforms.camPos = row(view.eye, time);
  uniforms.camRight = row(view.right, view.tanHalfFov);
  uniforms.camUp = row(view.up, view.aspect);
  uniforms.camFwd = row(view.forward, 0);
  uniforms.misc.z = viewport.width;
  uniforms.misc.w = viewport.height;
}

float4x4 riderShadowMatrix(float3 sunDir, float3 riderPosition) {
  constexpr float halfSize = 1.6f;
  constexpr float depth = 80;
  const Axes light = axesAlong(-sunDir);
  const float3 centre = riderPosition + float3{0, 0.9f, 0};
  const auto across = [&](float3 axis) { return row(axis * (1 / halfSize), -dot(axis, centre) / halfSize); };
  return fromRows(across(light.right), across(light.up),
                  row(light.forward * (1 / depth), (depth / 2 - dot(light.forward, centre)) / depth),
                  {0, 0, 0, 1});
}

float4x4 sunShadowMatrix(float3 sunDir, float3 centre, float3 look, float halfSize, float mapSize) {
  constexpr float depth = 1000;
  constexpr float before = 700;  // between the near face and the centre
  const Axes light = axesAlong(-sunDir);
  const float3 middle = centre + look * (0.35f * halfSize);
  const float texel = 2 * halfSize / mapSize;
  // Texels are counted from a place nearby. From one far away they would lie elsewhere each time that the sun has moved
  // on a little, and shadows' edges would jump.
  constexpr float nearby = 256;  // metres
  const float3 place = {std::round(centre.x / nearby) * nearby, std::round(centre.y / nearby) * nearby,
                        std::round(centre.z / nearby) * nearby};
  const auto across = [&](float3 axis) {
    const float snapped = std::round(dot(axis, middle - place) / texel) * texel;  // or the edges would crawl
    return row(axis * (1 / halfSize), -(snapped + dot(axis, place)) / halfSize);
  };
  return fromRows(across(light.right), across(light.up),
                  row(light.forward * (1 / depth), (before - dot(light.forward, middle)) / depth),
                  {0, 0, 0, 1});
}

}  // namespace pv
