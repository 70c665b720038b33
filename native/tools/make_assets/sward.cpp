// The grass beside the road: one sheet of tufts as seen from a saddle, half a metre of meadow each. Their green is
// only a share of the ground's own colour, flowers are as they are.
#include <algorithm>
#include <cmath>
#include <iterator>
#include <string>

#include "pv/base/file.h"
#include "pv/base/parallel.h"
#include "shared/noise.h"
#include "shared/painter.h"

namespace {
using pv::float2;
using pv::float3;
using tools::Painter;
using tools::Random;

// The size of one picture in pixels, then the columns and rows of the sheet: 12 pictures on 2048
// by 768 pixels.
constexpr int width = 512, height = 256, across = 4, down = 3;

// One sort of low tuft, as paintTuft reads it.
struct Kind {
  int blades;
  float tall;   // share of the picture's height
  float thick;  // half the width of a blade, pixels
  float dry;    // share of straw
  int heads;
  // Called with the tip and the lean of each flower stalk. It may be null only where heads is 0,
  // because paintTuft calls it without a check.
  void (*head)(Painter&, float2 at, float lean, Random&);
};

// Blades start from dark at the foot and run to one of the other two, which the callers shade
// first.
constexpr float3 dark = {0.33f, 0.37f, 0.18f}, fresh = {0.47f, 0.52f, 0.26f}, straw = {0.64f, 0.58f, 0.36f};

// Answers the tip. Blades bend more towards their end.
float2 paintBlade(Painter& picture, float2 foot, float tall, float lean, float thick, float3 light) {
  // Eight straight strokes stand in for the curve.
  constexpr int parts = 8;
  float2 from = foot;
  for (int i = 1; i <= parts; ++i) {
    const float t = static_cast<float>(i) / parts, before = t - 1.0f / parts;
    // The sideways way grows with the square of t, so the foot stands straight. A leaning blade
    // also loses a quarter of its lean in height: tall 200 and lean 40 end 40 aside and 190 up. As
    // tall is a divisor, it must not be 0.
    const float2 to = {foot.x + lean * t * t, foot.y - tall * (t - 0.25f * t * t * std::abs(lean) / tall)};
    // Width falls from 1.05 to 0.20 of thick. Each stroke begins with the width and colour the
    // last one ended with, so no joint shows. The root brightens the blade early: a quarter of the
    // way up it is already half way to its light colour.
    picture.stroke(from, to, thick * (1.05f - 0.85f * before * before), thick * (1.05f - 0.85f * t * t),
                   pv::mix(dark, light, std::sqrt(before)), pv::mix(dark, light, std::sqrt(t)));
    from = to;
  }
  return from;
}

// Fourteen grains from 6 pixels below the given point to about 26 above it, spread up to 6 pixels
// aside at the bottom and closing towards the top.
void grassHead(Painter& picture, float2 at, float lean, Random& random) {
  const float3 seed = pv::mix(float3{0.60f, 0.54f, 0.36f}, float3{0.52f, 0.44f, 0.36f}, random.unit());
  // Up is negative y in the picture, hence the -1. The lean tips the grains a little the way the
  // stalk bends.
  const float tilt = std::atan2(-1.0f, 0.02f * lean);
  for (int i = 0; i < 14; ++i) {
    const float t = static_cast<float>(i) / 14, out = (1 - t) * random.between(-6, 6);
    const float2 grain = {at.x + out + 0.2f * lean * t, at.y - 34 * t + 6};
    picture.leaf(grain, 4.6f, 1.8f, tilt + 0.06f * out, seed * random.between(0.8f, 1.15f));
  }
}

// The unnamed lean is not needed here, but the parameter must stay to match Kind::head.
void daisy(Painter& picture, float2 at, float, Random& random) {
  const float size = random.between(8, 11), turn = random.unit();
  for (int petal = 0; petal < 11; ++petal) {
    // The random turn moves the whole ring by a share of one petal's step, so the eleven petals
    // keep equal distances.
    const float angle = (turn + static_cast<float>(petal)) * 6.2831853f / 11;
    // Heights are pressed to 0.6, as a flat flower looks when seen at a slant.
    const float2 way = {std::cos(angle), 0.6f * std::sin(angle)};
    picture.leaf(at + way * size * 0.7f, size * 0.5f, size * 0.24f, std::atan2(way.y, way.x),
                 float3{0.93f, 0.93f, 0.90f} * random.between(0.88f, 1.0f));
  }
  // Painted last, to cover the inner ends of the petals.
  picture.disc(at, size * 0.34f, {0.86f, 0.68f, 0.16f});
}

void dandelion(Painter& picture, float2 at, float, Random& random) {
  const float size = random.between(7, 10);
  picture.leaf(at, size, size * 0.62f, 0, {0.80f, 0.62f, 0.08f});
  for (int i = 0; i < 22; ++i) {
    // The distance is taken without a root, so the florets crowd towards the middle of the flower.
    const float angle = random.unit() * 6.2831853f, out = size * random.unit();
    picture.leaf(at + float2{std::cos(angle) * out, 0.6f * std::sin(angle) * out - 1}, 3, 1.2f, angle,
                 float3{0.93f, 0.77f, 0.14f} * random.between(0.85f, 1.05f));
  }
}

void buttercup(Painter& picture, float2 at, float, Random& random) {
  const float size = random.between(5, 7);
  for (int petal = 0; petal < 5; ++petal) {
    // Here each petal strays by itself, by up to 0.3 of the 72 degrees between two, about 22
    // degrees.
    const float angle = (random.unit() * 0.3f + static_cast<float>(petal)) * 6.2831853f / 5;
    picture.leaf(at + float2{std::cos(angle), 0.6f * std::sin(angle)} * size * 0.5f, size * 0.55f,
                 size * 0.42f, angle, float3{0.92f, 0.80f, 0.18f} * random.between(0.9f, 1.03f));
  }
}

void clover(Painter& picture, float2 at, float, Random& random) {
  const float3 pale = pv::mix(float3{0.86f, 0.82f, 0.76f}, float3{0.76f, 0.52f, 0.60f}, random.unit());
  for (int i = 0; i < 26; ++i) {
    // The root spreads the florets evenly over the disc; without it they would gather in the
    // middle.
    const float angle = random.unit() * 6.2831853f, out = 8 * std::sqrt(random.unit());
    picture.leaf(at + float2{std::cos(angle) * out, 0.8f * std::sin(angle) * out}, 3.4f, 1.4f, angle,
                 pale * random.between(0.75f, 1.0f));
  }
}

// Round leaves low between the blades.
void paintLeaves(Painter& picture, int count, Random& random) {
  for (int i = 0; i < count; ++i) {
    const float side = random.between(-1, 1);
    // The leaves fill a low mound: in the middle they reach up to 0.34 of the height above the
    // base line, at both ends they lie on it.
    const float2 at = {width * (0.5f + 0.38f * side),
                       height * (0.98f - 0.34f * random.unit() * (1 - side * side))};
    const float3 green = float3{0.38f, 0.47f, 0.23f} * random.between(0.75f, 1.15f);
    // Three leaflets about one middle: one up, one to the right and one to the left, the latter
    // two slightly down.
    for (const float angle : {-1.57f, 0.4f, 2.7f})
      picture.leaf(at + float2{std::cos(angle), 0.7f * std::sin(angle)} * 7, 8, 5, angle, green);
  }
}

// --- what stands above the grass: 1.2 m of it ---

struct Stalk {
  // Where a painted stalk stands and ends. The lean is kept because leaves and seeds are placed
  // along the same curve with lean * t * t.
  float2 foot, top;
  float lean;
};
Stalk paintStalk(Painter& picture, float side, float tall, float3 green, Random& random) {
  // A side from -1 to 1 puts the foot between 0.14 and 0.86 of the width, about 72 to 440 pixels,
  // which leaves room for a lean of 22.
  const float2 foot = {width * (0.5f + 0.36f * side), height * 0.99f};
  const float lean = random.between(-22, 22);
  return {foot, paintBlade(picture, foot, height * tall, lean, 1.9f, green), lean};
}

void paintParsley(Painter& picture, Random& random) {
  for (int i = 0; i < 6; ++i) {
    const Stalk stalk =
        paintStalk(picture, random.between(-0.9f, 0.9f), random.between(0.62f, 0.88f), fresh, random);
    for (int leaf = 0; leaf < 30; ++leaf) {
      // Leaves sit on the lower half of the stalk and reach less far out the higher they are: up
      // to 31 pixels at the lowest, 15 at the highest.
      const float t = random.between(0.08f, 0.55f), out = (1 - t) * random.between(-34, 34);
      const float2 at = {stalk.foot.x + stalk.lean * t * t + out,
                         stalk.foot.y + (stalk.top.y - stalk.foot.y) * t};
      picture.leaf(at, 6, 2.2f, random.between(-0.8f, 0.8f), fresh * random.between(0.65f, 1.0f));
    }
    const int umbels = 3 + random.below(3);
    for (int umbel = 0; umbel < umbels; ++umbel) {
      // A middle lies at most 16 pixels below the stalk's top, and its ray leaves the stalk 18
      // below, so the ray still climbs. The small rays do the same, from 12 below the middle to
      // heads at most 5.5 below it.
      const float2 middle = stalk.top + float2{random.between(-26, 26), random.between(-3, 16)};
      picture.stroke(stalk.top + float2{0, 18}, middle, 1, 0.8f, fresh * 0.8f, fresh * 0.9f);
      // Small heads on rays of their own: one looks through between them.
      for (int k = 0; k < 15; ++k) {
        const float angle = random.unit() * 6.2831853f, out = std::sqrt(random.unit());
        const float2 head = middle + float2{13 * std::cos(angle) * out, 5.5f * std::sin(angle) * out};
        picture.stroke(middle + float2{0, 12}, head, 0.7f, 0.5f, fresh * 0.8f, fresh);
        picture.disc(head, random.between(1.2f, 2.0f),
                     pv::mix(float3{0.82f, 0.82f, 0.62f}, float3{0.62f, 0.66f, 0.36f}, random.unit()));
      }
    }
  }
}

void paintDock(Painter& picture, Random& random) {
  for (int i = 0; i < 5; ++i) {
    const float side = random.between(-0.8f, 0.8f);
    for (int leaf = 0; leaf < 9; ++leaf) {
      // way turns the leaf from upright at 0 to sideways at -1 or 1, where it rises only 0.5 of
      // its reach instead of 1.1.
      const float way = random.between(-1, 1), reach = random.between(30, 56);
      const float2 foot = {width * (0.5f + 0.36f * side), height * 0.98f},
                   middle = foot + float2{way * reach * 0.6f, -reach * (1.1f - 0.6f * std::abs(way))};
      const float3 green = float3{0.40f, 0.48f, 0.22f} * random.between(0.75f, 1.1f);
      picture.stroke(foot, middle, 1.6f, 1.6f, dark, green);
      picture.leaf(middle, reach * 0.5f, 8, std::atan2(middle.y - foot.y, middle.x - foot.x), green);
    }
    // Painted after the leaves, so that the stalk rises in front of them from the same side.
    const Stalk stalk = paintStalk(picture, side, random.between(0.5f, 0.8f), {0.46f, 0.42f, 0.24f}, random);
    for (int seed = 0; seed < 90; ++seed) {
      // Seeds cover the upper part of the stalk and draw in towards its tip, from 5.6 pixels aside
      // at the lowest to 1.2 at the top.
      const float t = random.between(0.45f, 1.0f);
      const float2 at = {stalk.foot.x + stalk.lean * t * t + random.between(-8, 8) * (1.15f - t),
                         stalk.foot.y + (stalk.top.y - stalk.foot.y) * t};
      picture.disc(at, 2, float3{0.45f, 0.35f, 0.20f} * random.between(0.75f, 1.15f));
    }
  }
}

void paintPlumes(Painter& picture, Random& random) {
  for (int i = 0; i < 110; ++i) {
    const float side = random.between(-1, 1);
    const float2 foot = {width * (0.5f + 0.24f * side), height * 0.99f};
    const float tall = height * random.between(0.30f, 0.62f) * (1 - 0.4f * side * side);
    // Lean is a share of the height here, and no clamp is needed: the outermost foot is at 379,
    // its blade at most 95 tall and leaning 76, which ends at 455 of 512.
    paintBlade(picture, foot, tall, tall * (0.5f * side + random.between(-0.3f, 0.3f)), 2.3f,
               (random.chance(0.25f) ? straw : fresh) * random.between(0.75f, 1.1f));
  }
  for (int i = 0; i < 17; ++i) {
    const Stalk stalk =
        paintStalk(picture, random.between(-0.8f, 0.8f), random.between(0.6f, 0.9f), straw * 0.9f, random);
    // Starting 14 pixels under the tip makes the grains run from 20 below it to about 12 above, so
    // the bare end of the stalk is hidden.
    grassHead(picture, stalk.top + float2{0, 14}, stalk.lean, random);
  }
}

void paintScabious(Painter& picture, Random& random) {
  for (int i = 0; i < 13; ++i) {
    const Stalk stalk =
        paintStalk(picture, random.between(-1, 1), random.between(0.45f, 0.85f), fresh * 0.9f, random);
    const float3 petal = pv::mix(float3{0.56f, 0.45f, 0.74f}, float3{0.70f, 0.40f, 0.62f}, random.unit());
    for (int k = 0; k < 26; ++k) {
      const float angle = random.unit() * 6.2831853f, out = 7 * std::sqrt(random.unit());
      picture.leaf(stalk.top + float2{std::cos(angle) * out, 0.6f * std::sin(angle) * out}, 3, 1.5f, angle,
                   petal * random.between(0.75f, 1.1f));
    }
    for (int leaf = 0; leaf < 5; ++leaf) {
      // Up to 0.6 of the height a stalk has bent by less than 8 pixels, so these leaves are placed
      // from the foot without following the curve.
      const float t = random.between(0.1f, 0.6f);
      picture.leaf({stalk.foot.x + random.between(-9, 9), stalk.foot.y + (stalk.top.y - stalk.foot.y) * t}, 8,
                   2, random.between(-0.7f, 0.7f), fresh * random.between(0.7f, 1.0f));
    }
  }
}

// Paints from back to front: later blades lie over earlier ones and are shorter and lighter, which
// gives the tuft its depth. The flowers come after all blades.
void paintTuft(Painter& picture, const Kind& kind, Random& random) {
  for (int i = 0; i < kind.blades; ++i) {
    const float front = static_cast<float>(i) / static_cast<float>(kind.blades);
    // Low towards both ends, so that neighbours grow into each other.
    const float side = random.between(-1, 1), rim = 1 - 0.55f * side * side;
    const float2 foot = {width * (0.5f + 0.42f * side), height * (0.995f - 0.03f * random.unit())};
    const float tall = height * kind.tall * rim * (1 - 0.35f * front) * random.between(0.45f, 1.0f);
    // The lean is held to what is left beside the foot, less 4 pixels, so that no tip leaves the
    // picture. A foot at the far right stands at 471 and has 37 pixels of room. Since feet keep
    // 0.08 of the width from the edge, room stays above 0, as std::clamp needs its bounds in
    // order.
    const float room = std::min(foot.x, width - foot.x) - 4;
    const float lean = std::clamp(tall * (0.25f * side + random.between(-0.45f, 0.45f)), -room, room);
    const float shade = 0.72f + 0.34f * front + random.between(-0.14f, 0.14f);
    paintBlade(picture, foot, tall, lean, kind.thick * random.between(0.7f, 1.2f),
               (random.chance(kind.dry) ? straw : fresh) * shade);
  }
  for (int i = 0; i < kind.heads; ++i) {
    // Each stalk gets a strip of its own, so flowers neither bunch up nor leave a gap: the first
    // of four stands between -0.95 and -0.55.
    const float side =
        (static_cast<float>(i) + random.between(0.1f, 0.9f)) / static_cast<float>(kind.heads) * 2 - 1;
    const float2 foot = {width * (0.5f + 0.36f * side), height * 0.98f};
    const float tall = height * random.between(0.60f, 0.82f), lean = random.between(-28, 28);
    // The tip that paintBlade answers is where the flower goes.
    kind.head(picture, paintBlade(picture, foot, tall, lean, 1.7f, fresh * 0.95f), lean, random);
  }
}
}  // namespace

