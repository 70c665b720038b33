// What is seen from far away: woods as a treeline from the side and as crowns from above, and rock faces.
#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "pv/base/file.h"
#include "pv/base/parallel.h"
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

// 400 m of a mountain's side, u along it and v down. Repeats along both.
class Crags {
 public:
  static constexpr int size = 1024;

  Crags() : heights_(size * size) {
    pv::parallelFor(size, [&](int y) {
      for (int x = 0; x < size; ++x)
        heights_[index(x, y)] = heightAt(static_cast<double>(x) / size, static_cast<double>(y) / size);
    });
  }

  // How light a place is in a sun that stands towards (right, down) over the face, 0 to 1.
  float lightAt(int x, int y, float2 sunward) const {
    constexpr float rise = 0.75f;  // of the sun over the face, a pixel
    const float here = height(x, y);
    const float right = height(x + 1, y) - height(x - 1, y), down = height(x, y + 1) - height(x, y - 1);
    const float3 n = pv::normalize({-0.5f * right, -0.5f * down, 1});
    const float facing = std::max(pv::dot(n, pv::normalize({sunward.x, sunward.y, rise})), 0.0f);
    float open = 1;
    for (float way = 1.5f; way < 90; way *= 1.22f) {
      const float above = height(x + static_cast<int>(std::lround(sunward.x * way)),
                                 y + static_cast<int>(std::lround(sunward.y * way))) -
                          here - rise * way;
      open = std::min(open, 1 - pv::smoothstep01(above / (0.8f + 0.06f * way)));
    }
    return facing * open;
  }

  // How much of the sky is seen from there: little from a gully.
  float openAt(int x, int y) const {
    float open = 0;
    for (int way = 0; way < 8; ++way) {
      const float angle = 0.7853982f * static_cast<float>(way);
      float steepest = 0;
      for (const float far : {3.0f, 8.0f, 20.0f, 44.0f}) {
        const float above = height(x + static_cast<int>(std::lround(std::cos(angle) * far)),
                                   y + static_cast<int>(std::lround(std::sin(angle) * far))) -
                            height(x, y);
        steepest = std::max(steepest, above / far);
      }
      open += 1 / (1 + steepest * steepest);
    }
    return open / 8;
  }

 private:
  static std::size_t index(int x, int y) {
    return static_cast<std::size_t>((y & (size - 1)) * size + (x & (size - 1)));
  }
  float height(int x, int y) const { return heights_[index(x, y)]; }

  // Blocks with plane faces, each turned its own way.
  static float blocksAt(double u, double v, int across, int down, std::uint32_t seed) {
    const int cx = static_cast<int>(std::floor(u * across)), cy = static_cast<int>(std::floor(v * down));
    double nearest = 9;
    float high = 0;
    for (int j = cy - 1; j <= cy + 1; ++j) {
      for (int i = cx - 1; i <= cx + 1; ++i) {
        const int wi = (i + across) % across, wj = (j + down) % down;
        const auto own = [&](std::uint32_t k) { return tools::hashUnit(wi, wj, seed + k); };
        const double dx = u * across - i - own(0), dy = v * down - j - own(1), away = dx * dx + dy * dy;
        if (away >= nearest) continue;
        nearest = away;
        high = own(2) + 1.5f * (own(3) - 0.5f) * static_cast<float>(dx) +
               0.9f * (own(4) - 0.5f) * static_cast<float>(dy);
      }
    }
    return high;
  }

  // Pixels out of the face. Hard beds stand upright, with a ledge on each; gullies cut through them.
  static float heightAt(double u, double v) {
    const auto bend = [&](int cells, std::uint32_t seed) {
      return tools::fbm(u * cells, v * cells, 5, seed, cells) - 0.5;
    };
    const double bu = u + 0.10 * bend(4, 200), bv = v + 0.16 * bend(2, 201) + 0.02 * bend(16, 202);
    const auto beds = [&](int count, std::uint32_t seed) {
      const double at = -bv * count;
      const auto bed = static_cast<int>(std::floor(at));
      const auto up = static_cast<float>(at - bed);
      const int own = ((bed % count) + count) % count;
      const float edge = 0.55f + 0.35f * tools::hashUnit(own, 1, seed);
      const float strong = pv::smoothstep01((tools::fbm(u * 6, own + 0.5, 2, seed + 1, 6) - 0.3f) / 0.3f);
      return strong * (up < edge ? up / edge : (1 - up) / (1 - edge));
    };
    const float gullies = tools::ridges(bu * 4 + 0.5 * bend(2, 205), bv * 2, 5, 206, 2);
    return 60 * (1 - gullies) + 34 * beds(7, 210) + 9 * beds(26, 220) + 26 * blocksAt(bu, bv, 13, 7, 230) +
           11 * blocksAt(bu, bv, 37, 23, 240) + 4.5f * blocksAt(bu, bv, 97, 71, 250) +
           7 * tools::fbm(u * 64, v * 64, 3, 260, 64);
  }

