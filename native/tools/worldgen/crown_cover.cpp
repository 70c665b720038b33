#include "worldgen/crown_cover.h"

#include <algorithm>
#include <cmath>

namespace worldgen {

CrownCover::CrownCover(const Road& road, const std::vector<PlanRow>& trees)
    : raster_(road, 240, 4),
      open_(static_cast<std::size_t>(raster_.width * raster_.height), 1),
      height_(open_.size()) {
  for (const PlanRow& tree : trees) {
    // A crown of some 5 m hides the sky around it, most of all under it.
    const float crown = 5.2f * tree.scale, high = 12.5f * tree.scale;
    const double cx = (tree.x - raster_.x0) / raster_.cell, cz = (tree.z - raster_.z0) / raster_.cell;
    const int reach = 2;
    for (int j = static_cast<int>(cz) - reach; j <= static_cast<int>(cz) + reach; ++j) {
      for (int i = static_cast<int>(cx) - reach; i <= static_cast<int>(cx) + reach; ++i) {
        if (i < 0 || j < 0 || i >= raster_.width || j >= raster_.height) continue;
        const auto away = static_cast<float>(std::hypot(i + 0.5 - cx, j + 0.5 - cz) * raster_.cell);
        const float cover = 0.8f * pv::smoothstep01(1.25f - away / (crown * 1.5f));
        const auto at = static_cast<std::size_t>(j * raster_.width + i);
        open_[at] *= 1 - cover;
        if (cover > 0.1f) height_[at] = std::max(height_[at], high);
      }
    }
  }
}

float CrownCover::at(double x, double z) const {
  const int i = static_cast<int>(std::floor((x - raster_.x0) / raster_.cell)),
            j = static_cast<int>(std::floor((z - raster_.z0) / raster_.cell));
  if (i < 0 || j < 0 || i >= raster_.width || j >= raster_.height) return 0;
  return 1 - open_[static_cast<std::size_t>(j * raster_.width + i)];
}

void CrownCover::write(double shift, tools::PackWriter& pack) const {
  std::vector<std::uint8_t> pixels;
  pixels.reserve(open_.size() * 4);
  for (std::size_t i = 0; i < open_.size(); ++i) {
    const float cover = 1 - open_[i];
    pixels.insert(pixels.end(), {toByte(cover * 0.85f), toByte(cover), 0, toByte(height_[i] / 60)});
  }
  pack.add("forest/field", pixels, raster_.entry(shift));
}

}  // namespace worldgen
