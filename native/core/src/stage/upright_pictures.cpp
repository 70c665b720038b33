#include "upright_pictures.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

#include "pv/base/parallel.h"
#include "pv/math/vector.h"

namespace pv {

namespace {

constexpr int width = 1024, height = 256, bands = 6;  // the width is a power of two

// One band in the making, in texels: x repeats, y counts from the foot up.
class Canvas {
 public:
  explicit Canvas(std::uint32_t seed) : state_(seed), texels_(std::size_t{width} * height) {}

  float random() {
    state_ = state_ * 1'664'525 + 1'013'904'223;
    return static_cast<float>(state_ >> 8) / 16'777'216.0f;
  }
  float random(float from, float to) { return from + (to - from) * random(); }

  // A clump of leaves, round with a torn edge.
  void dab(float2 at, float2 size, float tone, float tree) {
    for (int y = std::max(static_cast<int>(at.y - size.y), 0);
         y <= std::min(static_cast<int>(at.y + size.y) + 1, height - 3); ++y) {
      for (int x = static_cast<int>(at.x - size.x); x <= static_cast<int>(at.x + size.x) + 1; ++x) {
        const float dx = (static_cast<float>(x) - at.x) / size.x,
                    dy = (static_cast<float>(y) - at.y) / size.y;
        if (dx * dx + dy * dy > 1) continue;
        texels_[static_cast<std::size_t>(y * width + (x & (width - 1)))] = {tone * (1 + 0.12f * dy), tree,
                                                                            flower_, 1};
      }
    }
  }

  // Leaves on a flat cushion: bright where it faces the sky, dark below.
  void cushion(float2 at, float size, float tone, float tree) {
    dab(at, {0.80f * size, 0.55f * size}, 0.30f * tone, tree);
    const int leaves = 20 + static_cast<int>(size * size * 0.20f);
    for (int leaf = 0; leaf < leaves; ++leaf) {
      const float turn = 6.2831853f * random(), away = std::sqrt(random());
      const float across = away * std::cos(turn), up = away * std::sin(turn);
      const float light = 0.52f + 0.30f * up + 0.08f * across;
      dab({at.x + size * across, at.y + 0.72f * size * up}, {random(1.1f, 2.9f), random(0.9f, 2.2f)},
          tone * light * random(0.55f, 1.35f), tree);
    }
  }

  // A trunk, and cushions from the back of the crown to its front. All of them touch the crown's middle, or
  // treetops would float.
  void broadleaf(float x, float foot, float size, float tone) {
    const float tree = random(), wide = size * random(0.21f, 0.32f), bare = size * random(0.16f, 0.30f);
    const float tall = 0.5f * (size - bare), middle = foot + bare + tall, lean = random(-0.04f, 0.04f) * size;
    flower_ = 1;
    for (float up = 0; up < 1; up += 0.012f) {
      const float y = foot + up * (bare + 0.5f * tall), thick = size * (0.015f - 0.006f * up);
      dab({x + lean * (up - 1), y}, {thick, 2}, 0.30f * tone, tree);
    }
    flower_ = 0;
    dab({x, middle}, {0.50f * wide, 0.60f * tall}, 0.20f * tone, tree);
    constexpr int cushions = 44;
    for (int i = 0; i < cushions; ++i) {
      const float front = static_cast<float>(i) / cushions, turn = 6.2831853f * random();
      const float out = 0.90f * std::sqrt(random()) * (1 - 0.25f * front);
      const float across = out * std::cos(turn), high = out * std::sin(turn) - 0.08f * front;
      // Crowns are wider below their middle than above it.
      cushion({x + wide * across * (1 - 0.22f * high), middle + tall * high}, size * random(0.050f, 0.105f),
              tone * (0.72f + 0.48f * high + 0.12f * across + 0.16f * front), tree);
    }
  }

  // Boughs in storeys that hang, each over the shade of the next one.
  void conifer(float x, float foot, float size, float tone) {
    const float tree = 0.45f * random(), wide = size * random(0.15f, 0.21f);
    tone *= 0.75f;
    const int storeys = static_cast<int>(size / 6);
    for (int storey = 0; storey < storeys; ++storey) {
      const float up = static_cast<float>(storey) / static_cast<float>(storeys);
      const float reach = wide * std::pow(1 - up, 0.85f) * random(0.8f, 1.15f) + 1;
      const int clumps = 6 + static_cast<int>(reach * 2.4f);
      for (int i = 0; i < clumps; ++i) {
        const float out = random(-1, 1), hang = 4.5f * out * out + random(0, 5);
        const float light = 0.22f + 0.34f * up + 0.42f * (1 - hang / 9) - 0.14f * std::fabs(out);
        dab({x + reach * out, foot + size * (0.07f + 0.92f * up) - hang},
            {random(1, 2.6f), random(0.8f, 1.8f)}, tone * light * random(0.75f, 1.15f), tree);
      }
    }
    dab({x, foot + 0.96f * size}, {1, 0.04f * size}, 0.6f * tone, tree);
  }

