#include "pv/sky/astronomy.h"

#include <algorithm>
#include <cmath>

namespace pv::sky {

namespace {
double sinDeg(double a) {
  return std::sin(a * degree);
}
double cosDeg(double a) {
  return std::cos(a * degree);
}
double asinDeg(double v) {
  return std::asin(std::clamp(v, -1.0, 1.0)) / degree;
}
double atan2Deg(double y, double x) {
  return wrapDegrees(std::atan2(y, x) / degree);
}

double daysSince2000(double instant) {
  return instant / dayMs + 2440587.5 - 2451545;
}
double centuries(double instant) {
  return daysSince2000(instant) / 36525;
}
}  // namespace

double wrapDegrees(double angle) {
  const double wrapped = std::fmod(angle, 360);
  return wrapped < 0 ? wrapped + 360 : wrapped;
}

double smoothstep(double a, double b, double x) {
  const double s = std::clamp((x - a) / (b - a), 0.0, 1.0);
  return s * s * (3 - 2 * s);
}

double dot(const double3& a, const double3& b) {
  return a.x * b.x + a.y * b.y + a.z * b.z;
}

double3 direction(double azimuth, double altitude) {
  return {sinDeg(azimuth) * cosDeg(altitude), sinDeg(altitude), -cosDeg(azimuth) * cosDeg(altitude)};
}

SunPosition sunPosition(double instant) {
  const double t = centuries(instant);
  const double anomaly = 357.52911 + 35999.05029 * t - 0.0001537 * t * t;
  const double mean = wrapDegrees(280.46646 + 36000.76983 * t + 0.0003032 * t * t);
  const double centre = (1.914602 - 0.004817 * t - 0.000014 * t * t) * sinDeg(anomaly) +
                        (0.019993 - 0.000101 * t) * sinDeg(2 * anomaly) + 0.000289 * sinDeg(3 * anomaly);
  const double node = 125.04 - 1934.136 * t;
  const double longitude = mean + centre - 0.00569 - 0.00478 * sinDeg(node);
  const double obliquity = 23.439291 - 0.0130042 * t + 0.00256 * cosDeg(node);
  return {atan2Deg(cosDeg(obliquity) * sinDeg(longitude), cosDeg(longitude)),
          asinDeg(sinDeg(obliquity) * sinDeg(longitude)), wrapDegrees(longitude)};
}

MoonPosition moonPosition(double instant) {
  const double t = centuries(instant);
  const double longitude = 218.32 + 481267.881 * t + 6.29 * sinDeg(135 + 477198.87 * t) -
                           1.27 * sinDeg(259.3 - 413335.36 * t) + 0.66 * sinDeg(235.7 + 890534.22 * t) +
                           0.21 * sinDeg(269.9 + 954397.74 * t) - 0.19 * sinDeg(357.5 + 35999.05 * t) -
                           0.11 * sinDeg(186.5 + 966404.03 * t);
  const double latitude = 5.13 * sinDeg(93.3 + 483202.02 * t) + 0.28 * sinDeg(228.2 + 960400.89 * t) -
                          0.28 * sinDeg(318.3 + 6003.15 * t) - 0.17 * sinDeg(217.6 - 407332.21 * t);
  const double parallax = 0.9508 + 0.0518 * cosDeg(135 + 477198.87 * t) +
                          0.0095 * cosDeg(259.3 - 413335.36 * t) + 0.0078 * cosDeg(235.7 + 890534.22 * t) +
                          0.0028 * cosDeg(269.9 + 954397.74 * t);
  const double obliquity = 23.439291 - 0.0130042 * t;
  const double across = cosDeg(latitude) * sinDeg(longitude);
  return {atan2Deg(across * cosDeg(obliquity) - sinDeg(latitude) * sinDeg(obliquity),
                   cosDeg(longitude) * cosDeg(latitude)),
          asinDeg(sinDeg(obliquity) * across + sinDeg(latitude) * cosDeg(obliquity)), wrapDegrees(longitude),
          latitude, parallax};
}

double siderealTime(double instant, double longitude) {
  const double t = centuries(instant);
  const double greenwich =
      280.46061837 + 360.98564736629 * daysSince2000(instant) + 0.000387933 * t * t - t * t * t / 38710000;
  return wrapDegrees(wrapDegrees(greenwich) + longitude);
}

Horizontal toHorizontal(double rightAscension, double declination, double latitude, double siderealTime) {
  const double hour = siderealTime - rightAscension;
  const double altitude =
      asinDeg(sinDeg(latitude) * sinDeg(declination) + cosDeg(latitude) * cosDeg(declination) * cosDeg(hour));
  const double north =
      cosDeg(latitude) * sinDeg(declination) - sinDeg(latitude) * cosDeg(declination) * cosDeg(hour);
  return {atan2Deg(-cosDeg(declination) * sinDeg(hour), north), altitude};
}

double sunAltitude(double instant, const Place& place) {
  const SunPosition sun = sunPosition(instant);
  return toHorizontal(sun.rightAscension, sun.declination, place.latitude,
                      siderealTime(instant, place.longitude))
      .altitude;
}

Rows equatorialRows(double instant, const Place& place) {
  const double time = siderealTime(instant, place.longitude), latitude = place.latitude;
  return {{{-sinDeg(time), cosDeg(time), 0},
           {cosDeg(latitude) * cosDeg(time), cosDeg(latitude) * sinDeg(time), sinDeg(latitude)},
           {sinDeg(latitude) * cosDeg(time), sinDeg(latitude) * sinDeg(time), -cosDeg(latitude)}}};
}

Rows galacticRows(double instant, const Place& place) {
  static constexpr Rows galaxy = {{{-0.0548755604162154, -0.873437090234885, -0.4838350155487132},
                                   {0.4941094278755837, -0.4448296299600112, 0.746982244497219},
                                   {-0.8676661490190047, -0.1980763734312015, 0.4559837761750669}}};
  const Rows scene = equatorialRows(instant, place);
  Rows rows;
  for (std::size_t i = 0; i < rows.size(); i++) {
    rows[i] = {dot(galaxy[i], scene[0]), dot(galaxy[i], scene[1]), dot(galaxy[i], scene[2])};
  }
  return rows;
}

}  // namespace pv::sky
