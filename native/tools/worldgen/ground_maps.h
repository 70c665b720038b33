#pragma once
#include "shared/pack_writer.h"
#include "worldgen/land.h"

namespace worldgen {

// "art/ground": the land's colour every 16 m, for looks that paint the ground themselves.
void addGroundMap(const Preset& preset, const Land& land, tools::PackWriter& pack);

}  // namespace worldgen
