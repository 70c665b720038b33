#pragma once
#include <vector>

#include "shared/pack_writer.h"
#include "worldgen/land.h"
#include "worldgen/plan.h"

namespace worldgen {

// "forest/field": how much sky and sun the crowns of the trees hide, every 4 m.
void addForestField(const Preset& preset, const std::vector<PlanRow>& trees, tools::PackWriter& pack);

// "art/ground": the land's colour every 16 m, for looks that paint the ground themselves.
void addGroundMap(const Preset& preset, const Land& land, tools::PackWriter& pack);

}  // namespace worldgen
