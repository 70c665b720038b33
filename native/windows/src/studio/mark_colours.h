#pragma once
#include "pv/math/vector.h"

// What the tools of the land studio draw on the land, as a screen shows it.
namespace pvw::marks {

inline constexpr pv::float3 brush = {1, 0.71f, 0.58f};
inline constexpr pv::float3 eraser = {1, 1, 1};
inline constexpr pv::float3 roadPoint = {1, 1, 1};
inline constexpr pv::float3 roadOnGround = {0.78f, 0.95f, 0.35f};
inline constexpr pv::float3 roadCut = {0.9f, 0.28f, 0.25f};  // into the hill, or built up

}  // namespace pvw::marks
