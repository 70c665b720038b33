#pragma once
#include <cmath>

#include "pv/base/json.h"
#include "pv/math/vector.h"

// How a look's members become what shaders read.
namespace pv {

inline float4 with(float3 colour, float w) {
  return {colour.x, colour.y, colour.z, w};
}

// For what is divided by: 0, negative or not finite takes the fallback.
inline float positiveOr(const Json& value, float fallback) {
  const float number = value.numberOr(fallback);
  return std::isfinite(number) && number > 0 ? number : fallback;
}

inline bool isOn(const Json& value) {
  return value.asBool().value_or(false);
}

}  // namespace pv
