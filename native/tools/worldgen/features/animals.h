#pragma once
#include "shared/pack_writer.h"
#include "worldgen/land.h"

namespace worldgen {

// Elk on a meadow and goats further up, near enough to the road to be seen.
void addAnimals(const Preset& preset, const Land& land, tools::PackWriter& pack);

}  // namespace worldgen
