/*
 * Does the arithmetic of small float vectors: values go in and come out by copy, and only +=
 * changes its operand. The lengths rest on dot, and normalize on length; these need std::sqrt and
 * so are not constexpr like the rest. The double types only hold coordinates and have no operators
 * here.
 */
#pragma once
#include <cmath>

namespace pv {

struct float2 {
  float x = 0, y = 0;
};
struct float3 {
  float x = 0, y = 0, z = 0;
};
struct float4 {
  float x = 0, y = 0, z = 0, w = 0;
};
struct double2 {
  double x = 0, y = 0;
};
struct double3 {
  double x = 0, y = 0, z = 0;
};

constexpr float2 operator+(float2 a, float2 b) {
  return {a.x + b.x, a.y + b.y};
}
constexpr float2 operator-(float2 a, float2 b) {
  return {a.x - b.x, a.y - b.y};
}
constexpr float2 operator*(float2 a, float s) {
  return {a.x * s, a.y * s};
}
// Exact, without tolerance: results that differ by rounding are unequal, and so is anything with a
// NaN.
constexpr bool operator==(float2 a, float2 b) {
  return a.x == b.x && a.y == b.y;
}

constexpr float3 operator+(float3 a, float3 b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr float3 operator-(float3 a, float3 b) {
  return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr float3 operator-(float3 a) {
  return {-a.x, -a.y, -a.z};
}
constexpr float3 operator*(float3 a, float s) {
  return {a.x * s, a.y * s, a.z * s};
}
// Component by component; for the scalar product use dot.
constexpr float3 operator*(float3 a, float3 b) {
  return {a.x * b.x, a.y * b.y, a.z * b.z};
}
constexpr float3& operator+=(float3& a, float3 b) {
  return a = a + b;
}
constexpr bool operator==(float3 a, float3 b) {
  return a.x == b.x && a.y == b.y && a.z == b.z;
}

constexpr float4 operator+(float4 a, float4 b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
}
constexpr float4 operator-(float4 a, float4 b) {
  return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w};
}
constexpr float4 operator*(float4 a, float s) {
  return {a.x * s, a.y * s, a.z * s, a.w * s};
}
constexpr bool operator==(float4 a, float4 b) {
  return a.x == b.x && a.y == b.y && a.z == b.z && a.w == b.w;
}

constexpr float dot(float2 a, float2 b) {
  return a.x * b.x + a.y * b.y;
}
constexpr float dot(float3 a, float3 b) {
  return a.x * b.x + a.y * b.y + a.z * b.z;
}
// The order counts: x cross y gives +z, y cross x gives -z. Parallel vectors give zero.
constexpr float3 cross(float3 a, float3 b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float length(float2 v) {
  return std::sqrt(dot(v, v));
}
inline float length(float3 v) {
  return std::sqrt(dot(v, v));
}

// A vector without length stays as it is.
inline float3 normalize(float3 v) {
  const float size = length(v);
  return size > 0 ? float3{v.x / size, v.y / size, v.z / size} : v;
}

// t is not clamped: mix(2, 6, 1.5) is 8. T needs +, - and a product with a float.
template <typename T>
constexpr T mix(T a, T b, float t) {
  return a + (b - a) * t;
}
// A NaN fails both comparisons and comes back as it is.
constexpr float clamp01(float v) {
  return v < 0 ? 0 : v > 1 ? 1 : v;
}
// 0 at and below 0, 1 at and above 1, smooth between.
constexpr float smoothstep01(float t) {
  const float c = clamp01(t);
  // The slope is 0 at both ends; 0.25 gives 0.0625 * 2.5 = 0.15625.
  return c * c * (3 - 2 * c);
}

}  // namespace pv
