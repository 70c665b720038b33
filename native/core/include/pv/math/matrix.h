#pragma once
#include <array>

#include "pv/math/vector.h"

namespace pv {

// Column-major, for column vectors: row r of column c is m[4 * c + r], the translation is m[12] to m[14]. The
// shaders read the same bytes.
struct alignas(16) float4x4 {
  std::array<float, 16> m = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

  float& operator[](int i) { return m[static_cast<std::size_t>(i)]; }
  float operator[](int i) const { return m[static_cast<std::size_t>(i)]; }
  bool operator==(const float4x4&) const = default;
};

float4 transform(const float4x4& m, const float4& v);
float3 transformPoint(const float4x4& m, const float3& p);
float3 transformDirection(const float4x4& m, const float3& d);
float4x4 multiply(const float4x4& a, const float4x4& b);  // b acts first
// Of a matrix without perspective. One that flattens gives zeros in place of its turning part.
float4x4 affineInverse(const float4x4& m);
constexpr float3 translationOf(const float4x4& m) {
  return {m.m[12], m.m[13], m.m[14]};
}

// Quaternions are (x, y, z, w) with w the real part.
float4x4 rotationFromQuaternion(const float4& q);
float4x4 composeTRS(const float3& translation, const float4& rotation, const float3& scale);
float4 quatFromAxisAngle(const float3& axis, float radians);  // axis of length 1

}  // namespace pv
