#pragma once
#include <cstddef>

#include "shared/pack_writer.h"
#include "worldgen/land.h"

namespace worldgen {

// The ground as the package keeps it: squares of 1024 m ("bt/IX_IZ") out to the preset's far land, fine beside the
// road and coarse far away, with the 256 m squares along the road cut out of them as "rb/N". Squares of different
// size share every vertex of their border, so the ground has no cracks. Answers the number of triangles.
std::size_t addGround(const Preset& preset, const Land& land, tools::PackWriter& pack);

}  // namespace worldgen
