// What worlds are painted with whose land follows rules: tiles that only bring grain, since colours come from
// the world, and one sheet with all plants.
#include <cmath>
#include <functional>
#include <string>
#include <vector>

#include "make_assets/herbs.h"
#include "pv/base/file.h"
#include "pv/base/parallel.h"
#include "shared/tiling.h"
#include "shared/trees.h"

namespace {
using pv::float2;
using pv::float3;
using tools::Painter;
using tools::Random;

using Relief = std::vector<float>;

Relief reliefOf(int size, const std::function<float(double, double)>& height) {
  Relief relief;
  for (int i = 0; i < size * size; ++i)
    relief.push_back(height(static_cast<double>(i % size) / size, static_cast<double>(i / size) / size));
  return relief;
}

// Shaders measure a tile against its mean.
void settle(Relief& relief, float mean, float contrast) {
  double sum = 0, squares = 0;
  for (const float v : relief) sum += v, squares += static_cast<double>(v) * v;
  const auto count = static_cast<double>(relief.size());
  const auto middle = static_cast<float>(sum / count);
  const auto spread = static_cast<float>(std::sqrt(squares / count - (sum / count) * (sum / count)));
  for (float& v : relief) v = mean + (v - middle) * contrast / spread;
}

void saveGrey(const Relief& relief, int size, const std::string& file) {
  Painter picture(size, size);
  for (int i = 0; i < size * size; ++i) {
    const float v = pv::clamp01(relief[static_cast<std::size_t>(i)]);
    picture.blend(i % size, i / size, {v, v, v}, 1);
  }
  picture.savePng(file);
}

// Blades in all directions over darker hollows.
void makeMeadow(const std::string& folder) {
  constexpr int size = 512;
  Painter picture(size, size, Painter::Edges::Wrap);
  picture.fill({0.22f, 0.22f, 0.22f});
  Random random(160);
  constexpr int blades = 21000;
  for (int i = 0; i < blades; ++i) {
    const float2 from = {random.unit() * size, random.unit() * size};
    const float turn = random.unit() * 6.2831853f, reach = random.between(5, 15);
    const float light = 0.30f + 0.36f * static_cast<float>(i) / blades + random.between(-0.12f, 0.12f);
    const float3 colour = {light, light, light};
    picture.stroke(from, from + float2{std::cos(turn), std::sin(turn)} * reach, 1.1f, 0.6f, colour * 0.75f,
                   colour * 1.1f);
  }
  Relief relief;
  for (int i = 0; i < size * size; ++i) {
    const double u = static_cast<double>(i % size) / size, v = static_cast<double>(i / size) / size;
    relief.push_back(picture.at(i % size, i / size).x * (0.65f + 0.7f * tools::fbm(u * 9, v * 9, 3, 161, 9)));
  }
  settle(relief, 0.42f, 0.12f);
  saveGrey(relief, size, folder + "grass.png");
}

// A wall of rock as it looks in light from above: ledges, blocks and clefts. Up is down the picture, as shaders read it.
void makeRockFace(const std::string& folder) {
  constexpr int size = 1024;
  const Relief wall = reliefOf(size, [](double u, double v) {
    // Bent, or the noise's own lattice would be a wall of bricks.
    const double bend = 0.24 * tools::fbm(u * 3, v * 3, 4, 170, 3), tilt = v + bend;
    const float layers = tools::valueNoise(u * 6, tilt * 24, 171, 6),
                thin = tools::fbm(u * 8, tilt * 72, 2, 172, 8);
    const float blocks = tools::ridges((u + bend) * 9, (v - bend) * 9, 4, 173, 9),
                clefts = tools::ridges((u + 0.7 * bend) * 8, tilt * 4, 4, 174, 4);
    return 0.8f * layers + 0.14f * thin + 1.3f * (1 - blocks) + 1.7f * (1 - clefts * clefts) +
           0.8f * tools::fbm(u * 24, v * 24, 5, 175, 24);
  });
  const auto at = [&](int x, int y) {
    return wall[static_cast<std::size_t>((y + size) % size * size + (x + size) % size)];
  };
  Relief light(wall.size());
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      float sum = 0;
      // Large forms count as much as small ones.
      for (const int step : {1, 3, 9}) {
        const float up = at(x, y - step) - at(x, y + step), aside = at(x - step, y) - at(x + step, y);
        sum += std::clamp((up + 0.5f * aside) / std::sqrt(static_cast<float>(step)), -0.5f, 0.5f);
      }
      light[static_cast<std::size_t>(y * size + x)] = sum + 0.10f * at(x, y);
    }
  }
  settle(light, 0.50f, 0.15f);
  saveGrey(light, size, folder + "rock.png");
}

