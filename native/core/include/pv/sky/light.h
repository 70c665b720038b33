#pragma once
#include "pv/math/vector.h"
#include "pv/sky/astronomy.h"

// A look's colours were chosen for one height of the sun. For another height each is multiplied by what a
// table of real skies says between the two, so that a world keeps its own character at every hour.
namespace pv::sky {

double luminance(const double3& colour);

// The light of a world as its look has it. Colours are linear; those of sun, sky and ground times intensity.
struct LookRecord {
  double sunAltitude = 0;
  double3 sun, sky, ground;
  double3 zenith, horizon, glow, fog;
  double exposure = 1;
};

// The table read at one height of the sun.
struct SkyKey {
  double3 sun, sky, ground;
  double3 zenith, horizon, glow;
  double exposure = 1;
};
SkyKey skyKey(double sunAltitude);

struct MoonRecord {
  double azimuth = 0, altitude = 0;
  double lit = 0;  // share of the disc, 0 new to 1 full
};

struct SkyLight {
  double3 light, direction;  // of the sun, or of the moon once the sun is well below the horizon
  bool moonlit = false;
  double3 sky, ground;
  double3 zenith, horizon, glow, fog;
  double exposure = 1;
  double sunRatio = 1;  // brightness of the sun against the look's own
  double day = 1;       // weight of the day
  double night = 0;
};
SkyLight skyLight(const LookRecord& look, const Horizontal& sun, const MoonRecord& moon);

}  // namespace pv::sky
