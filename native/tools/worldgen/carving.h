#pragma once
#include <cstdint>

#include "pv/math/vector.h"

namespace worldgen {

// What water has made of a slope: ribs with gullies between them that run down it and meet.
struct Carving {
  float height = 0;     // metres, to be added to the land's
  float relief = 0.5f;  // 0 in a gully, 1 on a rib
};
// slope: how much the land rises along x and z. Gullies that are narrower than finest metres are left out.
Carving carvingAt(double x, double z, pv::float2 slope, double finest, std::uint32_t seed);

}  // namespace worldgen
