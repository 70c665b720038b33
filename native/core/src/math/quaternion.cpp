/*
 * Combines, applies, blends and derives rotations held as quaternions with w as the real part.
 * Functions that build one by blending or division normalize it at the end, as rotateByQuat relies
 * on unit length.
 */
#include "pv/math/quaternion.h"

#include <algorithm>
#include <cmath>

namespace pv {

float4 quatNormalize(const float4& q) {
  const float size = std::sqrt(q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w);
  // Zero length has no direction to keep, so it becomes no rotation.
  return size > 0 ? q * (1 / size) : identityQuat;
}

// The product turns by q first, then by p.
float4 quatMul(const float4& p, const float4& q) {
  return {p.w * q.x + p.x * q.w + p.y * q.z - p.z * q.y, p.w * q.y - p.x * q.z + p.y * q.w + p.z * q.x,
          p.w * q.z + p.x * q.y - p.y * q.x + p.z * q.w, p.w * q.w - p.x * q.x - p.y * q.y - p.z * q.z};
}

float3 rotateByQuat(const float4& q, const float3& v) {
  const float3 axis = {q.x, q.y, q.z};
  const float3 t = cross(axis, v) * 2;
  return v + t * q.w + cross(axis, t);
}

float4 slerp(const float4& a, float4 b, float u) {
  float d = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
  // A quaternion and its negative are the same rotation; flipping one makes the blend take the
  // shorter way.
  if (d < 0) {
    b = b * -1;
    d = -d;
  }
  float toA = 1 - u, toB = u;
  // Above this the angle is under about 1.8 degrees and its sine nears zero, so plain linear
  // weights are used.
  if (d <= 0.9995f) {
    const float angle = std::acos(std::min(d, 1.0f));
    toA = std::sin((1 - u) * angle) / std::sin(angle);
    toB = std::sin(u * angle) / std::sin(angle);
  }
  return quatNormalize(a * toA + b * toB);
}

// Expects unit vectors. The cross product with 1 + d, once normalized, is half the turn between
// them.
float4 quatFromTo(const float3& a, const float3& b) {
  const float d = dot(a, b);
  if (d > -0.999999f) {
    const float3 axis = cross(a, b);
    return quatNormalize({axis.x, axis.y, axis.z, 1 + d});
  }
  // Opposite vectors have no unique axis, so a perpendicular one serves for a half turn. The
  // helper axis is chosen so that it isn't parallel to a.
  const float3 axis = normalize(cross(a, std::fabs(a.x) < 0.9f ? float3{1, 0, 0} : float3{0, 1, 0}));
  return {axis.x, axis.y, axis.z, 0};
}

float4 quatFromMatrix(const float4x4& m) {
  const float3 a = normalize(float3{m[0], m[1], m[2]}), b = normalize(float3{m[4], m[5], m[6]}),
               c = normalize(float3{m[8], m[9], m[10]});
  const float trace = a.x + b.y + c.z;
  float4 q;
  // Each branch divides by four times a component that is large enough, so no division is near
  // zero. The identity has trace 3, s = 4 and w = 1.
  if (trace > 0) {
    const float s = 2 * std::sqrt(trace + 1);
    q = {(b.z - c.y) / s, (c.x - a.z) / s, (a.y - b.x) / s, s / 4};
  } else if (a.x > b.y && a.x > c.z) {
    const float s = 2 * std::sqrt(1 + a.x - b.y - c.z);
    q = {s / 4, (b.x + a.y) / s, (c.x + a.z) / s, (b.z - c.y) / s};
  } else if (b.y > c.z) {
    const float s = 2 * std::sqrt(1 + b.y - a.x - c.z);
    q = {(b.x + a.y) / s, s / 4, (c.y + b.z) / s, (c.x - a.z) / s};
  } else {
    const float s = 2 * std::sqrt(1 + c.z - a.x - b.y);
    q = {(c.x + a.z) / s, (c.y + b.z) / s, s / 4, (a.y - b.x) / s};
  }
  return quatNormalize(q);
}

}  // namespace pv
