/*
 * Works out the light of sun, sky and moon for any altitude of the sun, in the style of a given
 * look. A table holds typical colours by altitude; skyKey blends its two nearest rows. skyLight
 * does so for the look's own sun and for the present one, and scales the look by the ratio of the
 * two. A world's peculiar colours thus survive the change of hour, and moonlight is added on top.
 */
#include "pv/sky/light.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace pv::sky {

namespace {

// The sun's colour is multiplied by sunIntensity, sky and ground by ambient. Zenith, horizon and
// glow already hold their brightness.
struct Row {
  double altitude;
  double3 sun;
  double sunIntensity;
  double3 zenith, horizon, glow, sky;
  double ambient;
  double3 ground;
  double exposure;
};

// Altitudes must rise from row to row, as skyKey searches upwards and divides by their difference.
// The sun's intensity is 0 up to -2 degrees.
constexpr std::array<Row, 10> rows = {{
    // clang-format off
    {-18, {0, 0, 0}, 0, {0.00055, 0.0007, 0.0012}, {0.0016, 0.00185, 0.0025}, {0.0016, 0.00185, 0.0025}, {0.42, 0.5, 0.9}, 0.016, {0.3, 0.32, 0.4}, 1.8},
    {-12, {0, 0, 0}, 0, {0.0024, 0.0036, 0.009}, {0.008, 0.0092, 0.017}, {0.014, 0.0125, 0.019}, {0.45, 0.53, 0.95}, 0.042, {0.32, 0.33, 0.4}, 1.85},
    {-8, {0, 0, 0}, 0, {0.022, 0.036, 0.095}, {0.085, 0.078, 0.135}, {0.22, 0.125, 0.125}, {0.55, 0.6, 0.95}, 0.25, {0.36, 0.34, 0.4}, 1.65},
    {-5, {1, 0.3, 0.14}, 0, {0.075, 0.11, 0.26}, {0.3, 0.25, 0.36}, {0.7, 0.34, 0.25}, {0.64, 0.64, 0.95}, 0.8, {0.4, 0.36, 0.42}, 1.3},
    {-2, {1, 0.36, 0.18}, 0, {0.15, 0.21, 0.42}, {0.5, 0.44, 0.6}, {1, 0.5, 0.32}, {0.72, 0.7, 0.96}, 1.7, {0.44, 0.38, 0.42}, 1.05},
    {4, {1, 0.5, 0.22}, 3.1, {0.17, 0.28, 0.54}, {0.74, 0.58, 0.6}, {1.25, 0.66, 0.34}, {0.84, 0.77, 0.9}, 2.45, {0.66, 0.52, 0.38}, 1},
    {11, {1, 0.63, 0.34}, 4.2, {0.17, 0.35, 0.66}, {0.86, 0.74, 0.66}, {1.25, 0.84, 0.5}, {0.84, 0.82, 0.9}, 2.3, {0.66, 0.54, 0.36}, 1},
    {22, {1, 0.76, 0.5}, 4.5, {0.15, 0.38, 0.72}, {0.76, 0.8, 0.82}, {1.05, 0.9, 0.68}, {0.78, 0.84, 0.95}, 2.05, {0.54, 0.5, 0.33}, 1},
    {46, {1, 0.89, 0.74}, 4.6, {0.13, 0.36, 0.74}, {0.7, 0.8, 0.9}, {0.92, 0.92, 0.84}, {0.74, 0.85, 1}, 2.05, {0.48, 0.47, 0.34}, 1},
    {70, {1, 0.93, 0.82}, 4.7, {0.12, 0.34, 0.74}, {0.68, 0.79, 0.9}, {0.9, 0.92, 0.88}, {0.73, 0.85, 1}, 2.05, {0.48, 0.47, 0.34}, 1},
    // clang-format on
}};

double3 operator*(const double3& a, double s) {
  return {a.x * s, a.y * s, a.z * s};
}
double3 operator*(const double3& a, const double3& b) {
  return {a.x * b.x, a.y * b.y, a.z * b.z};
}
double3 operator+(const double3& a, const double3& b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z};
}
double mix(double a, double b, double f) {
  return a + (b - a) * f;
}
double3 mix(const double3& a, const double3& b, double f) {
  return {mix(a.x, b.x, f), mix(a.y, b.y, f), mix(a.z, b.z, f)};
}

// The table holds zeros, which would otherwise divide.
double ratio(double to, double from) {
  return to / std::max(1e-4, from);
}
double3 ratio(const double3& to, const double3& from) {
  return {ratio(to.x, from.x), ratio(to.y, from.y), ratio(to.z, from.z)};
}

}  // namespace

// The weights add up to 1, so a grey keeps its value.
double luminance(const double3& c) {
  return 0.2126 * c.x + 0.7152 * c.y + 0.0722 * c.z;
}

