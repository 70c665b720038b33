#pragma once
#include <cstdint>
#include <vector>

#include "pv/math/vector.h"

namespace pv {

// Calls add with the triangle in the order that faces up. Where a road turns back on the spot, its sides swap
// places and the next triangles would face down.
template <typename Add>
void addFacingUp(const std::vector<float3>& positions, std::uint32_t a, std::uint32_t b, std::uint32_t c,
                 Add add) {
  const float up = cross(positions[b] - positions[a], positions[c] - positions[a]).y;
  if (up > 0) add(a, b, c);
  if (up < 0) add(a, c, b);
}

}  // namespace pv
