#pragma once
#include "shared/pack_writer.h"
#include "worldgen/ground_mesh.h"
#include "worldgen/planting.h"

namespace worldgen {

// Land, road and woods that the program paints by rules: maps of what covers the land and of its skyline,
// plants as far as one sees them, a road with edges of its own, and an alp with walls and huts.
void addEnvironment(const Preset& preset, const Land& land, const GroundMesh& surface,
                    const Planting& planting, tools::PackWriter& pack);

// Trees, shrubs, grass and flowers in squares of 200 m. Answers their description.
pv::Json addEnvironmentPlants(const Preset& preset, const Land& land, const GroundMesh& surface,
                              const Planting& planting, tools::PackWriter& pack);
// Dry stone walls beside the road and huts on the meadow behind them. Answers the number of meshes.
int addAlp(const Preset& preset, const GroundMesh& surface, tools::PackWriter& pack);
// What fell down from the mountains, most of it above the woods.
void strewBoulders(const Preset& preset, const Land& land, const GroundMesh& surface, Plan& rocks);

}  // namespace worldgen
