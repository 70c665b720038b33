/*
 * Builds the colours and numbers that describe how water looks. A palette starts as a copy of a
 * named style, may be tinted, and may then have single values replaced by those of a Json object.
 * paletteUniforms packs the result into four vectors.
 */
#include "pv/stage/water_palette.h"

#include <algorithm>
#include <cmath>

namespace pv::water {
namespace {

// The first style also serves for names that aren't in the list.
const Palette styles[] = {
    {"clear", {0.3, 0.42, 0.3}, {0.01, 0.085, 0.11}, {0.92, 0.95, 0.96}, 4.5, 0.85, 0.06, 0.4, 0.25},
    {"river", {0.16, 0.21, 0.17}, {0.02, 0.045, 0.045}, {0.88, 0.9, 0.88}, 1.4, 0.45, 0.08, 0.5, 0.15},
    {"tannic", {0.22, 0.12, 0.045}, {0.012, 0.008, 0.004}, {0.85, 0.82, 0.74}, 0.9, 0.25, 0.07, 0.4, 0.05},
    {"glacial", {0.09, 0.36, 0.33}, {0.006, 0.105, 0.135}, {0.9, 0.95, 0.95}, 2.2, 0.35, 0.05, 0.3, 0.55}};

template <typename F>
double3 each(double3 colour, F f) {
  return {f(colour.x), f(colour.y), f(colour.z)};
}

bool isFinite(double3 colour) {
  return std::isfinite(colour.x) && std::isfinite(colour.y) && std::isfinite(colour.z);
}

double held(double value) {
  return std::clamp(value, 0.0, 1.0);
}

// The styles are published with six decimals.
double3 sixDecimals(double3 colour) {
  // Rounds to the nearest step: 0.1234567 becomes 0.123457.
  return each(colour, [](double v) { return std::floor(v * 1'000'000 + 0.5) / 1'000'000; });
}

// Takes three usable channels or nothing: if one is missing or not finite, the colour stays as it
// was.
void takeColour(const Json& value, double3& colour) {
  if (value.size() < 3) return;
  const auto channel = [&](std::size_t i) { return value.at(i).asNumber().value_or(NAN); };
  const double3 given = {channel(0), channel(1), channel(2)};
  if (isFinite(given)) colour = given;
}

float4 row(double3 colour, double w) {
  return {static_cast<float>(colour.x), static_cast<float>(colour.y), static_cast<float>(colour.z),
          static_cast<float>(w)};
}

}  // namespace

Palette paletteForStyle(std::string_view style, const std::optional<double3>& tint) {
  const auto found = std::ranges::find(styles, style, &Palette::style);
  Palette palette = found == std::end(styles) ? styles[0] : *found;
  if (tint && isFinite(*tint)) {
    palette.deep = each(*tint, held);
    // The tint itself becomes the deep colour, and a brighter one is mixed half and half into the
    // shallow colour. For a red of 0.5 in the clear style, 2.2 * 0.5 is held at 1, and (0.3 + 1) /
    // 2 gives 0.65.
    const double3 bright = each(*tint, [](double v) { return held(2.2 * v); });
    const double3 shallow = palette.shallow;
    palette.shallow = {(shallow.x + bright.x) / 2, (shallow.y + bright.y) / 2, (shallow.z + bright.z) / 2};
  }
  // Rounding comes after the tint, so that mixed colours have six decimals too.
  palette.shallow = sixDecimals(palette.shallow);
  palette.deep = sixDecimals(palette.deep);
  return palette;
}

Palette readPalette(const Json& palette, std::string_view defaultStyle) {
  // The style named in the palette goes before the default. It has to be loaded first, because
  // what follows only overwrites the values that are given.
  Palette out = paletteForStyle(jsonStringOr(palette["style"], defaultStyle));
  takeColour(palette["shallow"], out.shallow);
  takeColour(palette["deep"], out.deep);
  takeColour(palette["foam"], out.foam);
  // The pointers lead into out, so the loop below writes straight to its fields.
  const std::pair<const char*, double*> numbers[] = {{"extinction", &out.extinction},
                                                     {"bed", &out.bed},
                                                     {"roughness", &out.roughness},
                                                     {"normalScale", &out.normalScale},
                                                     {"scatter", &out.scatter}};
  for (const auto& [name, value] : numbers) {
    const auto given = palette[name].asNumber();
    if (given && std::isfinite(*given)) *value = *given;
  }
  // Extinction has to stay above 0: a given 0 or -2 becomes 1.
  if (!(out.extinction > 0)) out.extinction = 1;
  return out;
}

std::array<float4, 4> paletteUniforms(const Palette& palette) {
  // The fourth place of each colour carries a number. Whoever reads these vectors relies on this
  // order.
  return {row(palette.shallow, palette.extinction), row(palette.deep, palette.bed),
          row(palette.foam, palette.roughness), row({palette.normalScale, palette.scatter, 0}, 0)};
}

}  // namespace pv::water
