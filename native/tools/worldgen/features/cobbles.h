#pragma once
#include <cstddef>
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "worldgen/road_strip.h"

namespace worldgen {

constexpr double cobbleDepth = 0.06;  // metres from the setts down to what they lie on

// The point of the road where the cobbled sector ends; 0 without one.
std::size_t cobblesEnd(const Preset& preset);

// Setts with a margin of earth on these rows of the road. Answers the number of triangles.
std::size_t addCobbles(const std::vector<RoadRow>& rows, const std::string& chunk, tools::PackWriter& pack);

// Where a ride feels them, as the look keeps it. traversals: of a road that is ridden more than once, or
// null.
pv::Json cobbledSurfaces(const Preset& preset, const pv::Json& traversals);

}  // namespace worldgen