// Red: the grain of asphalt. Green and blue: how it rises along and across the road, around 0.502.
void makeAggregate(const std::string& folder) {
  constexpr int size = 1024, stones = 290;
  Relief relief = reliefOf(size, [](double u, double v) {
    float best = 0;
    const int cx = static_cast<int>(u * stones), cy = static_cast<int>(v * stones);
    for (int j = cy - 1; j <= cy + 1; ++j) {
      for (int i = cx - 1; i <= cx + 1; ++i) {
        const int wi = (i + stones) % stones, wj = (j + stones) % stones;
        const double dx = u * stones - i - 0.2 - 0.6 * tools::hashUnit(wi, wj, 180),
                     dy = v * stones - j - 0.2 - 0.6 * tools::hashUnit(wi, wj, 181);
        const float size2 = 0.35f + 0.45f * tools::hashUnit(wi, wj, 182);
        const float dome = 1 - static_cast<float>(dx * dx + dy * dy) / (size2 * size2);
        best = std::max(best, dome * (0.45f + 0.55f * tools::hashUnit(wi, wj, 183)));
      }
    }
    return best + 0.25f * tools::fbm(u * 64, v * 64, 3, 184, 64);
  });
  settle(relief, 0.45f, 0.14f);
  const auto at = [&](int x, int y) {
    return relief[static_cast<std::size_t>((y + size) % size * size + (x + size) % size)];
  };
  Painter picture(size, size);
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      const float along = at(x, y + 1) - at(x, y - 1), across = at(x + 1, y) - at(x - 1, y);
      picture.blend(
          x, y,
          {pv::clamp01(at(x, y)), pv::clamp01(0.502f + 0.9f * along), pv::clamp01(0.502f + 0.9f * across)},
          1);
    }
  }
  picture.savePng(folder + "stone.png");
}

// --- the sheet of plants, in six columns; worldgen knows who stands where ---

constexpr int columns = 6, columnWidth = 512, sheetHeight = 2048;

struct Cell {
  int column, top, height;
  std::function<void(Painter&, Random&)> paint;
};

float2 footOf(const Painter& picture) {
  return {static_cast<float>(picture.width()) / 2, static_cast<float>(picture.height()) - 10.0f};
}

// crownWidth: share of the picture's.
std::function<void(Painter&, Random&)> crowned(trees::Broadleaf tree) {
  return [=](Painter& picture, Random& random) {
    trees::Broadleaf sized = tree;
    sized.height = static_cast<float>(picture.height()) * (tree.needles ? 0.93f : 0.96f);
    sized.crownWidth = static_cast<float>(picture.width()) * tree.crownWidth;
    trees::paintBroadleaf(picture, footOf(picture), sized, random);
  };
}

// Tender needles on level boughs, with sky between them.
trees::Broadleaf larch(float width, float airy) {
  trees::Broadleaf tree;
  tree.crownWidth = width, tree.crownFrom = 0.12f, tree.trunkWidth = 0.013f;
  tree.widest = 0.08f, tree.round = 0.62f, tree.leader = 0.97f, tree.boughHeight = 0.30f;
  tree.airy = airy, tree.lobes = 66, tree.leaf = 1.8f, tree.hang = 0.7f, tree.needles = true;
  tree.bark = {0.42f, 0.33f, 0.27f};
  tree.dark = {0.130f, 0.165f, 0.080f}, tree.light = {0.470f, 0.545f, 0.290f};
  return tree;
}

// Dense and dark: it stands alone, higher up than all others.
trees::Broadleaf stonePine() {
  trees::Broadleaf tree;
  tree.crownWidth = 0.88f, tree.crownFrom = 0.10f, tree.trunkWidth = 0.020f;
  tree.widest = 0.38f, tree.round = 2.4f, tree.leader = 0.85f, tree.boughHeight = 0.55f;
  tree.airy = 0.45f, tree.lobes = 64, tree.leaf = 2.0f, tree.needles = true;
  tree.bark = {0.40f, 0.33f, 0.28f};
  tree.dark = {0.080f, 0.115f, 0.075f}, tree.light = {0.360f, 0.450f, 0.290f};
  return tree;
}

trees::Broadleaf birch() {
  trees::Broadleaf tree;
  tree.crownWidth = 0.86f, tree.crownFrom = 0.18f, tree.trunkWidth = 0.012f;
  tree.widest = 0.36f, tree.round = 1.7f, tree.leader = 0.92f, tree.hang = 0.8f;
  tree.airy = 0.5f, tree.leaf = 3;
  tree.bark = {0.74f, 0.72f, 0.68f}, tree.whiteBark = true;
  tree.dark = {0.120f, 0.160f, 0.070f}, tree.light = {0.460f, 0.530f, 0.250f};
  return tree;
}