  // What grows at the wood's foot, and the dark behind the trunks.
  void underwood(float high) {
    for (int x = 0; x < width; ++x) {
      const float edge = high * random(0.9f, 1);
      for (int y = 0; y < static_cast<int>(edge); ++y)
        texels_[static_cast<std::size_t>(y * width + x)] = {0.10f + 0.05f * random(), 0.5f, 0, 1};
    }
  }
  void bushes(int count, float least, float most, float light) {
    for (int i = 0; i < count; ++i) {
      const float x = width * random(), size = random(least, most), tree = random(),
                  tone = light * random(0.75f, 1.05f);
      dab({x, 0}, {0.62f * size, 0.45f * size}, 0.22f * tone, tree);
      for (int k = 0; k < 22; ++k) {
        const float turn = 3.1415927f * random(), away = std::sqrt(random());
        const float2 at = {x + 0.8f * size * away * std::cos(turn), 0.75f * size * away * std::sin(turn)};
        cushion(at, size * random(0.15f, 0.27f), tone * (0.62f + 0.45f * at.y / size), tree);
      }
    }
  }

  // Empty texels take the tone of leaves, or outlines would get dark rims from far away.
  void copyTo(std::uint8_t* rows, bool footFirst) const {
    for (int y = 0; y < height; ++y) {
      std::uint8_t* out = rows + std::ptrdiff_t{4} * width * (footFirst ? y : height - 1 - y);
      for (int x = 0; x < width; ++x) {
        const Texel& texel = texels_[static_cast<std::size_t>(y * width + x)];
        for (const float value : {texel.there > 0 ? texel.tone : 0.5f, texel.tree, texel.flower, texel.there})
          *out++ = static_cast<std::uint8_t>(clamp01(value) * 255);
      }
    }
  }

 private:
  struct Texel {
    float tone = 0, tree = 0.5f, flower = 0, there = 0;
  };
  std::uint32_t state_;
  float flower_ = 0;  // 1 while a flower's head or a trunk is painted
  std::vector<Texel> texels_;
};

// Rows of trees from the back to the front, those in the back higher and darker.
void paintBand(Canvas& canvas, WoodBand band) {
  if (band == WoodBand::hedge) {
    canvas.bushes(16, 110, 230, 0.8f);
    canvas.bushes(34, 80, 160, 0.9f);
    canvas.bushes(40, 50, 100, 1);
    return;
  }
  if (band == WoodBand::loneBroadleaf || band == WoodBand::loneConifer) {
    for (int i = 0; i < loneTrees; ++i) {
      const float x = (static_cast<float>(i) + 0.5f) * width / loneTrees, share = canvas.random(0.8f, 1.0f);
      if (band == WoodBand::loneConifer)
        canvas.conifer(x, 4, 235 * share, 0.9f);
      else
        canvas.broadleaf(x, 4, 205 * share, 0.9f);
    }
    return;
  }
  canvas.underwood(46);
  canvas.bushes(44, 70, 112, 0.26f);
  canvas.bushes(26, 30, 60, 0.34f);
  constexpr int rows = 3;
  for (int row = 0; row < rows; ++row) {
    const float front = static_cast<float>(row) / (rows - 1);
    const bool tall = band != WoodBand::broadleaf;
    const int count = tall ? 21 - 3 * row : 11 - 2 * row;
    for (int i = 0; i < count; ++i) {
      const float x = (static_cast<float>(i) + 0.8f * canvas.random()) * width / static_cast<float>(count);
      const float size = canvas.random(0.68f, 1.0f) * (244 - 34 * front), tone = 0.46f + 0.54f * front;
      if (band == WoodBand::conifer || (band == WoodBand::mixed && canvas.random() < 0.6f))
        canvas.conifer(x, 4, size, tone);
      else
        canvas.broadleaf(x, 4, tall ? 0.85f * size : size, tone);
    }
  }
  canvas.bushes(22, 10, 38, 0.62f);
}

}  // namespace

BandEnds endsOf(WoodBand band) {
  constexpr float inset = 1.5f / height;
  const auto row = static_cast<float>(static_cast<int>(band));
  const bool footFirst = static_cast<int>(band) % 2 == 0;
  return {(row + (footFirst ? inset : 1 - inset)) / bands, (row + (footFirst ? 1 - inset : inset)) / bands};
}

RgbaImage paintWoods() {
  RgbaImage image;
  image.width = width;
  image.height = height * bands;
  image.pixels.resize(std::size_t{4} * width * height * bands);
  parallelFor(bands, [&](int band) {
    Canvas canvas(static_cast<std::uint32_t>(band) * 7919 + 5);
    paintBand(canvas, static_cast<WoodBand>(band));
    canvas.copyTo(image.pixels.data() + std::ptrdiff_t{4} * width * height * band, band % 2 == 0);
  });
  return image;
}

}  // namespace pv
