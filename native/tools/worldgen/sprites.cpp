#include "worldgen/sprites.h"

#include <algorithm>
#include <cmath>

#include "shared/trees.h"

namespace worldgen {
namespace {
float toLinear(float v) {
  return v <= 0.04045f ? v / 12.92f : std::pow((v + 0.055f) / 1.055f, 2.4f);
}
}  // namespace

Sprite::Sprite(const std::string& species) {
  constexpr int size = 512;
  tools::Random random(species.size() * 17 + static_cast<unsigned char>(species[0]));
  const bool conifer = species.starts_with("spruce") || species.starts_with("fir");
  wide_ = conifer ? 8.0f : 10.5f, high_ = conifer ? 16.0f : 12.5f;
  tools::Painter picture(static_cast<int>(size * wide_ / high_), size);
  const pv::float2 foot = {static_cast<float>(picture.width()) * 0.5f, size - 1.0f};
  const auto width = static_cast<float>(picture.width());
  if (conifer) {
    trees::Conifer tree;
    tree.height = size - 6, tree.width = width * 0.92f;
    if (species[0] == 'f') tree.droop = 0.16f, tree.light = {0.225f, 0.335f, 0.240f};
    trees::paintConifer(picture, foot, tree, random);
  } else {
    trees::Broadleaf tree = species.starts_with("pine") ? trees::pine() : trees::Broadleaf();
    tree.height = size - 6, tree.crownWidth = width * 0.94f;
    if (species == "golden") tree.dark = {0.235f, 0.165f, 0.050f}, tree.light = {0.725f, 0.560f, 0.190f};
    if (species.starts_with("birch")) tree.light = {0.500f, 0.565f, 0.260f}, tree.airy = 0.4f;
    if (species.starts_with("clump")) tree.crownFrom = 0;
    if (species.find("-03") != std::string::npos) tree.light = {0.350f, 0.475f, 0.205f};
    trees::paintBroadleaf(picture, foot, tree, random);
  }
  Level level = {picture.width(), picture.height(), {}};
  for (int y = 0; y < level.height; ++y) {
    for (int x = 0; x < level.width; ++x) {
      const pv::float4 p = picture.at(x, y);
      level.pixels.push_back({toLinear(p.x) * p.w, toLinear(p.y) * p.w, toLinear(p.z) * p.w, p.w});
    }
  }
  levels_.push_back(std::move(level));
  while (levels_.back().height > 2 && levels_.back().width > 2) {
    const Level& fine = levels_.back();
    Level half = {fine.width / 2, fine.height / 2, {}};
    for (int y = 0; y < half.height; ++y) {
      for (int x = 0; x < half.width; ++x) {
        const auto at = [&](int i, int j) {
          return fine.pixels[static_cast<std::size_t>((2 * y + j) * fine.width + 2 * x + i)];
        };
        half.pixels.push_back((at(0, 0) + at(1, 0) + at(0, 1) + at(1, 1)) * 0.25f);
      }
    }
    levels_.push_back(std::move(half));
  }
}

pv::float4 Sprite::at(float u, float v, float pixels) const {
  std::size_t level = 0;
  while (level + 1 < levels_.size() && static_cast<float>(levels_[level + 1].height) >= pixels) ++level;
  const Level& from = levels_[level];
  const int x = std::clamp(static_cast<int>(u * static_cast<float>(from.width)), 0, from.width - 1);
  const int y = std::clamp(static_cast<int>((1 - v) * static_cast<float>(from.height)), 0, from.height - 1);
  return from.pixels[static_cast<std::size_t>(y * from.width + x)];
}

}  // namespace worldgen
