#pragma once
#include <cstddef>

#include "shared/pack_writer.h"
#include "worldgen/preset.h"

namespace worldgen {

constexpr float roadHalfWidth = 3.2f;

// The asphalt and its verges, a chunk a kilometre ("rd/N"). Answers the number of triangles.
std::size_t addRoad(const Preset& preset, tools::PackWriter& pack);

}  // namespace worldgen
