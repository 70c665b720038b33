// Woods as they are seen from far away: a treeline from the side and crowns from above.
#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "pv/base/file.h"
#include "shared/tiling.h"
#include "shared/trees.h"

namespace {
using pv::float2;
using pv::float3;

void makeTreeline(const std::string& file) {
  tools::Painter picture(1024, 128);
  tools::Random random(71);
  constexpr int count = 300;
  for (int i = 0; i < count; ++i) {
    const float back = 1 - static_cast<float>(i) / count;
    const float x = 8 + 1008 * random.unit();
    const float wave = 0.66f + 0.34f * tools::fbm(x / 130.0, 0.5, 3, 5);
    const float size = 116 * wave * random.between(0.55f, 0.72f) * (1 + 0.42f * back);
    const float shade = 0.80f + 0.2f * (1 - back);
    const float2 foot = {std::clamp(x, size * 0.34f, 1024 - size * 0.34f), 127};
    if (random.chance(0.62f)) {
      trees::Conifer tree;
      tree.height = size, tree.width = size * 0.36f, tree.dark = tree.dark * shade,
      tree.light = tree.light * shade;
      trees::paintConifer(picture, foot, tree, random);
    } else {
      trees::Broadleaf tree;
      tree.height = size * 0.82f, tree.crownWidth = size * 0.62f, tree.crownFrom = 0, tree.leaf = 1.5f,
      tree.lobes = 14;
      tree.dark = tree.dark * shade, tree.light = tree.light * shade;
      trees::paintBroadleaf(picture, foot, tree, random);
    }
  }
  picture.savePng(file);
}

void makeCanopy(const std::string& file) {
  constexpr int size = 1024;
  tools::Painter picture(size, size, tools::Painter::Edges::Wrap);
  picture.fill({0.07f, 0.10f, 0.05f});
  tools::Random random(29);
  for (int i = 0; i < 1500; ++i) {
    const float2 centre = {random.unit() * size, random.unit() * size};
    const float radius = random.between(20, 38);
    const float3 light = pv::mix(float3{0.29f, 0.39f, 0.17f}, float3{0.41f, 0.45f, 0.19f}, random.unit());
    for (int leaf = 0; leaf < 130; ++leaf) {
      const float rise = static_cast<float>(leaf) / 130, turn = random.unit() * 6.2831853f;
      const float2 way = {std::cos(turn), std::sin(turn)};
      const float2 at = centre + way * radius * std::sqrt(1 - rise * rise) * random.between(0.55f, 1.0f);
      const float lit =
          0.22f + 0.62f * rise - 0.22f * (way.x + way.y) * (1 - rise) + random.between(-0.1f, 0.1f);
      picture.leaf(at, random.between(2.5f, 4.5f), random.between(1.5f, 2.5f), turn,
                   pv::mix(float3{0.07f, 0.10f, 0.05f}, light, pv::clamp01(lit)));
    }
  }
  tools::evenOut(picture);
  picture.saveJpeg(file, 88);
}
}  // namespace

void makeFarPictures(const std::string& folder) {
  makeTreeline(pv::joinPath(folder, "textures/midground/ridge-a.png"));
  makeCanopy(pv::joinPath(folder, "textures/scenic/canopy_tile_1k.jpg"));
}
