#pragma once
#include "worldgen/ground_mesh.h"
#include "worldgen/land.h"
#include "worldgen/plan.h"

namespace worldgen {

// Woods further off, as wide cards that are seen from any place of the road.
Plan plantStands(const Preset& preset, const Land& land, const GroundMesh& surface);

// Wooden fences between the road and its meadows, a card for each panel. Rocks in their line are taken away.
Plan setFences(const Preset& preset, const Land& land, const GroundMesh& surface, Plan& rocks);

// Treelines on the crests of hills ("scenery/drape").
void addTreelines(const Preset& preset, const Land& land, const GroundMesh& surface, tools::PackWriter& pack);

}  // namespace worldgen
