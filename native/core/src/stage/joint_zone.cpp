/*
 * Builds the map of the zone around a joint: which land covers a cell, how high it lies and whose
 * road is nearer. rasterZone draws the triangles of both strips into raw and the two height
 * rasters, erode derives the mask from raw, and shareOut adds the owners to that mask. The order
 * is fixed, since erode writes the mask anew and would wipe the owners, while shareOut walks the
 * mask that erode has sized.
 */
#include "joint_zone.h"

#include <cmath>
#include <limits>

#include "pv/base/number.h"
#include "pv/stage/triangles.h"

namespace pv::stage {
namespace {

constexpr int cells = joint::cells;
constexpr float diagonal = 1.4142135f;
constexpr std::uint8_t covers = 15;  // all four kinds of cover

struct Corner {
  float u, w, height;  // cells from the zone's corner; metres
};

std::size_t cellAt(int column, int row) {
  return static_cast<std::size_t>(row) * cells + static_cast<std::size_t>(column);
}

// Tests the middle of each cell in the triangle's bounding box by its shares of the three corners.
// For corners (0,0), (4,0) and (0,4), area is 16 and the middle (0.5, 0.5) gets shares of 0.75,
// 0.125 and 0.125, which also weigh the heights.
void drawTriangle(const Corner (&p)[3], std::uint8_t bits, ZoneMap& map, std::vector<float>& heights) {
  const auto range = [](float a, float b, float c) {
    return std::pair(std::max(0, toInt32(std::floor(std::min({a, b, c})))),
                     std::min(cells - 1, toInt32(std::ceil(std::max({a, b, c})))));
  };
  const auto [left, right] = range(p[0].u, p[1].u, p[2].u);
  const auto [top, bottom] = range(p[0].w, p[1].w, p[2].w);
  // Clamping leaves an empty range for a triangle beside the zone.
  if (left > right || top > bottom) return;
  // Twice the area, with a sign that tells the winding. The shares below are divided by it, so the
  // sign cancels and triangles may turn either way.
  const float area = (p[2].w - p[0].w) * (p[1].u - p[0].u) - (p[1].w - p[0].w) * (p[2].u - p[0].u);
  // Keeps the divisions below from a sliver's near-zero area; as a negation it drops NaN too.
  if (!(std::abs(area) >= 1e-9f)) return;
  ++map.triangles;
  for (int row = top; row <= bottom; ++row)
    for (int column = left; column <= right; ++column) {
      const float u = static_cast<float>(column) + 0.5f, w = static_cast<float>(row) + 0.5f;
      const float a = ((p[1].u - u) * (p[2].w - w) - (p[1].w - w) * (p[2].u - u)) / area;
      const float b = ((p[0].w - w) * (p[2].u - u) - (p[0].u - u) * (p[2].w - w)) / area;
      const float c = 1 - a - b;
      // The slack keeps a middle on the edge between two triangles from being missed by both. If
      // both take it, the height drawn last stays.
      if (a < -1e-5f || b < -1e-5f || c < -1e-5f) continue;
      map.raw[cellAt(column, row)] |= bits;
      const int x = column - raster::first, z = row - raster::first;
      if (x >= 0 && z >= 0 && x < raster::cells && z < raster::cells)
        heights[raster::at(x, z)] = a * p[0].height + b * p[1].height + c * p[2].height;
    }
}

void rasterRibbon(const JointSide& side, std::uint8_t cover, std::uint8_t inside, ZoneMap& map,
                  std::vector<float>& heights) {
  // NaN remains where no triangle is drawn, and bothKnown in the seam code relies on that.
  heights.assign(std::size_t{raster::cells} * raster::cells, std::numeric_limits<float>::quiet_NaN());
  const std::vector<TileMesh>& tiles = side.scene.ribbonTiles;
  for (std::size_t i = 0; i < tiles.size(); ++i) {
    if (!map.zone.touches(side.ribbon[i])) continue;
    const std::uint8_t bits = cover | (map.zone.holds(side.ribbon[i]) ? inside : std::uint8_t{0});
    const auto corner = [&](std::uint32_t vertex) -> Corner {
      // Each side's own origin comes off, which puts both stages into the same coordinates as the
      // zone.
      const float3 p = readAt<float3>(tiles[i].positions, vertex) - side.scene.origin;
      return {(p.x - map.zone.x0) / joint::cellM, (p.z - map.zone.z0) / joint::cellM, p.y};
    };
    forEachTriangle(tiles[i], [&](std::uint32_t a, std::uint32_t b, std::uint32_t c) {
      drawTriangle({corner(a), corner(b), corner(c)}, bits, map, heights);
    });
  }
}

// Cells to the nearest road, and whose it is: 1 earlier, 2 later.
struct RoadMap {
  // Refers to the map's own roadDistance, so the distances outlive this helper while the owners
  // are dropped with it. An owner of 0 means that no road has reached the cell.
  std::vector<float>& distance;
  std::vector<std::uint8_t> owner = std::vector<std::uint8_t>(std::size_t{cells} * cells);

