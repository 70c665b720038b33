/*
 * Lays a grid of square cells over a road's extent plus a margin, describes it as a package entry,
 * and turns shares into bytes.
 */
#pragma once
#include <cmath>
#include <cstdint>

#include "shared/pack_writer.h"
#include "worldgen/preset.h"

namespace worldgen {

// Squares over the road's surroundings, as a package keeps pictures of the land.
struct Raster {
  double x0, z0, cell;
  int width, height;

  Raster(const Road& road, double margin, double size) : cell(size) {
    const Extent extent = extentOf(road);
    // The corner snaps down to multiples of cell: with cell 8, a left edge at −203 gives x0 =
    // −208.
    x0 = std::floor((extent.left - margin) / cell) * cell,
    z0 = std::floor((extent.top - margin) / cell) * cell;
    width = static_cast<int>((extent.right + margin - x0) / cell) + 1;
    height = static_cast<int>((extent.bottom + margin - z0) / cell) + 1;
  }
  tools::SectionOptions entry(double shift) const {
    tools::SectionOptions options;
    options.entry = pv::Json::object().set("W", width).set("H", height).set("cell", cell);
    options.entry.set("x0", x0 + shift).set("z0", z0 + shift);
    return options;
  }
};

// Rounds to the nearest step, so 0.5 gives 128.
inline std::uint8_t toByte(float share) {
  return static_cast<std::uint8_t>(pv::clamp01(share) * 255 + 0.5f);
}

}  // namespace worldgen
