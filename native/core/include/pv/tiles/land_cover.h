#pragma once
#include <cstdint>
#include <limits>
#include <vector>

#include "pv/tiles/land_preset.h"
#include "pv/tiles/tile_doc.h"

// What grows on a tile, in cells of 16 m.
namespace pv::tile {

inline constexpr int coverSize = 626;  // cells a row
inline constexpr int coverCell = 16;   // metres

// Stored and sent as they are.
namespace land_class {
inline constexpr std::uint8_t forest = 10, sparseForest = 11, shrubs = 20, grass = 30, desertGround = 40,
                              rock = 60;  // on desert land: sand
}

// For each cell its class and how dense it grows, 0 to 255. Rows from the south. Empty: not known yet.
using Cover = std::vector<std::uint8_t>;
using RoadDistance = std::vector<float>;  // metres for each cell; 1e9 where no road is near

constexpr std::size_t coverIndex(int column, int row) {
  return (static_cast<std::size_t>(row) * coverSize + static_cast<std::size_t>(column));
}
inline bool isWooded(std::uint8_t landClass) {
  return landClass == land_class::forest || landClass == land_class::sparseForest;
}

// Metres; empty when nothing was painted.
struct MapBox {
  double minX = std::numeric_limits<double>::infinity(), maxX = -minX;
  double minY = minX, maxY = -minX;
  bool empty() const { return minX > maxX; }
};

RoadDistance roadDistanceGrid(const Path& roadSamples);
double slopeAt(const Heights& heights, int column, int row);  // degrees

struct CellCover {
  std::uint8_t landClass = land_class::grass;
  double density = 0;  // 0 to 1
};
struct CellPlace {
  double x = 0, y = 0, height = 0;
  double slope = 0;  // degrees
  double roadDistance = 1e9;
};
CellCover classifyCell(const LandPreset& preset, const CellPlace& place, std::uint32_t seed);

Cover buildCover(const Heights& heights, const LandPreset& preset, const TileDoc::Trees& trees,
                 const RoadDistance& road);
// Paints the stroke from one of its points on. The answer is what has to be drawn again.
MapBox applyTreeStroke(Cover& cover, const TreeStroke& stroke, int firstPoint, const LandPreset& preset,
                       const RoadDistance& road);
double treeShare(const Cover& cover);  // of wooded cells

// A tree of the view.
struct PlacedTree {
  float3 at;  // its foot, in view coordinates
  float scale = 1;
  float tint = 1;
  float kind = 0;  // 0 to 1: which of the pictures
  bool mirrored = false;
  bool row = false;    // many side by side, for a piece of a far wood
  float2 rise = {};    // of the ground there, for each metre along x and z
  bool other = false;  // planted: broad trees where firs grow, or firs among broad trees
};

}  // namespace pv::tile