  void mark(const RouteLine& road, const Zone& zone, std::uint8_t number) {
    for (float d = 0; d <= road.length(); ++d) {
      const float3 p = road.pointAt(d);
      const float column = (p.x - zone.x0) / joint::cellM, row = (p.z - zone.z0) / joint::cellM;
      if (!(column >= 0 && row >= 0 && column < cells && row < cells)) continue;
      const std::size_t at = cellAt(static_cast<int>(column), static_cast<int>(row));
      distance[at] = 0;
      // The first mark stays: where both roads cross a cell it goes to the earlier one, because
      // shareOut marks that one first.
      if (owner[at] == 0) owner[at] = number;
    }
  }
  // Takes what the neighbours know that a pass has seen already: first those above and to the left (way -1),
  // then those below and to the right (way 1).
  void spread(int column, int row, int way) {
    const std::size_t at = cellAt(column, row);
    const auto look = [&](int dx, int dz, float step) {
      const int x = column + dx, z = row + dz;
      if (x < 0 || z < 0 || x >= cells || z >= cells) return;
      const std::size_t from = cellAt(x, z);
      // On a tie the owner found first stays. Cells not reached yet pass nothing on, since the
      // largest float plus a step isn't smaller than itself.
      if (!(distance[from] + step < distance[at])) return;
      distance[at] = distance[from] + step;
      owner[at] = owner[from];
    };
    look(way, 0, 1);
    look(0, way, 1);
    look(way, way, diagonal);
    look(-way, way, diagonal);
  }
};

}  // namespace

ZoneMap rasterZone(const Zone& zone, const JointSide& earlier, const JointSide& later) {
  ZoneMap map;
  map.zone = zone;
  map.raw.resize(std::size_t{cells} * cells);
  rasterRibbon(earlier, joint::earlierCovers, joint::earlierInside, map, map.earlierHeights);
  rasterRibbon(later, joint::laterCovers, joint::laterInside, map, map.laterHeights);
  return map;
}

void erode(ZoneMap& map) {
  map.mask.assign(map.raw.size(), 0);
  for (int row = 1; row < cells - 1; ++row)
    for (int column = 1; column < cells - 1; ++column) {
      const std::size_t at = cellAt(column, row);
      // A cover bit survives where the cell and its four neighbours all have it, so a long strip 5
      // cells wide shrinks to 3. The outermost cells stay 0 because they lack a neighbour.
      map.mask[at] = map.raw[at] & map.raw[at - 1] & map.raw[at + 1] & map.raw[at - cells] &
                     map.raw[at + cells] & covers;
    }
}

void shareOut(ZoneMap& map, const RouteLine& earlier, const RouteLine& later) {
  map.roadDistance.assign(map.raw.size(), std::numeric_limits<float>::max());
  RoadMap roads{map.roadDistance};
  roads.mark(earlier, map.zone, 1);
  roads.mark(later, map.zone, 2);
  // Both roads have to be marked before the first pass, and the second pass has to run backwards
  // to bring distances up and to the left.
  for (int row = 0; row < cells; ++row)
    for (int column = 0; column < cells; ++column) roads.spread(column, row, -1);
  for (int row = cells - 1; row >= 0; --row)
    for (int column = cells - 1; column >= 0; --column) roads.spread(column, row, 1);

  constexpr std::uint8_t both = joint::earlierCovers | joint::laterCovers;
  for (std::size_t i = 0; i < map.mask.size(); ++i) {
    // Cells without cover get their owner too, and markSeam compares those. Where neither road
    // touches the zone, the bit stays unset, which reads as the earlier stage's.
    if (roads.owner[i] == 2) map.mask[i] |= joint::laterOwns;
    if ((map.mask[i] & both) == both) ++map.bothCovered;
  }
}

}  // namespace pv::stage
