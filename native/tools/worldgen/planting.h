#pragma once
#include <vector>

#include "worldgen/ground_mesh.h"
#include "worldgen/plan.h"

namespace worldgen {

// Everything that grows beside the road: woods, single trees, bushes and ferns under them, grass and rocks.
struct Planting {
  Plan trees, grass, herbs, rocks;
  std::vector<const Plan*> plans() const { return {&trees, &grass, &herbs, &rocks}; }
};
Planting plantLand(const Preset& preset, const Land& land, const GroundMesh& surface);

}  // namespace worldgen
