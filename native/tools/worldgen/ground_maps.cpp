/*
 * Paints the land from above, a pixel for each 16 m raster cell. The land is asked for ground,
 * normal and wood at the cell's centre, coverAt turns these into a colour and shares, and the
 * bytes go into the pack with the raster's entry. Rows run in parallel without a lock because each
 * writes only its own pixels.
 */
#include "worldgen/ground_maps.h"

#include <algorithm>
#include <cmath>

#include "pv/base/parallel.h"
#include "worldgen/cover.h"
#include "worldgen/raster.h"

namespace worldgen {
namespace {
float toSrgb(float v) {
  return v < 0.0031308f ? 12.92f * v : 1.055f * std::pow(v, 1 / 2.4f) - 0.055f;
}
}  // namespace

void addGroundMap(const Preset& preset, const Land& land, tools::PackWriter& pack) {
  const Raster raster(preset.road, std::min(2000.0, preset.farLand), 16);
  std::vector<std::uint8_t> pixels(static_cast<std::size_t>(raster.width * raster.height * 4));
  pv::parallelFor(raster.height, [&](int j) {
    for (int i = 0; i < raster.width; ++i) {
      const double x = raster.x0 + (i + 0.5) * raster.cell, z = raster.z0 + (j + 0.5) * raster.cell;
      const Ground ground = land.at(x, z);
      const pv::float3 n = land.normal(x, z, 8);
      const float wood = land.wood(x, z);
      const Cover cover = coverAt(land, x, z, ground, std::hypot(n.x, n.z) / n.y, wood);
      std::uint8_t* pixel = &pixels[static_cast<std::size_t>((j * raster.width + i) * 4)];
      pixel[0] = toByte(toSrgb(cover.colour.x)), pixel[1] = toByte(toSrgb(cover.colour.y));
      pixel[2] = toByte(toSrgb(cover.colour.z));
      // Alpha is the wood weighted by the first cover share, and zero within 15 m of a road.
      pixel[3] = toByte(wood * cover.shares[0] * (ground.road.distance > 15 ? 1.0f : 0.0f));
    }
  });
  pack.add("art/ground", pixels, raster.entry(preset.shift));
}

}  // namespace worldgen
