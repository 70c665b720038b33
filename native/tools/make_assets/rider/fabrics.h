#pragma once
#include "pv/apparel/garment_map.h"

namespace rider {

constexpr std::array<const char*, 4> fabricNames = {"smooth", "mesh", "rib", "knit"};

// The surface of each fabric, close up, as a tile that repeats.
pv::apparel::GarmentImage fabricTiles();

}  // namespace rider
