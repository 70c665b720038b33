// What worlds are painted with whose land follows rules: tiles that only bring grain, since colours come from
// the world. Their plants are in plant_sheet.cpp.
#include <cmath>
#include <functional>
#include <string>
#include <vector>

#include "pv/base/file.h"
#include "pv/base/parallel.h"
#include "shared/noise.h"
#include "shared/painter.h"

namespace {
using pv::float2;
using pv::float3;
using tools::Painter;
using tools::Random;

using Relief = std::vector<float>;

// Samples lie at i / size, so u and v never reach 1: a height that repeats after 1 gives a tile
// without a doubled row or column at its seam.
Relief reliefOf(int size, const std::function<float(double, double)>& height) {
  Relief relief;
  for (int i = 0; i < size * size; ++i)
    relief.push_back(height(static_cast<double>(i % size) / size, static_cast<double>(i / size) / size));
  return relief;
}

// Shaders measure a tile against its mean.
void settle(Relief& relief, float mean, float contrast) {
  // Kept in double, as a tile of 1024 by 1024 adds up a million values and a float sum would lose
  // the small ones.
  double sum = 0, squares = 0;
  for (const float v : relief) sum += v, squares += static_cast<double>(v) * v;
  const auto count = static_cast<double>(relief.size());
  const auto middle = static_cast<float>(sum / count);
  const auto spread = static_cast<float>(std::sqrt(squares / count - (sum / count) * (sum / count)));
  // Spread is the standard deviation, so a value one spread above the middle lands on mean +
  // contrast, 0.42 + 0.12 = 0.54 for grass. The relief must vary, since spread divides.
  for (float& v : relief) v = mean + (v - middle) * contrast / spread;
}

void saveGrey(const Relief& relief, int size, const std::string& file) {
  Painter picture(size, size);
  for (int i = 0; i < size * size; ++i) {
    // settle sets no limits, so the tails are cut here: for rock, with 0.50 and 0.15, whatever
    // lies more than 3.3 spreads from the mean.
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
    // Blades painted later lie on top and are lighter, rising from 0.30 towards 0.66 before the
    // random part.
    const float light = 0.30f + 0.36f * static_cast<float>(i) / blades + random.between(-0.12f, 0.12f);
    const float3 colour = {light, light, light};
    picture.stroke(from, from + float2{std::cos(turn), std::sin(turn)} * reach, 1.1f, 0.6f, colour * 0.75f,
                   colour * 1.1f);
  }
  Relief relief;
  for (int i = 0; i < size * size; ++i) {
    const double u = static_cast<double>(i % size) / size, v = static_cast<double>(i / size) / size;
    // Everything painted is grey, so red alone will do. The noise adds broad patches of light and
    // shade.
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
    // Factors on u and v are whole multiples of the noise's last argument, its period (24 and 6
    // here), so that opposite edges meet. Change them together.
    const float layers = tools::valueNoise(u * 6, tilt * 24, 171, 6),
                thin = tools::fbm(u * 8, tilt * 72, 2, 172, 8);
    const float blocks = tools::ridges((u + bend) * 9, (v - bend) * 9, 4, 173, 9),
                clefts = tools::ridges((u + 0.7 * bend) * 8, tilt * 4, 4, 174, 4);
    // Squaring keeps clefts narrow: a ridge value of 0.5 still leaves 0.75 of the height, and only
    // values near 1 cut deep.
    return 0.8f * layers + 0.14f * thin + 1.3f * (1 - blocks) + 1.7f * (1 - clefts * clefts) +
           0.8f * tools::fbm(u * 24, v * 24, 5, 175, 24);
  });
  const auto at = [&](int x, int y) {
    // Size is added first because % keeps the sign in C++: x = -9 becomes 1015.
    return wall[static_cast<std::size_t>((y + size) % size * size + (x + size) % size)];
  };
  Relief light(wall.size());
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      float sum = 0;
      // Large forms count as much as small ones.
      for (const int step : {1, 3, 9}) {
        // Positive where the rock falls away towards larger y, which is up on the wall, so the
        // tops of ledges are lit. Slopes towards larger x count half.
        const float up = at(x, y - step) - at(x, y + step), aside = at(x - step, y) - at(x + step, y);
        // The limit keeps one sharp edge from outweighing the other two steps.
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
        // Centres stay 0.2 to 0.8 into their cell and radii below 0.8, so a stone two cells off is
        // at least 1.2 away and nine cells are enough. The hash takes the wrapped cell, the
        // distance the unwrapped one.
        const double dx = u * stones - i - 0.2 - 0.6 * tools::hashUnit(wi, wj, 180),
                     dy = v * stones - j - 0.2 - 0.6 * tools::hashUnit(wi, wj, 181);
        const float size2 = 0.35f + 0.45f * tools::hashUnit(wi, wj, 182);
        const float dome = 1 - static_cast<float>(dx * dx + dy * dy) / (size2 * size2);
        // A dome is negative outside its stone, so best stays 0 in the gaps.
        best = std::max(best, dome * (0.45f + 0.55f * tools::hashUnit(wi, wj, 183)));
      }
    }
    return best + 0.25f * tools::fbm(u * 64, v * 64, 3, 184, 64);
  });
  // Must come before the slopes are taken: they scale with this contrast.
  settle(relief, 0.45f, 0.14f);
  const auto at = [&](int x, int y) {
    return relief[static_cast<std::size_t>((y + size) % size * size + (x + size) % size)];
  };
  Painter picture(size, size);
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      const float along = at(x, y + 1) - at(x, y - 1), across = at(x + 1, y) - at(x - 1, y);
      // A difference of 0.1 over two pixels stores 0.592; beyond about 0.55 it is cut off.
      picture.blend(
          x, y,
          {pv::clamp01(at(x, y)), pv::clamp01(0.502f + 0.9f * along), pv::clamp01(0.502f + 0.9f * across)},
          1);
    }
  }
  picture.savePng(folder + "stone.png");
}
}  // namespace

void makeEnvironment(const std::string& folder) {
  const std::string to = pv::joinPath(folder, "textures/env/");
  void (*const parts[])(const std::string&) = {makeRockFace, makeAggregate, makeMeadow};
  // Parts can run in any order, as each has its own picture, fixed seeds and file.
  pv::parallelFor(static_cast<int>(std::size(parts)), [&](int i) { parts[i](to); });
}
