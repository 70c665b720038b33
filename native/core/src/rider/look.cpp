/*
 * Checks and converts the colours and styles a rider can choose, between saved numbers, hex text,
 * HSV, a skin tone slider and factors for drawing. A colour is one number, 0xRRGGBB, and -1 means
 * that none is chosen. Hair styles and faces are row numbers in the tables here, and a number
 * outside a table becomes row 0. toRenderLook puts a saved look through these checks, and
 * hairShaderColour and skinTint work from its result. The functions keep no state.
 */
#include "pv/rider/look.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "pv/base/text.h"

namespace pv::look {
namespace {

// Looks store the row number, so moving a row would change the hair of looks already saved.
constexpr struct {
  const char *label, *asset;
} hairStyles[] = {
    {"Short", ""},      {"Ponytail", "ponytail"},  {"None", ""}, {"Long", "long"}, {"Bob", "bob"},
    {"Braid", "braid"}, {"Short, full", "cropped"}};
constexpr const char* faces[] = {"Clean", "Stubble", "Moustache", "Goatee", "Beard"};

// Goes from light to dark. skinToneToSlider depends on the luminance falling from each tone to the
// next.
constexpr std::int32_t skinTones[] = {0xEFCDB6, 0xE3B594, 0xD19F7C, 0xBD8763, 0xA3704C,
                                      0x875838, 0x6A4129, 0x4D2E1D, 0x352015};
// Nine tones have eight gaps between them, and the slider runs over the gaps.
constexpr int lastTone = static_cast<int>(std::size(skinTones)) - 1;
constexpr float3 photographedSkin = {0.8f, 0.62f, 0.53f};
constexpr float3 photographedHair = {0.075f, 0.062f, 0.055f};

template <typename List>
std::size_t rowOf(const List& list, std::int32_t value) {
  return value >= 0 && static_cast<std::size_t>(value) < std::size(list) ? static_cast<std::size_t>(value)
                                                                         : 0;
}

std::int32_t checkedColour(std::int32_t value) {
  return value >= 0 && value <= 0xFFFFFF ? value : -1;
}

std::int32_t colourOf(float3 channels) {
  // Without the clamp a channel above 1 would spill into the bits of its neighbour. 0.5 becomes
  // 127.5 and rounds to 128.
  const auto byte = [](float v) { return static_cast<std::int32_t>(std::lround(clamp01(v) * 255)); };
  return byte(channels.x) << 16 | byte(channels.y) << 8 | byte(channels.z);
}

float luminance(std::int32_t colour) {
  return dot(channelsOf(colour), {0.299f, 0.587f, 0.114f});
}

}  // namespace

// Fields 6, 8 and 9 are choices from a list; any other number is checked as a colour.
std::int32_t checkLookValue(int field, std::int32_t value) {
  if (field == 6) return static_cast<std::int32_t>(rowOf(hairStyles, value));
  if (field == 8) return static_cast<std::int32_t>(rowOf(faces, value));
  if (field == 9) return value == 1 ? 1 : 0;
  return checkedColour(value);
}

RenderLook toRenderLook(const RiderLook& saved) {
  return {.jersey = checkedColour(saved.jersey),
          .bibs = checkedColour(saved.bibs),
          .helmet = checkedColour(saved.helmet),
          .bike = checkedColour(saved.bike),
          .shoes = checkedColour(saved.shoes),
          .hair = checkedColour(saved.hair),
          .skin = checkedColour(saved.skin),
          .hairStyle = checkLookValue(6, saved.hairStyle),
          .face = checkLookValue(8, saved.face),
          .darkLenses = saved.glasses != 1};
}

std::string_view hairStyleLabel(std::int32_t style) {
  // The result points into a constant table, so it stays valid for as long as the program runs.
  return hairStyles[rowOf(hairStyles, style)].label;
}
std::string_view hairStyleAsset(std::int32_t style) {
  return hairStyles[rowOf(hairStyles, style)].asset;
}
std::string_view faceFeatureName(std::int32_t face) {
  return faces[rowOf(faces, face)];
}

std::string formatHexColour(std::int32_t colour) {
  // The mask keeps six digits even for a negative number, so -1 is written as #FFFFFF.
  return formatString("#%06X", static_cast<unsigned>(colour) & 0xFFFFFFu);
}

// Reads six digits or the short form of three, and returns -1 for anything else. Both readings
// grow in the same pass and the count of digits decides at the end: "#1af" gives 0x11AAFF. Spaces,
// tabs and # are skipped wherever they stand.
std::int32_t parseHexColour(std::string_view text) {
  std::int32_t colour = 0;
  int digits = 0, shortForm = 0;
  for (const char c : text) {
    if (c == ' ' || c == '\t' || c == '#') continue;
    // Setting this bit turns a capital letter into its small one, so one range check covers both.
    const char lower = static_cast<char>(c | 0x20);
    const int digit = c >= '0' && c <= '9' ? c - '0' : lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
    if (digit < 0 || ++digits > 6) return -1;
    colour = colour << 4 | digit;
    shortForm = shortForm << 8 | digit * 0x11;
    // A fourth digit rules the short form out, and clearing it keeps the shifts from piling up.
    if (digits > 3) shortForm = 0;
  }
  return digits == 6 ? colour : digits == 3 ? shortForm : -1;
}

Hsv rgbToHsv(std::int32_t colour) {
  const float3 c = channelsOf(colour);
  const float high = std::max({c.x, c.y, c.z}), range = high - std::min({c.x, c.y, c.z});
  Hsv out;
  out.value = high;
  out.saturation = high <= 1e-6f ? 0 : range / high;
  // A grey has no hue, and the division below would be by nearly zero, so the hue keeps its
  // default.
  if (range <= 1e-6f) return out;
  if (c.x == high) {
    // Hue is counted in sixths of the circle from red. Between blue and red the difference is
    // negative, and adding 6 brings it back: 0xFF0080 gives -0.5 + 6 = 5.5, about 0.92 after the
    // division.
    out.hue = (c.y - c.z) / range + (c.z > c.y ? 6.0f : 0.0f);
  } else {
    out.hue = c.y == high ? (c.z - c.x) / range + 2 : (c.x - c.y) / range + 4;
  }
  out.hue /= 6;
  return out;
}

std::int32_t hsvToRgb(Hsv hsv) {
  const float s = clamp01(hsv.saturation), v = clamp01(hsv.value);
  // Hue goes round, so 1.25 counts as 0.25 and gives h = 1.5: sector 1, halfway through.
  const float h = (hsv.hue - std::floor(hsv.hue)) * 6;
  // A tiny negative hue can round up to a full 6, which would read past the six sectors.
  const int sector = std::min(static_cast<int>(h), 5);
  const float f = h - static_cast<float>(sector);
  const float p = v * (1 - s), q = v * (1 - s * f), t = v * (1 - s * (1 - f));
  const float3 sectors[] = {{v, t, p}, {q, v, p}, {p, v, t}, {p, q, v}, {t, p, v}, {v, p, q}};
  return colourOf(sectors[sector]);
}

float skinToneToSlider(std::int32_t colour) {
  const float y = luminance(colour);
  for (int k = 0; k < lastTone; ++k) {
    const float lighter = luminance(skinTones[k]), darker = luminance(skinTones[k + 1]);
    // Stops at the first gap whose darker end is not lighter than the colour. A colour lighter
    // than all tones ends in gap 0 with a share of 0, and one darker than all falls through to 1.
    if (darker > y) continue;
    const float share = clamp01((lighter - y) / std::max(lighter - darker, 1e-4f));
    return (static_cast<float>(k) + share) / lastTone;
  }
  return 1;
}

std::int32_t sliderToSkinTone(float position) {
  const float at = clamp01(position) * lastTone;
  // Position 1 gives 8, and there is no tone after the last to blend with. Staying in gap 7 with a
  // share of 1 gives the last tone itself.
  const int i = std::min(static_cast<int>(at), lastTone - 1);
  return colourOf(mix(channelsOf(skinTones[i]), channelsOf(skinTones[i + 1]), at - static_cast<float>(i)));
}

float3 channelsOf(std::int32_t colour) {
  const auto channel = [&](int shift) { return static_cast<float>(colour >> shift & 255) / 255; };
  return {channel(16), channel(8), channel(0)};
}

float3 hairShaderColour(const RenderLook& look) {
  const float3 c = look.hair < 0 ? photographedHair * 1.6f : channelsOf(look.hair);
  // The power of 2.2 takes the colour from display values to roughly linear light. The doubling
  // can lift a channel above 1.
  return float3{std::pow(c.x, 2.2f), std::pow(c.y, 2.2f), std::pow(c.z, 2.2f)} * 2;
}

float3 skinTint(const RenderLook& look) {
  if (look.skin < 0) return {1, 1, 1};
  const float3 c = channelsOf(look.skin);
  // A factor relative to photographedSkin: a chosen red of 0.4 against its 0.8 gives 0.5. Without
  // a chosen skin the factor is 1.
  return {c.x / photographedSkin.x, c.y / photographedSkin.y, c.z / photographedSkin.z};
}

}  // namespace pv::look
