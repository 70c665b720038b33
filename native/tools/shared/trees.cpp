#include "shared/trees.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace trees {
namespace {
using pv::float2;
using pv::float3;
using tools::Painter;
using tools::Random;

constexpr float pi = 3.14159265f;
const float3 lightFrom = pv::normalize({-0.50f, -0.72f, 0.48f});  // x right, y down, z towards the viewer

// One ball of leaves; depth runs from −1 behind the stem to 1 in front of it.
struct Lobe {
  float2 centre;
  float radius = 0, depth = 0;
  float crownLight = 0;  // how the whole crown is lit there
};

float jitter(Random& random, float size) {
  return random.between(-size, size);
}

void paintStem(Painter& picture, float2 foot, float height, float width, float3 bark, bool white,
               Random& random) {
  const float lean = jitter(random, height * 0.03f);
  const auto middle = [&](float t) {
    return float2{foot.x + lean * std::sin(t * 2.4f), foot.y - height * t};
  };
  // Roots widen the foot.
  const auto thickness = [&](float t) { return width * ((1 - 0.82f * t) + 0.55f * std::exp(-t * 42)); };
  constexpr int parts = 40;
  for (int i = 0; i < parts; ++i) {
    const float t = static_cast<float>(i) / parts, next = t + 1.0f / parts;
    picture.stroke(middle(t), middle(next), thickness(t), thickness(next), bark * 0.66f, bark * 0.66f);
  }
  // Bark: long streaks, lighter towards the sun.
  const int streaks = static_cast<int>(width * 16);
  for (int i = 0; i < streaks; ++i) {
    const float t = random.unit() * 0.93f, side = random.between(-0.86f, 0.86f),
                size = random.between(0.015f, 0.05f);
    const float3 shade = bark * (0.78f - 0.38f * side + jitter(random, 0.16f));
    picture.stroke(middle(t) + float2{side * thickness(t), 0},
                   middle(t + size) + float2{side * thickness(t + size), 0},
                   std::max(0.6f, thickness(t) * 0.13f), 0.5f, shade, shade, 0.75f);
  }
  if (!white) return;
  for (int i = 0; i < 54; ++i) {
    const float t = random.unit() * 0.8f;
    const float2 at = middle(t) + float2{jitter(random, thickness(t) * 0.7f), 0};
    picture.leaf(at, thickness(t) * random.between(0.2f, 0.55f), 1.2f, jitter(random, 0.2f), bark * 0.25f,
                 0.85f);
  }
}

void paintBranches(Painter& picture, float2 foot, const Broadleaf& tree, const std::vector<Lobe>& lobes,
                   Random& random) {
  for (const Lobe& lobe : lobes) {
    if (random.chance(0.45f)) continue;
    const float rise =
        std::clamp((foot.y - lobe.centre.y) / tree.height * 0.72f, tree.crownFrom * 0.8f, 0.8f);
    const float2 root = {foot.x, foot.y - tree.height * rise};
    const float2 bend = pv::mix(root, lobe.centre, 0.55f) + float2{0, tree.height * 0.02f};
    const float thick = tree.trunkWidth * tree.height * 0.26f;
    picture.stroke(root, bend, thick, thick * 0.6f, tree.bark * 0.6f, tree.bark * 0.6f);
    picture.stroke(bend, lobe.centre, thick * 0.6f, thick * 0.2f, tree.bark * 0.6f, tree.bark * 0.55f);
  }
}

void paintLobe(Painter& picture, const Lobe& lobe, const Broadleaf& tree, Random& random) {
  const float area = lobe.radius * lobe.radius / (tree.leaf * tree.leaf);
  const int leaves = static_cast<int>(area * (2.6f - 1.5f * tree.airy));
  const float hue = jitter(random, 0.05f);
  for (int i = 0; i < leaves; ++i) {
    // From the back of the ball to its front; the rim is loose.
    const float front = static_cast<float>(i) / static_cast<float>(leaves) * 2 - 1;
    const float ring = std::sqrt(std::max(0.0f, 1 - front * front)) * random.between(0.35f, 1.08f);
    const float angle = random.unit() * 2 * pi;
    const float3 normal = {ring * std::cos(angle), ring * std::sin(angle), front};
    const float2 at = lobe.centre + float2{normal.x, normal.y * 0.86f} * lobe.radius;
    const float lit = std::max(0.0f, pv::dot(normal, lightFrom)) * 0.55f + 0.45f * (front * 0.5f + 0.5f);
    float t = 0.50f * lit + 0.58f * lobe.crownLight + jitter(random, 0.13f);
    t = pv::clamp01(t * (0.80f + 0.20f * lobe.depth));
    float3 colour = pv::mix(tree.dark, tree.light, t);
    colour.x *= 1 + hue * 2.2f, colour.z *= 1 - hue;
    picture.leaf(at, tree.leaf * random.between(0.65f, 1.25f), tree.leaf * random.between(0.38f, 0.62f),
                 jitter(random, 1.3f), colour, 0.96f);
  }
}

// A twig of needles: strokes that leave it on both sides and hang a little.
void paintTwig(Painter& picture, float2 from, float2 to, float needle, float3 inner, float3 tip,
               Random& random) {
  const float2 way = to - from;
  const float size = pv::length(way);
  const int count = std::max(3, static_cast<int>(size / 1.5f));
  for (int i = 0; i < count; ++i) {
    const float t = (static_cast<float>(i) + random.unit()) / static_cast<float>(count);
    const float2 at = from + way * t;
    const float spread = needle * (1.05f - 0.55f * t) * random.between(0.6f, 1.15f);
    const float side = random.chance(0.5f) ? 1.0f : -1.0f;
    const float2 end =
        at + float2{way.x / std::max(size, 1.0f) * spread * 0.65f,
                    spread * (side > 0 ? random.between(0.35f, 0.95f) : random.between(-0.45f, 0.1f))};
    const float3 colour =
        pv::mix(inner, tip, pv::clamp01(t * 0.8f + jitter(random, 0.16f) + (side < 0 ? 0.14f : 0)));
    picture.stroke(at, end, 1.05f, 0.6f, colour * 0.86f, colour);
  }
}
}  // namespace

