/*
 * Works on the line where the lands of two stages meet: it measures the steps there, pulls both
 * lands together and marks the level cells. It reads a ZoneMap whose mask already holds cover and
 * owners, so erode and shareOut have to come first. featherSeam turns the distance from the seam
 * into weights, moves the vertices of both sides by them and then changes the map's heights alike.
 * seamHeights and markSeam read those heights, so their answers depend on whether they run before
 * or after it.
 */
#include "joint_seam.h"

#include <cmath>
#include <limits>

namespace pv::stage {
namespace {

constexpr int cells = raster::cells;
constexpr float diagonal = 1.4142135f;

bool bothCover(std::uint8_t cell) {
  constexpr std::uint8_t both = joint::earlierCovers | joint::laterCovers;
  return (cell & both) == both;
}
bool otherOwner(std::uint8_t a, std::uint8_t b) {
  return ((a ^ b) & joint::laterOwns) != 0;
}
bool bothKnown(const ZoneMap& map, std::size_t at) {
  return !std::isnan(map.earlierHeights[at]) && !std::isnan(map.laterHeights[at]);
}

// How strongly each cell is pulled: fully on the seam, not at all 16 m from it or on a road.
std::vector<float> pullWeights(const ZoneMap& map) {
  // Counted in cells. Adding 1 to the largest float gives the same float back, so cells that no
  // seam reaches stay out of reach.
  std::vector<float> distance(std::size_t{cells} * cells, std::numeric_limits<float>::max());
  for (int row = 1; row < cells - 1; ++row)
    for (int column = 1; column < cells - 1; ++column) {
      const std::size_t zone = raster::inZone(column, row), at = raster::at(column, row);
      if (!bothCover(map.mask[zone]) || !bothKnown(map, at)) continue;
      // The test reads the same from either side, so known cells on both sides of the seam start
      // at 0. A neighbour that lacks one of the lands starts nothing.
      for (const std::size_t beside : {zone - 1, zone + 1, zone - joint::cells, zone + joint::cells})
        if (bothCover(map.mask[beside]) && otherOwner(map.mask[zone], map.mask[beside])) distance[at] = 0;
    }
  const auto least = [&](std::size_t at, std::size_t side, std::size_t line, std::size_t corner) {
    distance[at] =
        std::min({distance[at], distance[side] + 1, distance[line] + 1, distance[corner] + diagonal});
  };
  // Two passes carry the distances on, this one to the right and down, the next to the left and
  // up. Each builds on cells it has just finished, so the direction of the loops matters. The
  // first row and column are left out because they lack the neighbours read here.
  for (int row = 1; row < cells; ++row)
    for (int column = 1; column < cells; ++column) {
      const std::size_t at = raster::at(column, row);
      least(at, at - 1, at - cells, at - cells - 1);
    }
  for (int row = cells - 2; row >= 0; --row)
    for (int column = cells - 2; column >= 0; --column) {
      const std::size_t at = raster::at(column, row);
      least(at, at + 1, at + cells, at + cells + 1);
    }

  constexpr float reach = 8;
  std::vector<float> weights(distance.size());
  for (int row = 0; row < cells; ++row)
    for (int column = 0; column < cells; ++column) {
      const std::size_t at = raster::at(column, row), zone = raster::inZone(column, row);
      if (distance[at] >= reach || !bothCover(map.mask[zone]) || !bothKnown(map, at)) continue;
      // The argument of the second factor is 0 at 3 cells from a road and 1 at 6, so the pull
      // fades out towards the road. Cells skipped above keep weight 0.
      weights[at] = (1 - smoothstep01(distance[at] / reach)) * smoothstep01((map.roadDistance[zone] - 3) / 3);
    }
  return weights;
}

int pullVertices(const ZoneMap& map, const std::vector<float>& weights, JointSide& side,
                 const std::vector<float>& own, const std::vector<float>& other,
                 std::vector<std::int32_t>& changed) {
  int moved = 0;
  std::vector<TileMesh>& tiles = side.scene.ribbonTiles;
  const float3 origin = side.scene.origin;
  for (std::size_t i = 0; i < tiles.size(); ++i) {
    if (!map.zone.touches(side.ribbon[i])) continue;
    const int count = raiseVertices(tiles[i], [&](float3 v) -> std::optional<float> {
      const float column = std::floor((v.x - origin.x - map.zone.x0) / joint::cellM) - raster::first;
      const float row = std::floor((v.z - origin.z - map.zone.z0) / joint::cellM) - raster::first;
      // Written as a negation so that NaN is turned away too, before the casts to int.
      if (!(column >= 0 && row >= 0 && column < cells && row < cells)) return {};
      const std::size_t at = raster::at(static_cast<int>(column), static_cast<int>(row));
      // A weight above 0 also means that both heights are known, so no NaN gets into a vertex.
      if (!(weights[at] > 0)) return {};
      // Half the step, because the other land comes to meet this one: at weight 1, heights of 10
      // and 12 give +1 in one call and -1 in the other, and both end at 11.
      return (other[at] - own[at]) * weights[at] * 0.5f;
    });
    const auto index = static_cast<std::int32_t>(i);
    // The link's list may name this tile already; it is to stand there once.
    if (count > 0 && std::ranges::find(changed, index) == changed.end()) changed.push_back(index);
    moved += count;
  }
  return moved;
}

}  // namespace

std::vector<float> seamHeights(const ZoneMap& map) {
  std::vector<float> heights;
  for (int row = 1; row < cells; ++row)
    for (int column = 1; column < cells; ++column) {
      const std::size_t at = raster::at(column, row), zone = raster::inZone(column, row);
      const std::uint8_t cell = map.mask[zone];
      if (!bothCover(cell) || !bothKnown(map, at)) continue;
      // Looking just left and up counts the border between two cells once instead of from both
      // sides.
      if (otherOwner(cell, map.mask[zone - 1]) || otherOwner(cell, map.mask[zone - joint::cells]))
        heights.push_back(std::abs(map.earlierHeights[at] - map.laterHeights[at]));
    }
  std::ranges::sort(heights);
  return heights;
}

void markSeam(ZoneMap& map) {
  const std::vector<std::uint8_t> mask = map.mask;
  constexpr std::size_t line = joint::cells;
  for (std::size_t row = 1; row + 1 < line; ++row)
    for (std::size_t column = 1; column + 1 < line; ++column) {
      const std::size_t at = row * line + column;
      // The cover before erosion counts here, so cells that erode took out of the mask can be
      // marked as well.
      if (!bothCover(map.raw[at])) continue;
      const auto differs = [&](std::size_t beside) { return otherOwner(mask[at], mask[beside]); };
      if (!differs(at - 1) && !differs(at + 1) && !differs(at - line) && !differs(at + line) &&
          !differs(at - line - 1) && !differs(at - line + 1) && !differs(at + line - 1) &&
          !differs(at + line + 1))
        continue;
      const int x = static_cast<int>(column) - raster::first, z = static_cast<int>(row) - raster::first;
      const bool inside = x >= 0 && z >= 0 && x < cells && z < cells;
      const std::size_t height = inside ? raster::at(x, z) : 0;
      // An unknown height makes the difference NaN, which fails the comparison and leaves the cell
      // unmarked. Outside the raster there are no heights to compare, and the cell is marked
      // without this test.
      if (inside && !(std::abs(map.earlierHeights[height] - map.laterHeights[height]) <= levelM)) continue;
      map.mask[at] |= joint::seam;
    }
}

int featherSeam(ZoneMap& map, JointSide& earlier, JointSide& later, StageLink& link) {
  const std::vector<float> weights = pullWeights(map);
  // Both calls need the heights as they were. Were the map levelled between them, the second land
  // would see a smaller step and stop short of the first.
  const int moved =
      pullVertices(map, weights, earlier, map.earlierHeights, map.laterHeights, link.changedEarlier.ribbon) +
      pullVertices(map, weights, later, map.laterHeights, map.earlierHeights, link.changedLater.ribbon);
  for (std::size_t i = 0; i < weights.size(); ++i) {
    if (!(weights[i] > 0)) continue;
    // Taken before either height changes. At weight 0.5, heights of 10 and 12 become 10.5 and
    // 11.5, just as far as the vertices were moved.
    const float mean = (map.earlierHeights[i] + map.laterHeights[i]) / 2;
    map.earlierHeights[i] += (mean - map.earlierHeights[i]) * weights[i];
    map.laterHeights[i] += (mean - map.laterHeights[i]) * weights[i];
  }
  return moved;
}

}  // namespace pv::stage
