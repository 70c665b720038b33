#pragma once
#include <cstddef>

#include "shared/pack_writer.h"
#include "worldgen/preset.h"

namespace worldgen {

constexpr float roadHalfWidth = 3.2f;
constexpr float paintedHalfWidth = 4;  // of a frame in which a shader finds the asphalt's edge

// The asphalt and its verges, a chunk a kilometre ("rd/N"). Answers the number of triangles.
std::size_t addRoad(const Preset& preset, tools::PackWriter& pack);

}  // namespace worldgen
