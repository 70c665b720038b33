#include "worldgen/ground_maps.h"

#include <algorithm>
#include <cmath>

#include "pv/base/parallel.h"
#include "worldgen/cover.h"

namespace worldgen {
namespace {
// A raster over the road's surroundings.
struct Raster {
  double x0, z0, cell;
  int width, height;

  Raster(const Road& road, double margin, double size) : cell(size) {
    const Extent extent = extentOf(road);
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

std::uint8_t toByte(float v) {
  return static_cast<std::uint8_t>(pv::clamp01(v) * 255 + 0.5f);
}
float toSrgb(float v) {
  return v < 0.0031308f ? 12.92f * v : 1.055f * std::pow(v, 1 / 2.4f) - 0.055f;
}
}  // namespace

void addForestField(const Preset& preset, const std::vector<PlanRow>& trees, tools::PackWriter& pack) {
  const Raster raster(preset.road, 240, 4);
  std::vector<float> open(static_cast<std::size_t>(raster.width * raster.height), 1), tall(open.size());
  for (const PlanRow& tree : trees) {
    // A crown of some 5 m hides the sky around it, most of all under it.
    const float crown = 5.2f * tree.scale, high = 12.5f * tree.scale;
    const double cx = (tree.x - raster.x0) / raster.cell, cz = (tree.z - raster.z0) / raster.cell;
    const int reach = 2;
    for (int j = static_cast<int>(cz) - reach; j <= static_cast<int>(cz) + reach; ++j) {
      for (int i = static_cast<int>(cx) - reach; i <= static_cast<int>(cx) + reach; ++i) {
        if (i < 0 || j < 0 || i >= raster.width || j >= raster.height) continue;
        const auto away = static_cast<float>(std::hypot(i + 0.5 - cx, j + 0.5 - cz) * raster.cell);
        const float cover = 0.8f * pv::smoothstep01(1.25f - away / (crown * 1.5f));
        const auto at = static_cast<std::size_t>(j * raster.width + i);
        open[at] *= 1 - cover;
        if (cover > 0.1f) tall[at] = std::max(tall[at], high);
      }
    }
  }
  std::vector<std::uint8_t> pixels;
  pixels.reserve(open.size() * 4);
  for (std::size_t i = 0; i < open.size(); ++i) {
    const float cover = 1 - open[i];
    pixels.insert(pixels.end(), {toByte(cover * 0.85f), toByte(cover), 0, toByte(tall[i] / 60)});
  }
  pack.add("forest/field", pixels, raster.entry(preset.shift));
}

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
      pixel[3] = toByte(wood * cover.shares[0] * (ground.road.distance > 15 ? 1.0f : 0.0f));
    }
  });
  pack.add("art/ground", pixels, raster.entry(preset.shift));
}

}  // namespace worldgen
