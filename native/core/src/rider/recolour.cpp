/*
 * Repaints a texture in place, so that cloth, paint, skin, hair and beard take a look's colours
 * and keep the picture's shading. materialKind sorts a material by name, lookNeedsTexture tells
 * whether the look changes that kind, lookTextureKey names the result, and recolourTexture hands
 * the pixels to the painter for the kind. The painters work through Picture, which passes pixels
 * to a function and writes back what it returns. A negative colour leaves cloth, paint and skin as
 * they are.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "pv/base/text.h"
#include "pv/rider/look.h"

// The rider's pictures in the colours of a look.
namespace pv::look {
namespace {

constexpr float3 defaultHair = {0.075f, 0.062f, 0.055f};

float ramp(float a, float b, float x) {
  return smoothstep01((x - a) / (b - a));
}
float brightness(float3 c) {
  return 0.299f * c.x + 0.587f * c.y + 0.114f * c.z;
}
float3 atMostOne(float3 c) {
  return {std::min(c.x, 1.0f), std::min(c.y, 1.0f), std::min(c.z, 1.0f)};
}
float3 atLeast(float3 c, float low) {
  return {std::max(c.x, low), std::max(c.y, low), std::max(c.z, low)};
}

// The picture that is coloured; pixels as channels from 0 to 1.
struct Picture {
  // Held by reference, so the const methods still write into the caller's pixels. There are four
  // bytes to a pixel, and set leaves the fourth alone.
  std::vector<std::uint8_t>& pixels;
  int width, height;

  std::uint8_t* at(int x, int y) const {
    return &pixels[4 * (static_cast<std::size_t>(y) * static_cast<std::size_t>(width) +
                        static_cast<std::size_t>(x))];
  }
  float3 get(int x, int y) const {
    const std::uint8_t* p = at(x, y);
    return {static_cast<float>(p[0]) / 255, static_cast<float>(p[1]) / 255, static_cast<float>(p[2]) / 255};
  }
  void set(int x, int y, float3 c) const {
    const float channels[] = {c.x, c.y, c.z};
    std::uint8_t* p = at(x, y);
    // Rounded and not cut off, so that a pixel which no painter changes gets its old bytes back.
    for (int i = 0; i < 3; ++i) p[i] = static_cast<std::uint8_t>(std::lround(clamp01(channels[i]) * 255));
  }
  template <typename Colour>
  void each(Colour colour) const {
    // u and v are taken at the pixel's centre. The function sees one pixel at a time, before it is
    // overwritten; whatever needs a look at the whole picture has to be measured beforehand.
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        set(x, y,
            colour(get(x, y), (static_cast<float>(x) + 0.5f) / static_cast<float>(width),
                   (static_cast<float>(y) + 0.5f) / static_cast<float>(height), x, y));
      }
    }
  }
};

enum class Pale : std::uint8_t { stays, follows };  // light grey: printed on cloth, but a frame's own paint

// Pulls a pixel to a colour and keeps its shade; usual is the shade of the plain material.
float3 recolourPixel(float3 old, float3 target, float usual, Pale pale) {
  const float high = std::max({old.x, old.y, old.z});
  // Black has no saturation, and the test avoids dividing by zero.
  const float saturation = high <= 1e-4f ? 0 : (high - std::min({old.x, old.y, old.z})) / high;
  const float y = brightness(old);
  // Coloured pixels change, while grey and nearly black ones such as prints and seams stay. With
  // Pale::follows bright pixels change too, whatever their saturation.
  float weight = ramp(0.18f, 0.45f, saturation) * ramp(0.04f, 0.12f, high);
  if (pale == Pale::follows) weight = std::max(weight, ramp(0.55f, 0.75f, y));
  // A pixel of (0.8, 0.2, 0.2) has a brightness of about 0.38; with a usual of 0.42 it becomes
  // about 0.9 of the target. The floor of 0.035 leaves folds visible on black, and 1.7 limits the
  // highlights.
  return mix(old, atMostOne(atLeast(target, 0.035f) * std::min(y / usual, 1.7f)), weight);
}

void recolourCloth(const Picture& picture, const RenderLook& look) {
  picture.each([&](float3 old, float u, float v, int, int) {
    // Two areas of the picture hold the bibs; the rest counts as jersey.
    const bool shorts = (u < 0.39f && v < 0.46f) || (u < 0.15f && v > 0.7f && v < 0.86f);
    const std::int32_t colour = shorts ? look.bibs : look.jersey;
    return colour < 0 ? old : recolourPixel(old, channelsOf(colour), 0.42f, Pale::stays);
  });
}

float3 tintTo(std::int32_t skin, float3 average) {
  // The factor that carries the average to the wanted colour, channel by channel. The floor of
  // 0.05 keeps a dark average from giving huge factors.
  const float3 wanted = channelsOf(skin), from = atLeast(average, 0.05f);
  return {wanted.x / from.x, wanted.y / from.y, wanted.z / from.z};
}

void recolourLimbs(const Picture& picture, const RenderLook& look) {
  float3 sum;
  for (int y = 0; y < picture.height; y += 4) {
    for (int x = 0; x < picture.width; x += 4) sum += picture.get(x, y);
  }
  // Rounded up like the loops above: a width of 10 is sampled at 0, 4 and 8, which is (10 + 3) / 4
  // = 3.
  const int samples = (picture.width + 3) / 4 * ((picture.height + 3) / 4);
  const float3 tint = tintTo(look.skin, sum * (1 / static_cast<float>(samples)));
  picture.each([&](float3 old, float, float, int, int) { return old * tint; });
}

float3 skinOfFace(const Picture& picture) {
  const int middle = static_cast<int>(static_cast<float>(picture.height) * 0.24f);
  float3 sum;
  for (int row = -3; row <= 3; ++row) {
    for (int column = -3; column <= 3; ++column) {
      // In a very small picture the edge pixels count several times, so there are 49 samples at
      // any size.
      sum += picture.get(std::clamp(picture.width / 2 + column, 0, picture.width - 1),
                         std::clamp(middle + row, 0, picture.height - 1));
    }
  }
  return sum * (1 / 49.0f);
}

// Hair that was painted evenly looks like plastic.
float beardGrain(int x, int y) {
  // Mixes the pixel's place into a number with unsigned arithmetic, which may wrap. The same pixel
  // gets the same grain each time, between 0.72 and 1.
  std::uint32_t b = static_cast<std::uint32_t>(x) * 0x165667B1u + static_cast<std::uint32_t>(y) * 0x27D4EB2Fu;
  b = (b ^ (b >> 13)) * 0x4BF19F61u;
  return static_cast<float>((b ^ (b >> 16)) & 0x3FF) / 1023 * 0.28f + 0.72f;
}

// The eyes of those who ride without dark lenses, 0 to 1: they are white below any skin.
float eyes(float u, float v) {
  // Taking the distance from the middle folds both eyes into one ellipse. The mask is full inside
  // 0.85 of its radius and gone at 1.1.
  return 1 - ramp(0.85f, 1.1f, std::hypot((std::fabs(u - 0.505f) - 0.07f) / 0.021f, (v - 0.312f) / 0.0125f));
}

void recolourHead(const Picture& picture, const RenderLook& look) {
  const float3 own = skinOfFace(picture);
  const float3 tint = look.skin >= 0 ? tintTo(look.skin, own) : float3{1, 1, 1};
  const float3 scalp = look.skin >= 0 ? channelsOf(look.skin) : own;
  const float3 hair = atLeast(look.hair >= 0 ? channelsOf(look.hair) : defaultHair, 0.03f);
  picture.each([&](float3 c, float u, float v, int x, int y) {
    // Measured before the skin's tint, so that a dark skin colour is not mistaken for hair further
    // down.
    const float light = brightness(c), dark = 1 - ramp(0.24f, 0.42f, light);
    const bool skinOnly = (u > 0.34f && u < 0.68f && v > 0.21f) || v > 0.62f;
    if (look.skin >= 0) {
      // Dark pixels outside the skin's area are hair and take no tint; inside it they still take
      // 0.4. The eyes are left out.
      const float share = (1 - (skinOnly ? 0.6f : 1.0f) * dark) * (1 - eyes(u, v));  // brows keep some
      c = atMostOne(c * mix(float3{1, 1, 1}, tint, share));
    }
    if (!skinOnly) {
      // Hair keeps its strands: a brightness of 0.1 gives the hair colour itself, black gives 0.45
      // of it. A bare head gets the scalp's colour at 0.9 to 0.98, so that almost nothing of the
      // strands remains.
      const float strand = std::min(light / 0.1f, 2.6f);
      const float3 target = look.hairStyle == bareHead ? scalp * (std::min(strand, 2.0f) * 0.04f + 0.9f)
                                                       : atMostOne(hair * (strand * 0.55f + 0.45f));
      // The fade ends at 0.62, where the skin's area begins, so no edge shows there.
      c = mix(c, target, (1 - ramp(0.54f, 0.62f, v)) * dark);
    }
    if (look.face == 0) return c;
    const float beard = faceFeatureMask(look.face, u, v) * beardGrain(x, y);
    return mix(c, atMostOne(hair * (0.9f * light + 0.75f)), beard);
  });
}

}  // namespace

// Names must match exactly, in upper and lower case too; an unknown one gives none, and its
// picture stays.
MaterialKind materialKind(std::string_view name) {
  constexpr struct {
    std::string_view name;
    MaterialKind kind;
  } rows[] = {{"cloth", MaterialKind::cloth},        {"hat", MaterialKind::helmet},
              {"bicycle", MaterialKind::bicycle},    {"shoes", MaterialKind::shoes},
              {"Std_Skin_Head", MaterialKind::head}, {"Std_Skin_Arm", MaterialKind::limbs},
              {"Std_Skin_Leg", MaterialKind::limbs}};
  for (const auto& row : rows) {
    if (row.name == name) return row.kind;
  }
  return MaterialKind::none;
}

bool lookNeedsTexture(MaterialKind kind, const RenderLook& look) {
  switch (kind) {
    case MaterialKind::cloth:
      return look.jersey >= 0 || look.bibs >= 0;
    case MaterialKind::helmet:
      return look.helmet >= 0;
    case MaterialKind::bicycle:
      return look.bike >= 0;
    case MaterialKind::shoes:
      return look.shoes >= 0;
    case MaterialKind::head:
      // A bare head is the one hair style that counts here, since the painter tells no others
      // apart.
      return look.hair >= 0 || look.hairStyle == bareHead || look.skin >= 0 || look.face != 0;
    case MaterialKind::limbs:
      return look.skin >= 0;
    case MaterialKind::none:
      break;
  }
  return false;
}

std::string lookTextureKey(MaterialKind kind, const RenderLook& look) {
  // The key has to hold what the painter of the kind reads, or two different pictures would share
  // it. Adding 1 turns a colour of -1 into 0 and keeps it apart from black, which becomes 1.
  std::array<std::int32_t, 4> parts = {};
  switch (kind) {
    case MaterialKind::cloth:
      parts = {look.jersey + 1, look.bibs + 1};
      break;
    case MaterialKind::helmet:
      parts = {look.helmet + 1};
      break;
    case MaterialKind::bicycle:
      parts = {look.bike + 1};
      break;
    case MaterialKind::shoes:
      parts = {look.shoes + 1};
      break;
    case MaterialKind::head:
      parts = {look.hair + 1, look.hairStyle == bareHead ? 1 : 0, look.skin + 1, look.face};
      break;
    case MaterialKind::limbs:
      parts = {look.skin + 1};
      break;
    case MaterialKind::none:
      break;
  }
  const auto hex = [&](std::size_t i) { return static_cast<unsigned>(parts[i]); };
  return formatString("kit%d|%06x|%06x|%06x|%d", static_cast<int>(kind), hex(0), hex(1), hex(2), parts[3]);
}

void recolourTexture(std::vector<std::uint8_t>& pixels, int width, int height, MaterialKind kind,
                     const RenderLook& look) {
  // A picture without size, with too few bytes or with nothing to change is left as it was.
  if (width < 1 || height < 1 || !lookNeedsTexture(kind, look) ||
      pixels.size() < 4 * static_cast<std::size_t>(width) * static_cast<std::size_t>(height))
    return;
  const Picture picture = {pixels, width, height};
  // usual is the brightness at which a pixel takes exactly the target colour: a bright 0.8 for the
  // bicycle's paint, much less for helmet and shoes.
  const auto paint = [&](std::int32_t colour, float usual, Pale pale) {
    const float3 target = channelsOf(colour);
    picture.each([&](float3 old, float, float, int, int) { return recolourPixel(old, target, usual, pale); });
  };
  switch (kind) {
    case MaterialKind::cloth:
      return recolourCloth(picture, look);
    case MaterialKind::helmet:
      return paint(look.helmet, 0.3f, Pale::stays);
    case MaterialKind::bicycle:
      return paint(look.bike, 0.8f, Pale::follows);
    case MaterialKind::shoes:
      return paint(look.shoes, 0.36f, Pale::stays);
    case MaterialKind::head:
      return recolourHead(picture, look);
    case MaterialKind::limbs:
      return recolourLimbs(picture, look);
    case MaterialKind::none:
      return;
  }
}

// Builds each part of a beard from soft edges around the face's middle line and joins them by the
// larger value, so that overlaps do not grow denser. The result is a cover from 0 to 0.95; a face
// number outside 1 to 4 gives 0.
float faceFeatureMask(std::int32_t face, float u, float v) {
  if (face == 0) return 0;
  const float c = std::fabs(u - 0.505f);  // from the middle of the face
  const auto oval = [&](float wide, float centre, float high) {
    return std::hypot(c / wide, (v - centre) / high);
  };
  // Zero over the mouth and 1 around it; multiplied in at the end, it keeps the lips free in every
  // style.
  const float besideMouth = ramp(0.8f, 1.25f, oval(0.062f, 0.517f, 0.024f));
  // The last factor halves the cover on the middle line and is back to 1 at 0.012 beside it.
  const float moustache = (1 - ramp(0.066f, 0.092f, c)) * ramp(0.462f, 0.476f, v) *
                          (1 - ramp(0.498f, 0.508f, v)) * (1 - (1 - ramp(0, 0.012f, c)) * 0.5f);
  // The beard's upper edge goes from 0.492 near the middle to 0.387 at the sides.
  const float edge = 0.492f - 0.105f * ramp(0.09f, 0.225f, c);  // lower towards the middle
  const float jaw = (1 - ramp(0.86f, 1.04f, oval(0.245f, 0.47f, 0.19f))) *
                    ramp(edge - 0.012f, edge + 0.02f, v) * (1 - ramp(0.615f, 0.66f, v)) *
                    ramp(0.36f, 0.39f, v);
  const float chin = 1 - ramp(0.75f, 1.1f, oval(0.085f, 0.572f, 0.052f));
  // Narrow strips beside the mouth that join the moustache to the chin.
  const float corners = (1 - ramp(0.085f, 0.1f, c)) * ramp(0.045f, 0.06f, c) * ramp(0.48f, 0.5f, v) *
                        (1 - ramp(0.56f, 0.59f, v));
  float cover = 0;
  // Style 1 covers the same area as style 4 at about a third of the strength, so that the skin
  // shows through.
  if (face == 1) cover = std::max(moustache, jaw) * 0.34f;
  if (face == 2) cover = moustache * 0.92f;
  if (face == 3) cover = std::max({corners, chin, moustache}) * 0.92f;
  if (face == 4) cover = std::max(moustache, jaw) * 0.95f;
  return cover * besideMouth;
}

}  // namespace pv::look
