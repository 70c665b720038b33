#pragma once
#include "pv/math/matrix.h"

// From the world, relative to the stage's origin, into shadow maps: x and y from -1 to 1, depth 0 to 1 away
// from the sun. sunDir has length 1.
namespace pv {

// A square of 3.2 m around one rider.
float4x4 riderShadowMatrix(float3 sunDir, float3 riderPoint);

// A square of twice halfSize metres, most of it ahead along look. It moves by whole texels of the map, or
// shadows would crawl while riding.
float4x4 sunShadowMatrix(float3 sunDir, float3 centre, float3 look, float halfSize, int mapSize);

}  // namespace pv
