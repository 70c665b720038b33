#pragma once
#include <array>

#include "pv/math/vector.h"

// Where sun and moon stand, by low-precision formulas that are good to a few hundredths of a degree (the moon
// to a third). Angles are degrees, instants milliseconds since 1970 UTC. The scene has x east, y up, z south.
namespace pv::sky {

inline constexpr double dayMs = 86400000, hourMs = 3600000, minuteMs = 60000;
inline constexpr double degree = 3.14159265358979323846 / 180;

struct Place {
  double latitude = 0, longitude = 0;  // north and east positive
};

struct SunPosition {
  double rightAscension = 0, declination = 0;
  double longitude = 0;  // apparent, along the ecliptic
};
struct MoonPosition {
  double rightAscension = 0, declination = 0;
  double longitude = 0, latitude = 0;  // ecliptic
  double parallax = 0;
};
struct Horizontal {
  double azimuth = 0;  // from north through east
  double altitude = 0;
};
using Rows = std::array<double3, 3>;

SunPosition sunPosition(double instant);
MoonPosition moonPosition(double instant);
double siderealTime(double instant, double longitude);
Horizontal toHorizontal(double rightAscension, double declination, double latitude, double siderealTime);
double sunAltitude(double instant, const Place& place);

Rows equatorialRows(double instant, const Place& place);  // from J2000 equatorial into the scene
Rows galacticRows(double instant, const Place& place);    // from the scene into galactic coordinates

double3 direction(double azimuth, double altitude);  // in the scene
double dot(const double3& a, const double3& b);
double wrapDegrees(double angle);  // into 0 to 360
// From 0 at a to 1 at b; with b below a the ramp falls.
double smoothstep(double a, double b, double x);

}  // namespace pv::sky
