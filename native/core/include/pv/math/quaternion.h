#pragma once
#include "pv/math/matrix.h"

// Rotations as quaternions (x, y, z, w) of length 1. One without length becomes the identity.
namespace pv {

inline constexpr float4 identityQuat = {0, 0, 0, 1};

float4 quatNormalize(const float4& q);
constexpr float4 conjugate(const float4& q) {
  return {-q.x, -q.y, -q.z, q.w};
}
float4 quatMul(const float4& p, const float4& q);  // q acts first
float3 rotateByQuat(const float4& q, const float3& v);
float4 slerp(const float4& a, float4 b, float u);     // the short way round
float4 quatFromTo(const float3& a, const float3& b);  // both of length 1
float4 quatFromMatrix(const float4x4& m);             // scale is taken out

}  // namespace pv