std::function<void(Painter&, Random&)> conifer(float3 dark, float3 light, float width, float droop,
                                               float from) {
  return [=](Painter& picture, Random& random) {
    trees::Conifer tree;
    tree.height = static_cast<float>(picture.height()) - 30;
    tree.width = static_cast<float>(picture.width()) * width;
    tree.droop = droop, tree.crownFrom = from;
    tree.dark = dark, tree.light = light;
    trees::paintConifer(picture, footOf(picture), tree, random);
  };
}

// A larch's crown ends in a shoot like any conifer's.
std::function<void(Painter&, Random&)> withTip(trees::Broadleaf tree) {
  return [=](Painter& picture, Random& random) {
    const auto height = static_cast<float>(picture.height());
    trees::Conifer tip;
    tip.height = height * 0.27f, tip.width = static_cast<float>(picture.width()) * tree.crownWidth * 0.48f;
    tip.crownFrom = 0, tip.narrow = 1.0f, tip.droop = 0.3f;
    tip.dark = pv::mix(tree.dark, tree.light, 0.25f), tip.light = tree.light * 1.1f;
    trees::paintConifer(picture, footOf(picture) - float2{0, height * 0.71f}, tip, random);
    crowned(tree)(picture, random);
  };
}

// Mountain pine: stems that lie and rise again, one beside the other.
void paintDwarfPine(Painter& picture, Random& random) {
  const auto width = static_cast<float>(picture.width()), height = static_cast<float>(picture.height());
  constexpr int stems = 11;
  for (int i = 0; i < stems; ++i) {
    const float front = static_cast<float>(i) / (stems - 1),
                side = static_cast<float>(i * 4 % stems) / (stems - 1) * 2 - 1;
    trees::Broadleaf tree;
    tree.height = height * (0.94f - 0.42f * side * side) * (1 - 0.35f * front) * random.between(0.8f, 1.0f);
    tree.crownWidth = width * random.between(0.20f, 0.30f), tree.crownFrom = -0.04f;
    tree.trunkWidth = 0.014f, tree.lobes = 22, tree.leaf = 1.9f, tree.boughHeight = 1.3f;
    tree.needles = true, tree.leader = 0.6f, tree.airy = 0.7f;
    tree.dark = {0.085f, 0.115f, 0.060f}, tree.light = {0.370f, 0.460f, 0.240f};
    trees::paintBroadleaf(picture, {width * (0.5f + 0.34f * side), height - 8}, tree, random);
  }
}

// A cushion of small leaves in several heads, with what blooms on it.
std::function<void(Painter&, Random&)> cushion(float3 dark, float3 light, float leaf, int flowers,
                                               float3 petal) {
  return [=](Painter& picture, Random& random) {
    const auto width = static_cast<float>(picture.width()), height = static_cast<float>(picture.height());
    constexpr int heads = 15, leaves = 620;
    for (int head = 0; head < heads; ++head) {
      const float front = static_cast<float>(head) / (heads - 1),
                  side = static_cast<float>(head * 7 % heads) / (heads - 1) * 2 - 1;
      const float half = width * random.between(0.08f, 0.15f), tall = height * (0.86f - 0.45f * side * side) *
                                                                      (1 - 0.5f * front) *
                                                                      random.between(0.7f, 1.0f);
      const float2 foot = {width * (0.5f + 0.36f * side), height * (0.90f + 0.07f * front)};
      const float tone = random.between(0.85f, 1.1f);
      for (int i = 0; i < leaves; ++i) {
        // From the shade within to the leaves on top.
        const float out = std::sqrt(static_cast<float>(i) / leaves), turn = random.unit() * 3.14159265f;
        const float2 at = foot + float2{std::cos(turn) * half * out, -std::sin(turn) * tall * out};
        const float lit = pv::clamp01(0.15f + 0.75f * out * std::sin(turn) - 0.20f * std::cos(turn) +
                                      random.between(-0.18f, 0.18f));
        picture.leaf(at, leaf * random.between(0.8f, 1.5f), leaf * 0.5f, random.between(-2.2f, -0.9f),
                     pv::mix(dark * 0.7f, light, lit) * tone);
      }
      for (int i = 0; i < flowers; ++i) {
        const float turn = random.between(0.4f, 2.7f), out = random.between(0.55f, 1.0f);
        const float2 at = foot + float2{std::cos(turn) * half * out, -std::sin(turn) * tall * out};
        for (int k = 0; k < 5; ++k)
          picture.disc(at + float2{random.between(-1, 1), random.between(-0.8f, 0.8f)} * leaf, leaf * 0.55f,
                       petal * random.between(0.75f, 1.05f));
      }
    }
  };
}

std::function<void(Painter&, Random&)> tuft(int blades, float dry, int flowers, float3 petal) {
  return [=](Painter& picture, Random& random) {
    herbs::Tuft kind;
    kind.blades = blades, kind.dry = dry, kind.flowers = flowers, kind.petal = petal;
    if (flowers > 0) kind.height = 0.66f;
    herbs::paintTuft(picture, kind, random);
  };
}