void paintBroadleaf(Painter& picture, float2 foot, const Broadleaf& tree, Random& random) {
  const float top = tree.height, bottom = tree.height * tree.crownFrom;
  const float2 middle = {foot.x, foot.y - (top + bottom) * 0.5f};
  const float halfHeight = (top - bottom) * 0.5f, halfWidth = tree.crownWidth * 0.5f;
  std::vector<Lobe> lobes;
  for (int i = 0; i < tree.lobes; ++i) {
    // Evenly spread angles, so that a crown has no holes; the outline is fullest below its middle.
    const float angle = (static_cast<float>(i) * 0.618034f + random.unit() * 0.09f) * 2 * pi;
    const float out = std::sqrt((static_cast<float>(i) + 0.5f) / static_cast<float>(tree.lobes));
    Lobe lobe;
    lobe.radius = halfWidth * random.between(0.20f, 0.33f) * (1.12f - 0.35f * out);
    const float up = std::sin(angle) * out;
    const float belly = 1.0f - 0.26f * std::max(0.0f, -up) - 0.10f * std::max(0.0f, up);
    const float x = std::cos(angle) * out * belly;
    lobe.centre = middle + float2{x * (halfWidth - lobe.radius), up * (halfHeight - lobe.radius * 0.86f)};
    lobe.depth =
        std::sqrt(std::max(0.0f, 1 - out * out)) * (i % 3 == 0 ? -1.0f : 1.0f) + jitter(random, 0.2f);
    const float3 normal = {x, up, std::max(0.0f, lobe.depth) * 0.8f + 0.2f};
    lobe.crownLight = pv::clamp01(0.38f + 0.62f * pv::dot(normal, lightFrom) + 0.12f * lobe.depth);
    lobes.push_back(lobe);
  }
  std::stable_sort(lobes.begin(), lobes.end(),
                   [](const Lobe& a, const Lobe& b) { return a.depth < b.depth; });
  const auto front =
      std::find_if(lobes.begin(), lobes.end(), [](const Lobe& lobe) { return lobe.depth > 0; });
  for (auto lobe = lobes.begin(); lobe != front; ++lobe) paintLobe(picture, *lobe, tree, random);
  paintStem(picture, foot, tree.height * 0.82f, tree.height * tree.trunkWidth, tree.bark, tree.whiteBark,
            random);
  paintBranches(picture, foot, tree, lobes, random);
  for (auto lobe = front; lobe != lobes.end(); ++lobe) paintLobe(picture, *lobe, tree, random);
}

