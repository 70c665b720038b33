#pragma once
#include <cstdint>
#include <vector>

#include "joint_area.h"

namespace pv::stage {

// The heights of both lands are known in the middle of the zone: raster cell (c, r) is zone cell (c + first,
// r + first).
namespace raster {
inline constexpr int cells = 512;
inline constexpr int first = (joint::cells - cells) / 2;
inline constexpr std::size_t at(int column, int row) {
  return static_cast<std::size_t>(row) * cells + static_cast<std::size_t>(column);
}
inline constexpr std::size_t inZone(int column, int row) {
  return static_cast<std::size_t>(row + first) * joint::cells + static_cast<std::size_t>(column + first);
}
}  // namespace raster

// Whose land lies where around the joint.
struct ZoneMap {
  Zone zone;
  std::vector<std::uint8_t> raw;                    // which strips cover a cell
  std::vector<std::uint8_t> mask;                   // the same a cell smaller, and who owns the cell
  std::vector<float> earlierHeights, laterHeights;  // at the cells' middles; NaN: no land there
  std::vector<float> roadDistance;                  // cells to the nearest of the two roads
  std::int32_t triangles = 0, bothCovered = 0;
};

// Draws the strips of both stages into the map.
ZoneMap rasterZone(const Zone& zone, const JointSide& earlier, const JointSide& later);
void erode(ZoneMap& map);
// Gives every cell to the stage whose road is nearer.
void shareOut(ZoneMap& map, const RouteLine& earlier, const RouteLine& later);

}  // namespace pv::stage
