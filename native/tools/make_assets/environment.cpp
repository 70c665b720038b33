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

// Layers and clefts.
void makeRockFace(const std::string& folder) {
  constexpr int size = 1024;
  Relief relief = reliefOf(size, [](double u, double v) {
    const double bend = 0.09 * tools::fbm(u * 4, v * 4, 3, 170, 4);
    const float layers = tools::fbm(u * 5 + bend * 5, v * 5 + bend * 40, 3, 171, 5);
    const float clefts = tools::ridges(u * 7, v * 7, 4, 172, 7);
    return 0.5f * layers + 0.9f * tools::fbm(u * 12, v * 12, 6, 173, 12) - 0.55f * clefts * clefts;
  });
  settle(relief, 0.50f, 0.15f);
  saveGrey(relief, size, folder + "rock.png");
}

// Red: the grain of asphalt. Green and blue: how it rises along and across the road, around 0.502.
void makeAggregate(const std::string& folder) {
  constexpr int size = 1024, stones = 120;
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

// --- the sheet of plants, in four columns; worldgen knows who stands where ---

constexpr int sheetSize = 2048, columnWidth = 512;

struct Cell {
  int column, top, height;
  std::function<void(Painter&, Random&)> paint;
};

float2 footOf(const Painter& picture) {
  return {static_cast<float>(picture.width()) / 2, static_cast<float>(picture.height()) - 10.0f};
}

std::function<void(Painter&, Random&)> broadleaf(float3 dark, float3 light, float airy, int lobes) {
  return [=](Painter& picture, Random& random) {
    trees::Broadleaf tree;
    tree.height = static_cast<float>(picture.height()) - 40;
    tree.crownWidth = static_cast<float>(picture.width()) * 0.92f;
    tree.crownFrom = 0.14f, tree.trunkWidth = 0.011f;
    tree.leaf = 3.6f, tree.airy = airy, tree.lobes = lobes;
    tree.dark = dark, tree.light = light;
    trees::paintBroadleaf(picture, footOf(picture), tree, random);
  };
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

void paintShrub(Painter& picture, Random& random) {
  const auto width = static_cast<float>(picture.width()), height = static_cast<float>(picture.height());
  const float places[] = {0.32f, 0.68f, 0.50f, 0.22f, 0.79f}, sizes[] = {0.80f, 0.74f, 0.92f, 0.50f, 0.46f};
  for (int i = 0; i < 5; ++i) {
    trees::Broadleaf tree;
    tree.height = height * sizes[i], tree.crownWidth = width * (i < 3 ? 0.56f : 0.38f);
    tree.crownFrom = -0.05f, tree.trunkWidth = 0.012f, tree.lobes = 30, tree.leaf = 3;
    trees::paintBroadleaf(picture, {width * places[i], height - 10}, tree, random);
  }
}

std::function<void(Painter&, Random&)> tuft(int blades, float dry, int flowers, float3 petal) {
  return [=](Painter& picture, Random& random) {
    herbs::Tuft kind;
    kind.blades = blades, kind.dry = dry, kind.flowers = flowers, kind.petal = petal;
    if (flowers > 0) kind.height = 0.66f;
    herbs::paintTuft(picture, kind, random);
  };
}

// Low grass that closes the ground from one tuft to the next.
void paintSward(Painter& picture, Random& random) {
  herbs::Tuft grass;
  grass.blades = 480, grass.height = 0.92f, grass.dry = 0.2f;
  herbs::paintSward(picture, grass, random);
}

// The same with what blooms in it.
void paintBlossoms(Painter& picture, Random& random) {
  paintSward(picture, random);
  const auto width = static_cast<float>(picture.width()), height = static_cast<float>(picture.height());
  constexpr float3 petals[] = {{0.93f, 0.76f, 0.14f}, {0.93f, 0.76f, 0.14f}, {0.62f, 0.42f, 0.80f}};
  for (int i = 0; i < 17; ++i) {
    const float side = random.between(-0.8f, 0.8f);
    const float2 head = {width * (0.5f + 0.42f * side),
                         height * (0.95f - random.between(0.45f, 0.85f) * (1 - 0.6f * side * side))};
    const float size = height * random.between(0.018f, 0.028f);
    picture.leaf(head, size * 1.25f, size * 0.8f, 0, petals[i % 3] * random.between(0.85f, 1.0f));
  }
}

void makePlantSheet(const std::string& folder) {
  const std::vector<Cell> cells = {
      {0, 0, 1024, broadleaf({0.120f, 0.155f, 0.070f}, {0.470f, 0.530f, 0.245f}, 0.1f, 64)},
      {1, 0, 1024, broadleaf({0.105f, 0.150f, 0.070f}, {0.420f, 0.510f, 0.240f}, 0.3f, 54)},
      {2, 0, 1024, conifer({0.080f, 0.112f, 0.070f}, {0.340f, 0.415f, 0.250f}, 0.92f, 0.32f, 0.05f)},
      {3, 0, 1024, conifer({0.120f, 0.150f, 0.065f}, {0.470f, 0.530f, 0.250f}, 0.84f, 0.22f, 0.08f)},
      {0, 1024, 256, paintSward},
      {1, 1024, 256, paintBlossoms},
      {0, 1536, 512, paintShrub},
      {1, 1536, 512, tuft(150, 0.12f, 0, {})},
      {2, 1536, 512, tuft(120, 0.75f, 0, {})},
      {3, 1536, 512, tuft(80, 0.1f, 15, {0.93f, 0.92f, 0.87f})}};
  std::vector<Painter> pictures;
  for (const Cell& cell : cells) pictures.emplace_back(columnWidth, cell.height);
  pv::parallelFor(static_cast<int>(cells.size()), [&](int i) {
    const auto at = static_cast<std::size_t>(i);
    Random random(static_cast<std::uint64_t>(190 + i));
    cells[at].paint(pictures[at], random);
  });
  Painter sheet(sheetSize, sheetSize);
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