  std::vector<float> heights_;
};

// The same face in the light from the left (red), from above (green) and from the right (blue): the program mixes them
// for the hour.
void makeCrags(const std::string& file) {
  constexpr int size = Crags::size;
  const Crags crags;
  std::vector<float3> lights(size * size);
  pv::parallelFor(size, [&](int y) {
    for (int x = 0; x < size; ++x) {
      const float sky = 0.32f * crags.openAt(x, y);
      const auto from = [&](float2 sunward) { return sky + crags.lightAt(x, y, sunward); };
      lights[static_cast<std::size_t>(y * size + x)] = {from({-0.9f, -0.43f}), from({0, -1}),
                                                        from({0.9f, -0.43f})};
    }
  });
  float3 mean;
  for (const float3& light : lights) mean += light * (1.0f / (size * size));
  const auto stored = [](float light, float usual) {
    return std::pow(pv::clamp01(0.4f * light / usual), 1 / 2.2f);
  };
  tools::Painter picture(size, size, tools::Painter::Edges::Wrap);
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      const float3 light = lights[static_cast<std::size_t>(y * size + x)];
      picture.blend(x, y, {stored(light.x, mean.x), stored(light.y, mean.y), stored(light.z, mean.z)}, 1);
    }
  }
  picture.saveJpeg(file, 90);
}

// 200 m of a wooded hillside from the front, the rows behind higher up. Red: how light a place is, green: how much it
// faces right, blue: a number for each tree, so that a wood can be thinned out tree by tree.
void makeHillsideWoods(const std::string& file) {
  constexpr int size = 512, layers = 12, trees = 220 * layers;
  tools::Painter picture(size, size, tools::Painter::Edges::Wrap);
  picture.fill({0.4f, 0.5f, 1});  // where no tree stands
  tools::Random random(91);
  for (int i = 0; i < trees; ++i) {
    // Those that stay in a thin wood are painted last, each layer from the back to the front: so they are whole.
    const int layer = i * layers / trees, footY = size * (i * layers % trees) / trees;
    const int footX = random.below(size);
    const bool conifer =
        random.chance(tools::fbm(footX / 128.0, footY / 128.0, 2, 93, 4) > 0.5f ? 0.9f : 0.2f);
    const float high = conifer ? random.between(30, 50) : random.between(22, 34),
                half = high * (conifer ? 0.17f : random.between(0.36f, 0.48f));
    const float own = 1 - (static_cast<float>(layer) + random.unit()) / layers,
                tone = random.between(0.78f, 1.0f) * (conifer ? 0.72f : 1);
    for (int y = 0; y < static_cast<int>(high); ++y) {
      const float up = (static_cast<float>(y) + 0.5f) / high;
      // Tiers of branches, or a round crown; neither has a straight outline.
      const float tier = up * 9 - std::floor(up * 9);
      const float shape = conifer ? (1 - up) * (1.15f - 0.35f * tier)
                                  : std::sqrt(std::max(1 - (2 * up - 1) * (2 * up - 1), 0.0f));
      for (int x = -static_cast<int>(half) - 1; x <= static_cast<int>(half) + 1; ++x) {
        const float leaf = tools::valueNoise((footX + x) / 3.0, (footY - y) / 3.0, 92);
        const float aside = static_cast<float>(x) / (half * std::max(shape, 0.01f) * (0.75f + 0.5f * leaf));
        if (std::abs(aside) > 1) continue;
        const float light = tone * (0.50f + 0.50f * up) * (0.62f + 0.6f * leaf) * (1 - 0.25f * aside * aside);
        picture.blend(((footX + x) % size + size) % size, ((footY - y) % size + size) % size,
                      {pv::clamp01(light), 0.5f + 0.45f * aside, own}, 1);
      }
    }
  }
  picture.savePng(file);
}
}  // namespace

void makeFarPictures(const std::string& folder) {
  makeTreeline(pv::joinPath(folder, "textures/midground/ridge-a.png"));
  makeCanopy(pv::joinPath(folder, "textures/scenic/canopy_tile_1k.jpg"));
  makeCrags(pv::joinPath(folder, "textures/terrain/crags.jpg"));
  makeHillsideWoods(pv::joinPath(folder, "textures/terrain/hillside_woods.png"));
}