// Grass that closes the ground: higher tufts in a low lawn.
void paintSward(Painter& picture, Random& random) {
  herbs::Tuft lawn;
  lawn.blades = 520, lawn.height = 0.60f, lawn.dry = 0.15f, lawn.spread = 0.47f;
  herbs::paintTuft(picture, lawn, random);
  herbs::Tuft grass;
  grass.blades = 480, grass.height = 0.92f, grass.dry = 0.2f;
  herbs::paintSward(picture, grass, random);
}

// The same with what blooms in it.
std::function<void(Painter&, Random&)> blossoms(float3 petal, float3 other, int number) {
  return [=](Painter& picture, Random& random) {
    paintSward(picture, random);
    const auto width = static_cast<float>(picture.width()), height = static_cast<float>(picture.height());
    for (int i = 0; i < number; ++i) {
      const float side = random.between(-0.8f, 0.8f);
      const float2 head = {width * (0.5f + 0.42f * side),
                           height * (0.95f - random.between(0.45f, 0.85f) * (1 - 0.6f * side * side))};
      const float size = height * random.between(0.018f, 0.028f);
      picture.leaf(head, size * 1.25f, size * 0.8f, 0, (i % 3 ? petal : other) * random.between(0.85f, 1.0f));
    }
  };
}

void makePlantSheet(const std::string& folder) {
  constexpr float3 white = {0.93f, 0.92f, 0.87f}, yellow = {0.93f, 0.76f, 0.14f},
                   violet = {0.62f, 0.42f, 0.80f}, blue = {0.20f, 0.26f, 0.78f}, rose = {0.86f, 0.24f, 0.40f};
  const std::vector<Cell> cells = {
      {0, 0, 1024, withTip(larch(0.90f, 0.60f))},
      {1, 0, 1024, withTip(larch(0.76f, 0.85f))},
      {2, 0, 1024, conifer({0.080f, 0.112f, 0.070f}, {0.340f, 0.415f, 0.250f}, 0.92f, 0.32f, 0.05f)},
      {3, 0, 1024, conifer({0.085f, 0.120f, 0.070f}, {0.370f, 0.440f, 0.250f}, 0.70f, 0.24f, 0.08f)},
      {4, 0, 1024, crowned(stonePine())},
      {5, 0, 1024, crowned(birch())},
      {0, 1024, 256, paintSward},
      {1, 1024, 256, blossoms(yellow, violet, 17)},
      {2, 1024, 256, blossoms(white, yellow, 22)},
      {3, 1024, 256, blossoms(blue, blue, 16)},
      {4, 1024, 256, cushion({0.10f, 0.15f, 0.07f}, {0.33f, 0.44f, 0.20f}, 5, 9, rose)},
      {5, 1024, 256, cushion({0.09f, 0.13f, 0.09f}, {0.34f, 0.43f, 0.29f}, 4, 0, {})},
      {0, 1280, 256, paintDwarfPine},
      {1, 1536, 512, tuft(150, 0.12f, 0, {})},
      {2, 1536, 512, tuft(120, 0.75f, 0, {})},
      {3, 1536, 512, tuft(80, 0.1f, 15, white)}};
  std::vector<Painter> pictures;
  for (const Cell& cell : cells) pictures.emplace_back(columnWidth, cell.height);
  pv::parallelFor(static_cast<int>(cells.size()), [&](int i) {
    const auto at = static_cast<std::size_t>(i);
    Random random(static_cast<std::uint64_t>(190 + i));
    cells[at].paint(pictures[at], random);
  });
  Painter sheet(columns * columnWidth, sheetHeight);
  for (std::size_t i = 0; i < cells.size(); ++i) {
    const int left = cells[i].column * columnWidth, top = cells[i].top;
    for (int y = 0; y < cells[i].height; ++y) {
      for (int x = 0; x < columnWidth; ++x) {
        const pv::float4 p = pictures[i].at(x, y);
        // Painted as a display shows colours; the shader squares them.
        const auto stored = [](float v) { return std::pow(std::max(v, 0.0f), 1.1f); };
        if (p.w > 0) sheet.blend(left + x, top + y, {stored(p.x), stored(p.y), stored(p.z)}, p.w);
      }
    }
  }
  sheet.savePng(folder + "plants.png");
}
}  // namespace

void makeEnvironment(const std::string& folder) {
  const std::string to = pv::joinPath(folder, "textures/env/");
  void (*const parts[])(const std::string&) = {makePlantSheet, makeRockFace, makeAggregate, makeMeadow};
  pv::parallelFor(static_cast<int>(std::size(parts)), [&](int i) { parts[i](to); });
}