void makeSward(const std::string& folder) {
  // The order here is the order on the sheet, row by row: the daisies, number 4, open the second
  // row. Moving an entry moves its picture.
  constexpr Kind kinds[] = {{190, 0.84f, 3.3f, 0.04f, 0, nullptr},   {175, 0.92f, 3.5f, 0.12f, 0, nullptr},
                            {125, 0.70f, 3.5f, 0.10f, 9, grassHead}, {135, 0.80f, 3.4f, 0.30f, 5, grassHead},
                            {110, 0.52f, 3.4f, 0.05f, 7, daisy},     {100, 0.50f, 3.4f, 0.05f, 9, clover},
                            {110, 0.52f, 3.8f, 0.05f, 4, dandelion}, {115, 0.62f, 3.3f, 0.08f, 9, buttercup}};
  constexpr void (*tall[])(Painter&, Random&) = {paintParsley, paintDock, paintPlumes, paintScabious};
  constexpr int low = static_cast<int>(std::size(kinds));
  // Each cell must have exactly one painter; this also keeps number - low within tall.
  static_assert(low + std::size(tall) == across * down);
  Painter sheet(width * across, height * down);
  // The numbers may run in any order and at once: each has its own picture and random numbers and
  // writes only its own cell of the shared sheet.
  pv::parallelFor(across * down, [&](int number) {
    Painter picture(width, height);
    // Seeded by the number alone, so a picture comes out the same however the work is shared out.
    Random random(static_cast<std::uint64_t>(number) + 300);
    if (number < low) {
      // Leaves go first, so that the blades of the tuft grow over them.
      if (kinds[number].head == clover) paintLeaves(picture, 60, random);
      paintTuft(picture, kinds[number], random);
    } else {
      tall[number - low](picture, random);
    }
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        const pv::float4 texel = picture.at(x, y);
        // The picture's alpha becomes the strength of the blend. Number 6 is column 2 of row 1, so
        // its corner lies at 1024, 256.
        sheet.blend(number % across * width + x, number / across * height + y, {texel.x, texel.y, texel.z},
                    texel.w);
      }
    }
  });
  sheet.saveWebp(pv::joinPath(folder, "textures/meadow/sward.webp"), 88);
}
