#pragma once
#include <cstdint>
#include <vector>

#include "pv/math/vector.h"
#include "pv/tiles/land_cover.h"
#include "pv/tiles/tile_doc.h"

namespace pv::tile {

inline constexpr float3 landSun = {-0.5514f, 0.4512f, -0.7018f};  // towards it, in view coordinates

inline constexpr int lightSize = 625;  // cells a row, of 16 m
inline constexpr auto lightCell = static_cast<float>(tileSize / lightSize);
using CellHeights = std::vector<float>;  // metres, rows from the south

CellHeights cellHeights(const Heights& heights);

// How the large forms of a tile lie in the light, as one sees a relief model: hills and valleys stay clear
// where the ground's own roughness would hide them. Four bytes a cell: sunlight (a third of 255 on level
// ground), cast shadow (255: none), height above the country around (128: level), rill or rib (128: neither).
// cover: woods stand up and throw a shadow; may be empty.
std::vector<std::uint8_t> landLight(const CellHeights& heights, const Cover& cover);

}  // namespace pv::tile
