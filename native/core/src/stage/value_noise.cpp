/*
 * Makes smooth noise over a plane by hashing the four whole-numbered corners around a place and
 * blending their values. The same seed and place give the same value, as the object keeps no other
 * state.
 */
#include "value_noise.h"

#include <cmath>

#include "pv/math/vector.h"

namespace pv {

namespace {

constexpr std::uint32_t stepA = 374'761'393;
constexpr std::uint32_t stepB = 668'265'263;

// Negative places wrap around like all others.
std::uint32_t latticeIndex(float floored) {
  // The way through a signed integer is needed because a negative float has no defined conversion
  // to unsigned: -1 becomes 4294967295.
  return static_cast<std::uint32_t>(static_cast<std::int64_t>(floored));
}

float cornerValue(std::uint32_t hash) {
  const std::uint32_t mixed = (hash ^ (hash >> 13)) * 1'274'126'177u;
  return static_cast<float>((mixed ^ (mixed >> 16)) & 0xFFFF) / 65535;
}

}  // namespace

float ValueNoise::value(float a, float b) const {
  const float floorA = std::floor(a), floorB = std::floor(b);
  const float shareA = smoothstep01(a - floorA), shareB = smoothstep01(b - floorB);
  // The sum wraps, so adding stepA or stepB gives exactly the hash of the next corner.
  const std::uint32_t hash = latticeIndex(floorA) * stepA + latticeIndex(floorB) * stepB + seed_;
  const float near = mix(cornerValue(hash), cornerValue(hash + stepA), shareA);
  const float far = mix(cornerValue(hash + stepB), cornerValue(hash + stepA + stepB), shareA);
  return mix(near, far, shareB);
}

float ValueNoise::layered(float a, float b) const {
  // The weights add up to 1, which keeps the sum within 0 to 1.
  return 0.3f * value(2.1f * a + 7, 2.1f * b + 3) + 0.55f * value(a, b) +
         0.15f * value(4.3f * a + 1, 4.3f * b + 9);
}

}  // namespace pv
