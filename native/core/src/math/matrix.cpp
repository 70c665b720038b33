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
  for (int i = 0; i < 12; ++i) out[i] *= factors[i / 4];
  out[12] = translation.x;
  out[13] = translation.y;
  out[14] = translation.z;
  return out;
}

float4 quatFromAxisAngle(const float3& axis, float radians) {
  const float3 v = axis * std::sin(radians / 2);
  return {v.x, v.y, v.z, std::cos(radians / 2)};
}

}  // namespace pv
