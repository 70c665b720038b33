/*
 * Builds, combines, inverts and applies 4x4 matrices. They are stored column by column, so row r
 * of column c is element 4 * c + r and the translation sits in 12 to 14. Vectors are columns, so
 * multiply(a, b) applies b first and then a.
 */
#include "pv/math/matrix.h"

namespace pv {

float4 transform(const float4x4& m, const float4& v) {
  float4 out;
  out.x = m[0] * v.x + m[4] * v.y + m[8] * v.z + m[12] * v.w;
  out.y = m[1] * v.x + m[5] * v.y + m[9] * v.z + m[13] * v.w;
  out.z = m[2] * v.x + m[6] * v.y + m[10] * v.z + m[14] * v.w;
  out.w = m[3] * v.x + m[7] * v.y + m[11] * v.z + m[15] * v.w;
  return out;
}

float3 transformPoint(const float4x4& m, const float3& p) {
  const float4 out = transform(m, {p.x, p.y, p.z, 1});
  return {out.x, out.y, out.z};
}

// With w = 0 the translation drops out; transformPoint passes 1 to include it.
float3 transformDirection(const float4x4& m, const float3& d) {
  const float4 out = transform(m, {d.x, d.y, d.z, 0});
  return {out.x, out.y, out.z};
}

// Expects a bottom row of 0, 0, 0, 1. The cross products of the columns, divided by the
// determinant, are the rows of the inverse.
float4x4 affineInverse(const float4x4& m) {
  const float3 a = {m[0], m[1], m[2]}, b = {m[4], m[5], m[6]}, c = {m[8], m[9], m[10]};
  const float determinant = dot(a, cross(b, c));
  // A nearly singular matrix gets factor 0, so its result maps every finite point to the origin
  // instead of dividing by zero.
  const float inverse = std::fabs(determinant) > 1e-30f ? 1 / determinant : 0;
  const float3 x = cross(b, c) * inverse, y = cross(c, a) * inverse, z = cross(a, b) * inverse;
  const float3 t = translationOf(m);
  return {{x.x, y.x, z.x, 0, x.y, y.y, z.y, 0, x.z, y.z, z.z, 0, -dot(x, t), -dot(y, t), -dot(z, t), 1}};
}

float4x4 multiply(const float4x4& a, const float4x4& b) {
  float4x4 out;
  for (int column = 0; column < 4; ++column) {
    for (int row = 0; row < 4; ++row) {
      out[4 * column + row] = b[4 * column] * a[row] + b[4 * column + 1] * a[4 + row] +
                              b[4 * column + 2] * a[8 + row] + b[4 * column + 3] * a[12 + row];
    }
  }
  return out;
}

// Needs a unit quaternion, or the result isn't a pure rotation.
float4x4 rotationFromQuaternion(const float4& q) {
  const auto [x, y, z, w] = q;
  return {{1 - 2 * (y * y + z * z), 2 * (x * y + w * z), 2 * (x * z - w * y), 0,  //
           2 * (x * y - w * z), 1 - 2 * (x * x + z * z), 2 * (y * z + w * x), 0,  //
           2 * (x * z + w * y), 2 * (y * z - w * x), 1 - 2 * (x * x + y * y), 0,  //
           0, 0, 0, 1}};
}

float4x4 composeTRS(const float3& translation, const float4& rotation, const float3& scale) {
  float4x4 out = rotationFromQuaternion(rotation);
  const float factors[] = {scale.x, scale.y, scale.z};
  // i / 4 is the column, so scaling happens along the object's own axes, before the rotation.
  for (int i = 0; i < 12; ++i) out[i] *= factors[i / 4];
  out[12] = translation.x;
  out[13] = translation.y;
  out[14] = translation.z;
  return out;
}

// The axis must have unit length for a unit result.
float4 quatFromAxisAngle(const float3& axis, float radians) {
  const float3 v = axis * std::sin(radians / 2);
  return {v.x, v.y, v.z, std::cos(radians / 2)};
}

}  // namespace pv
