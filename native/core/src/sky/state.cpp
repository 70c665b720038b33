/*
 * Computes what the sky holds at one instant and place, and packs it for the shaders. computeState
 * places sun and moon first, since the light, the faintest visible star, the Milky Way and the
 * aurora all depend on them or on the same instant. nightBlock then turns that state into
 * uniforms. The aurora is drawn by lot from the number of the night, so the same night and place
 * give the same one.
 */
#include "pv/sky/state.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

#include "pv/base/number.h"

namespace pv::sky {

namespace {

float4 toFloat4(const double3& v, double w = 0) {
  return {static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z), static_cast<float>(w)};
}
float4 toFloat4(double x, double y, double z, double w) {
  return toFloat4({x, y, z}, w);
}

// Spreads the seed's bits, so that neighbouring nights get unrelated numbers. The products are
// meant to wrap.
std::uint32_t mixBits(std::uint32_t h) {
  h = (h ^ (h >> 16)) * 0x85ebca6bu;
  h = (h ^ (h >> 13)) * 0xc2b2ae35u;
  return h ^ (h >> 16);
}

// The night's index of disturbance: u is its place among all nights, 0 the wildest.
double disturbance(double u) {
  // Entry k is the share of nights that reach at least index k. For u = 0.25 the search stops at k
  // = 3, and halfway from 0.35 to 0.15 gives about 3.5. From 0.85 up the result is 0.
  static constexpr std::array<double, 11> atLeast = {1,    0.85,  0.6,   0.35,  0.15, 0.05,
                                                     0.02, 0.008, 0.003, 0.001, 0};
  std::size_t k = 0;
  while (k < 9 && atLeast[k + 1] > u) k++;
  if (k == 0) return 0;
  return static_cast<double>(k) + 0.999 * (atLeast[k] - u) / (atLeast[k] - atLeast[k + 1]);
}

}  // namespace

// With the sun at -13.5 degrees the knots give 5.1. A high full moon takes off 1.6, which leaves
// 3.5.
double faintestMagnitude(double sunAltitude, const MoonRecord& moon) {
  struct Knot {
    double altitude, magnitude;
  };
  static constexpr std::array<Knot, 7> knots = {
      {{-18, 6.2}, {-15, 5.6}, {-12, 4.6}, {-9, 3}, {-6, 1}, {-4, -1}, {-2, -3}}};
  std::size_t upper = 1;
  while (upper + 1 < knots.size() && sunAltitude > knots[upper].altitude) upper++;
  const Knot &a = knots[upper - 1], &b = knots[upper];
  const double f = std::clamp((sunAltitude - a.altitude) / (b.altitude - a.altitude), 0.0, 1.0);
  return a.magnitude + (b.magnitude - a.magnitude) * f - smoothstep(-2, 25, moon.altitude) * moon.lit * 1.6;
}

Aurora aurora(double instant, const Place& place) {
  // Longitude shifts the clock to local solar time, and the half day moves the change of number to
  // noon, so that one night keeps one aurora.
  const double night = std::floor((instant + place.longitude / 15 * hourMs - dayMs / 2) / dayMs);
  // The way through a signed integer lets a negative night number wrap; a negative double can't be
  // cast to an unsigned type directly.
  const std::uint32_t seed = 977u + static_cast<std::uint32_t>(toInt64(night)) * 2654435761u;
  Aurora out;
  out.kp = disturbance(mixBits(seed ^ 2654435769u) / 4294967296.0);

  constexpr double poleLatitude = 80.65, poleLongitude = -72.68;
  const double latitude = place.latitude * degree;
  const double fromPole = (place.longitude - poleLongitude) * degree;
  const double height = std::sin(latitude) * std::sin(poleLatitude * degree) +
                        std::cos(latitude) * std::cos(poleLatitude * degree) * std::cos(fromPole);
  out.geomagneticLatitude = std::asin(std::clamp(height, -1.0, 1.0)) / degree;
  const double magnetic = std::abs(out.geomagneticLatitude);
  // Degrees inside the aurora's edge, which moves towards the equator as kp grows. At kp 5 the
  // edge is at 53, so a magnetic latitude of 57 gives 4, and a crest of 56 degrees.
  out.poleward = magnetic - (66 - 2.6 * out.kp);
  if (magnetic >= 30) {
    out.strength = smoothstep(-4, 3, out.poleward) * (0.45 + 0.55 * smoothstep(2, 7, out.kp));
  }
  // Southern places look towards the opposite pole: latitude negated, longitude half a turn on.
  const bool south = out.geomagneticLatitude < 0;
  const double target = (south ? -poleLatitude : poleLatitude) * degree;
  const double across = ((south ? poleLongitude + 180 : poleLongitude) - place.longitude) * degree;
  out.azimuth = wrapDegrees(std::atan2(std::sin(across) * std::cos(target),
                                       std::cos(latitude) * std::sin(target) -
                                           std::sin(latitude) * std::cos(target) * std::cos(across)) /
                            degree);
  out.crest = 8 + 72 * std::clamp((out.poleward + 4) / 12, 0.0, 1.0);
  return out;
}

