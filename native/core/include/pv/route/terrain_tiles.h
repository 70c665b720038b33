#pragma once
#include <compare>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "pv/base/image.h"
#include "pv/math/vector.h"

// Heights out of a terrain model of the world: square pictures in the Web Mercator tiling whose colours are
// heights. They give a road the climbs that its file doesn't know.
namespace pv {

inline constexpr std::int32_t terrainZoom = 13;
inline constexpr std::int32_t terrainTileSize = 256;  // pixels

using TerrainTile = std::vector<float>;  // metres, row by row from the north-west corner

struct TerrainTileKey {
  std::int32_t column = 0, row = 0;
  auto operator<=>(const TerrainTileKey&) const = default;
};
std::string terrainTileName(const TerrainTileKey& key);  // "4201/2867"

// The tile's heights, null when it cannot be had. Asked many times for the same tile, which stays where it
// is.
using TerrainTileFetcher = std::function<const TerrainTile*(const TerrainTileKey&)>;

// Empty when the picture has another size than a tile.
TerrainTile decodeTerrainTile(const RgbaImage& picture);

// Places are (latitude, longitude) in degrees.
std::vector<TerrainTileKey> terrainTileKeys(const std::vector<double2>& places);  // each once, sorted
// A height for each place. Throws GpxError when a tile is missing.
std::vector<double> sampleTerrainHeights(const std::vector<double2>& places,
                                         const TerrainTileFetcher& tileAt);

}  // namespace pv