// Altitudes beyond the table take its first or last row. At 1 degree, halfway between the rows for
// -2 and 4, the sun's intensity is 1.55 and the exposure 1.025.
SkyKey skyKey(double sunAltitude) {
  std::size_t upper = 1;
  while (upper + 1 < rows.size() && sunAltitude > rows[upper].altitude) upper++;
  const Row &a = rows[upper - 1], &b = rows[upper];
  const double f = std::clamp((sunAltitude - a.altitude) / (b.altitude - a.altitude), 0.0, 1.0);
  const double ambient = mix(a.ambient, b.ambient, f);
  return {.sun = mix(a.sun, b.sun, f) * mix(a.sunIntensity, b.sunIntensity, f),
          .sky = mix(a.sky, b.sky, f) * ambient,
          .ground = mix(a.ground, b.ground, f) * ambient,
          .zenith = mix(a.zenith, b.zenith, f),
          .horizon = mix(a.horizon, b.horizon, f),
          .glow = mix(a.glow, b.glow, f),
          .exposure = mix(a.exposure, b.exposure, f)};
}

SkyLight skyLight(const LookRecord& look, const Horizontal& sun, const MoonRecord& moon) {
  const SkyKey own = skyKey(std::clamp(look.sunAltitude, -2.0, 70.0)), now = skyKey(sun.altitude);
  // The edges run downwards: 0 while the sun is above -4 degrees, 1 once it is below -10.
  const double dark = smoothstep(-4, -10, sun.altitude);
  // A half moon gives clearly less than half the light: 0.5 to the power of 1.3 is about 0.41.
  const double moonlight = std::pow(moon.lit, 1.3) * smoothstep(-1, 8, moon.altitude);
  const double3 moonSky =
      double3{0.0005, 0.00085, 0.002} * (smoothstep(-2, 30, moon.altitude) * moon.lit * dark);

  SkyLight out;
  // At -3 degrees the table's sun is already black, and moonlight starts only below -8. The change
  // of source, and the swing of direction between -5 and -8, therefore happen while no light
  // shines.
  out.moonlit = sun.altitude < -3;
  // Light never comes from below the ground: half a degree is the least.
  if (out.moonlit) {
    // When the moon is down or new, the night is lit as if half of it stood there: without a side from which light comes
    // nothing would have a shape.
    const double asSeen = std::max(moonlight, 0.45);
    const double strength =
        smoothstep(-8, -12, sun.altitude) * 0.41 * ratio(luminance(look.sun), luminance(own.sun)) * asSeen;
    out.light = double3{0.62, 0.72, 1} * strength;
    // From the evening's glow it moves to the moon while neither shines.
    const double3 side =
        mix(direction(sun.azimuth, 0.5), direction(moon.azimuth, std::max(moon.altitude, 28.0)),
            smoothstep(-5, -8, sun.altitude));
    // A blend of two directions is shorter than either, so it is brought back to length 1.
    out.direction = side * (1 / std::sqrt(dot(side, side)));
  } else {
    out.light = ratio(now.sun, own.sun) * look.sun;
    out.direction = direction(sun.azimuth, std::max(sun.altitude, 0.5));
  }
  const double ambient = luminance(now.sky);
  // Adds moonlight to the ambient light as a factor, which keeps the sky's hue. Below -18 degrees
  // the table's ambient luminance is about 0.0082, so a high full moon makes it some 8.5 times
  // brighter. By day the factor is 1.
  const double gain = ratio(dark * moonlight * 0.0615 + ambient, ambient);
  out.sky = ratio(now.sky, own.sky) * look.sky * gain;
  out.ground = ratio(now.ground, own.ground) * look.ground * gain;
  // Horizon and fog share this ratio, so that distant land goes on fading into the sky behind it.
  const double3 air = ratio(now.horizon, own.horizon);
  out.zenith = ratio(now.zenith, own.zenith) * look.zenith + moonSky * 6;
  out.horizon = air * look.horizon + moonSky * 6;
  out.glow = ratio(now.glow, own.glow) * look.glow + moonSky * 4;
  out.fog = air * look.fog + moonSky * 3;
  // Needs no floor for the divisor, as the table's exposures are all 1 or more.
  out.exposure = now.exposure * look.exposure / own.exposure;
  out.sunRatio = ratio(luminance(now.sun), luminance(own.sun));
  // Day and night are separate ramps and need not add up to 1. With the sun at -6 degrees day is 0
  // and night only about 0.35.
  out.day = smoothstep(-6, 6, sun.altitude);
  out.night = 1 - smoothstep(-12, -2, sun.altitude);
  return out;
}

}  // namespace pv::sky
