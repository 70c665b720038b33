#pragma once
#include <cstdint>
#include <vector>

#include "pv/stage/scene.h"

namespace pv::stage {

// The corners of fewer triangles over the same vertices: inside the tile one vertex stands for all in a
// square of cellM metres. Its border stays as it is, so that neighbours meet however coarse each is.
std::vector<std::uint32_t> farTriangles(const TileMesh& tile, float cellM);

}  // namespace pv::stage
