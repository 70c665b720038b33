#pragma once
#include <cstdint>
#include <memory>

#include "shared/pack_writer.h"
#include "worldgen/land.h"

namespace worldgen {
class GroundMesh;

// A lake that fills the inside of a closed road, up to a bank a few metres from it.
std::unique_ptr<LandFeature> makeLake(const Road& road, std::uint32_t seed);

// The water's surface, as the package keeps it. Does nothing for a land without a lake.
void addLake(const Land& land, const GroundMesh& surface, const Road& road, double shift,
             tools::PackWriter& pack);
// A jetty with a boat, and driftwood beside it.
void addJetty(const Preset& preset, const Land& land, tools::PackWriter& pack);

}  // namespace worldgen