void paintConifer(Painter& picture, float2 foot, const Conifer& tree, Random& random) {
  paintStem(picture, foot, tree.height * 0.93f, tree.height * 0.015f, tree.bark, false, random);
  const float crown = tree.height * (1 - tree.crownFrom);
  const int rows = std::clamp(static_cast<int>(crown / 9), 8, 54);
  // Like shingles: each row of branches hides the roots of the row below it. Towards the top they stand
  // closer.
  for (int row = 0; row < rows; ++row) {
    const float share = (static_cast<float>(row) + random.unit() * 0.7f) / static_cast<float>(rows);
    const float up = share * (1.25f - 0.25f * share), left = std::max(0.0f, 1 - up);
    const float y = foot.y - tree.height * tree.crownFrom - crown * up * 0.975f;
    const float reach =
        tree.width * 0.5f * (0.035f + 0.965f * std::pow(left, tree.narrow)) * random.between(0.80f, 1.0f);
    const int branches = 7 + static_cast<int>(11 * left);
    std::vector<float> turns;
    for (int i = 0; i < branches; ++i) {
      turns.push_back((static_cast<float>(i) + random.unit()) / static_cast<float>(branches) * 2 * pi);
    }
    std::sort(turns.begin(), turns.end(), [](float a, float b) { return std::sin(a) < std::sin(b); });
    for (const float turn : turns) {
      const float across = std::cos(turn), near = std::sin(turn);
      const float size = reach * random.between(0.72f, 1.0f);
      const float2 root = {foot.x, y - size * 0.14f};
      // Young branches at the top still point upwards.
      const float sink =
          size * (tree.droop * random.between(0.6f, 1.3f) - 0.75f * std::max(0.0f, 0.16f - left) * 6) +
          std::max(0.0f, near) * size * 0.18f;
      const float2 knee = root + float2{across * size * 0.55f, sink * 0.8f};
      const float2 end = root + float2{across * size, sink};
      const float lit = 0.56f + 0.24f * near - 0.20f * across + 0.12f * up;
      const float3 inner = pv::mix(tree.dark, tree.light, 0.05f + 0.14f * std::max(0.0f, near));
      const float3 tip = pv::mix(tree.dark, tree.light, pv::clamp01(lit + jitter(random, 0.14f)));
      const float needle = std::min(std::max(size * 0.19f, tree.height * 0.011f), tree.height * 0.030f);
      paintTwig(picture, root, knee, needle, inner, pv::mix(inner, tip, 0.5f), random);
      paintTwig(picture, knee, end, needle, pv::mix(inner, tip, 0.4f), tip, random);
    }
  }
  const float2 top = {foot.x, foot.y - tree.height};
  paintTwig(picture, top + float2{0, tree.height * 0.06f}, top, tree.height * 0.009f, tree.dark, tree.light,
            random);
}

void paintPine(Painter& picture, float2 foot, float height, float width, Random& random) {
  const float3 bark = {0.36f, 0.235f, 0.16f};
  const float3 dark = {0.085f, 0.115f, 0.072f}, light = {0.365f, 0.440f, 0.270f};
  paintStem(picture, foot, height * 0.93f, height * 0.021f, bark, false, random);
  constexpr int clouds = 24;
  for (int i = 0; i < clouds; ++i) {
    const float up = (static_cast<float>(i) + random.unit() * 2.2f) / (clouds + 1);
    const float side = i % 2 == 0 ? 1.0f : -1.0f, room = width * 0.5f * std::sin(pi * (0.24f + 0.70f * up));
    const float wide = room * random.between(0.28f, 0.52f), high = wide * random.between(0.36f, 0.60f);
    const float2 root = {foot.x, foot.y - height * (0.42f + 0.46f * up)};
    const float2 centre = root + float2{side * (room - wide) * random.between(0.1f, 0.98f),
                                        -height * random.between(0.01f, 0.06f)};
    picture.stroke(root, centre + float2{0, high * 0.5f}, height * 0.006f, height * 0.003f, bark * 0.75f,
                   bark * 0.6f);
    const int needles = static_cast<int>(wide * high * 0.62f);
    for (int n = 0; n < needles; ++n) {
      const float order = static_cast<float>(n) / static_cast<float>(needles);
      const float turn = random.unit() * 2 * pi, out = std::sqrt(random.unit());
      // Lower needles first: the sunlit top of a cloud lies over its dark belly.
      const float2 at =
          centre + float2{std::cos(turn) * out * wide,
                          (0.9f - 1.8f * order + jitter(random, 0.28f)) * high *
                              std::sqrt(std::max(0.05f, 1 - std::pow(std::cos(turn) * out, 2.0f)))};
      const float lit =
          pv::clamp01(0.16f + 0.72f * order - 0.14f * std::cos(turn) * out + jitter(random, 0.14f));
      const float3 colour = pv::mix(dark, light, lit);
      const float tilt = jitter(random, 1.15f), size = height * random.between(0.011f, 0.019f);
      picture.stroke(at, at + float2{std::sin(tilt) * size, -std::cos(tilt) * size}, 1.0f, 0.55f,
                     colour * 0.9f, colour);
    }
  }
}

}  // namespace trees
