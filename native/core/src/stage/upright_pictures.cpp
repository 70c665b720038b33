#include "upright_pictures.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

#include "pv/math/vector.h"

namespace pv {

namespace {

constexpr int width = 1024, height = 256;  // the width is a power of two

// The picture in the making, in texels: x repeats, y counts from the foot up.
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

  // A stalk that bends over. head: of a flower or of seeds, in texels.
  void stalk(float x, float tall, float bend, float tone, float kind, float head, float flower) {
    for (float y = 0; y < tall; y += 0.7f) {
      const float up = y / tall;
      dab({x + bend * up * up, y}, {1.5f - up, 0.8f}, tone * (0.22f + 0.78f * up), kind);
    }
    if (head <= 0) return;
    flower_ = flower;
    for (int i = 0; i < 5; ++i)
      dab({x + bend + head * random(-0.5f, 0.5f), tall + head * random(-0.9f, 0.9f)},
          {0.6f * head, 0.45f * head}, random(0.8f, 1), kind);
    flower_ = 0;
  }

  // Empty texels take the tone of leaves, or outlines would get dark rims from far away.
  void copyTo(std::uint8_t* rows) const {
    for (int y = 0; y < height; ++y) {
      std::uint8_t* out = rows + std::ptrdiff_t{4} * width * y;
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

}  // namespace

RgbaImage paintTallGrass() {
  RgbaImage image;
  image.width = width, image.height = height;
  image.pixels.resize(std::size_t{4} * width * height);
  Canvas canvas(4711);
  constexpr int blades = 1500;
  for (int i = 0; i < blades; ++i) {
    // The tallest stand in the back, and tufts are higher than what is between them.
    const float front = static_cast<float>(i) / blades, x = width * canvas.random();
    const float tuft = 0.6f + 0.4f * std::sin(x * 0.0368155f) * std::sin(x * 0.0797670f + 1);
    const float tall = tuft * canvas.random(60, 165 - 85 * front);
    const float kind = canvas.random(), bend = tall * canvas.random(-0.5f, 0.5f);
    const bool seeds = front < 0.25f && kind > 0.6f, blossom = front > 0.3f && canvas.random() < 0.012f;
    canvas.stalk(x, seeds ? 1.25f * tall : tall, seeds ? 0.3f * bend : bend, canvas.random(0.6f, 1), kind,
                 blossom ? canvas.random(3, 5)
                 : seeds ? 2.6f
                         : 0,
                 blossom ? 1.0f : 0.0f);
  }
  canvas.copyTo(image.pixels.data());
  return image;
}

}  // namespace pv
