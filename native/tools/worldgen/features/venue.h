#pragma once
#include "shared/pack_writer.h"
#include "worldgen/land.h"

namespace worldgen {

// The finish at the end of the road: an arch with a banner, barriers, tents and flags. laps:
// the lines of a race in laps, or null.
void addVenue(const Preset& preset, const Land& land, const pv::Json& laps, tools::PackWriter& pack);

}  // namespace worldgen
