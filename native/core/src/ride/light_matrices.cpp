/*
 * Builds the matrices through which the sun's shadow maps see the world, one close around a rider
 * and one for the wider scene. Both take axes along the light and scale a box to -1..1 across and
 * 0..1 in depth.
 */
#include "pv/ride/light_matrices.h"

namespace pv {

namespace {

struct LightAxes {
  float3 right, up, forward;
};

// sunDir must have length 1: forward is used as it comes, and the depth scale depends on it.
LightAxes axesOf(float3 sunDir) {
  const float3 forward = -sunDir;
  float3 right = cross(forward, {0, 1, 0});
  right = length(right) > 1e-4f ? normalize(right) : float3{1, 0, 0};  // the sun in the zenith
  return {right, cross(right, forward), forward};
}

// Each row is a plane: dot(normal, point) + offset.
float4x4 fromRows(float3 x, float xOffset, float3 y, float yOffset, float3 z, float zOffset) {
  float4x4 m;
  m.m = {x.x, y.x, z.x, 0, x.y, y.y, z.y, 0, x.z, y.z, z.z, 0, xOffset, yOffset, zOffset, 1};
  return m;
}

}  // namespace

float4x4 riderShadowMatrix(float3 sunDir, float3 riderPoint) {
  constexpr float half = 1.6f, depth = 80;
  const LightAxes axes = axesOf(sunDir);
  const float3 centre = riderPoint + float3{0, 0.9f, 0};
  // The box is 3.2 m wide and 80 m deep, with its centre at depth 0.5.
  return fromRows(axes.right * (1 / half), -dot(axes.right, centre) / half, axes.up * (1 / half),
                  -dot(axes.up, centre) / half, axes.forward * (1 / depth),
                  (depth / 2 - dot(axes.forward, centre)) / depth);
}

float4x4 sunShadowMatrix(float3 sunDir, float3 centre, float3 look, float halfSize, int mapSize) {
  constexpr float depth = 1000, before = 700;
  const LightAxes axes = axesOf(sunDir);
  centre = centre + look * (0.35f * halfSize);
  const float texel = 2 * halfSize / static_cast<float>(mapSize);
  // Moves the map in whole texels, or shadow edges would crawl as the centre moves. With a
  // halfSize of 100 and 2048 texels a step is about 0.1 m.
  const auto snapped = [&](float3 axis) { return std::round(dot(axis, centre) / texel) * texel; };
  return fromRows(axes.right * (1 / halfSize), -snapped(axes.right) / halfSize, axes.up * (1 / halfSize),
                  -snapped(axes.up) / halfSize, axes.forward * (1 / depth),
                  (before - dot(axes.forward, centre)) / depth);
}

}  // namespace pv
