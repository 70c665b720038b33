#pragma once
#include <algorithm>
#include <cmath>

#include "pv/stage/mesh_builder.h"

namespace pv::tile {

// A colour as a screen shows it, as meshes hold it.
inline VertexColour linearColour(float3 shown) {
  const auto linear = [](float c) { return std::pow(std::max(c, 0.0f), 2.2f); };
  return vertexColour({linear(shown.x), linear(shown.y), linear(shown.z)});
}

}  // namespace pv::tile