SkyState computeState(double instant, const Place& place, const LookRecord& look) {
  SkyState out;
  out.instant = instant;
  const double time = siderealTime(instant, place.longitude);
  const SunPosition sun = sunPosition(instant);
  out.sun = toHorizontal(sun.rightAscension, sun.declination, place.latitude, time);

  const MoonPosition moon = moonPosition(instant);
  const Horizontal seen = toHorizontal(moon.rightAscension, moon.declination, place.latitude, time);
  out.moon.azimuth = seen.azimuth;
  // Seen from the ground and not from the Earth's centre, the moon stands lower, by the full
  // parallax at the horizon and by nothing overhead.
  out.moon.altitude = seen.altitude - std::cos(seen.altitude * degree) * moon.parallax;
  const double elongation = (moon.longitude - sun.longitude) * degree;
  // The lit share of the disc: 0 when the moon stands with the sun, about a half at 90 degrees, 1
  // opposite.
  out.moon.lit = (1 - std::cos(elongation) * std::cos(moon.latitude * degree)) / 2;
  out.moonRadius = 0.2725 * moon.parallax;

  out.light = skyLight(look, out.sun, out.moon);
  out.faintestMagnitude = faintestMagnitude(out.sun.altitude, out.moon);
  out.equatorial = equatorialRows(instant, place);
  out.galactic = galacticRows(instant, place);
  // The height the Milky Way's band reaches at its best. With the galactic pole overhead the band
  // lies along the horizon and this is 0.
  const double peak = 90 - std::abs(std::asin(std::clamp(out.galactic[2].y, -1.0, 1.0)) / degree);
  // Any one factor can put it out: a sun above -11 degrees or a band on the horizon. The moon
  // takes at most nine tenths.
  out.milkyWay = (1 - smoothstep(-2, 20, out.moon.altitude) * out.moon.lit * 0.9) *
                 smoothstep(-11, -17, out.sun.altitude) * smoothstep(0, 20, peak);
  out.aurora = aurora(instant, place);
  out.night = out.sun.altitude < nightAltitude;
  return out;
}

NightUniforms nightBlock(const SkyState& s, bool starsOrMilkyWay) {
  NightUniforms n;
  n.eqX = toFloat4(s.equatorial[0]);
  n.eqY = toFloat4(s.equatorial[1]);
  n.eqZ = toFloat4(s.equatorial[2]);
  n.galX = toFloat4(s.galactic[0]);
  n.galY = toFloat4(s.galactic[1]);
  n.galZ = toFloat4(s.galactic[2]);
  const double night = s.light.night;
  // Below this altitude the moon's slots keep their defaults.
  if (s.moon.altitude > nightAltitude) {
    n.moon = toFloat4(direction(s.moon.azimuth, s.moon.altitude), 1.3 * s.moonRadius * degree);
    n.moonP = toFloat4(s.moon.lit, 0.35 + 2.4 * night, (1 - s.moon.lit) * 0.014 * night, s.moon.lit * night);
  }
  // Driver::visibleStarCount reads x as the faintest magnitude and y as a switch. Driver::step
  // replaces w in each frame.
  n.stars = toFloat4(s.faintestMagnitude, starsOrMilkyWay ? 1 : 0, 0.35, 1.3);
  n.mw.x = static_cast<float>(0.15 * s.milkyWay);
  const double moonless = 1 - smoothstep(-2, 20, s.moon.altitude) * s.moon.lit * 0.55;
  n.aurora = toFloat4(0.4 * s.aurora.strength * smoothstep(-9, -15, s.sun.altitude) * moonless,
                      s.aurora.azimuth * degree, s.aurora.crest * degree, 0);
  n.sun = toFloat4(direction(s.sun.azimuth, s.sun.altitude), s.light.day);
  // Driver::step fills the last two values for each frame, as it does the aurora's w.
  n.on = toFloat4(1, night, 0, 0);
  return n;
}

}  // namespace pv::sky
