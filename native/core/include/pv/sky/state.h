#pragma once
#include "pv/sky/light.h"
#include "pv/stage/uniforms.h"

// The whole sky over a place at an instant, and what the shaders are told of it.
namespace pv::sky {

struct Aurora {
  double kp = 0;                   // disturbance of the night, 0 to 9.999
  double geomagneticLatitude = 0;  // degrees
  double poleward = 0;             // degrees beyond the edge of the oval
  double strength = 0, azimuth = 0, crest = 0;
};

struct SkyState {
  double instant = 0;
  Horizontal sun;
  MoonRecord moon;        // as seen from the ground
  double moonRadius = 0;  // degrees
  SkyLight light;
  double faintestMagnitude = 0;
  double milkyWay = 0;  // strength, 0 to 1
  Aurora aurora;
  Rows equatorial = {}, galactic = {};
  bool night = false;
};

inline constexpr double nightAltitude = -1.5;  // of the sun, below which it is night

SkyState computeState(double instant, const Place& place, const LookRecord& look);
// starsOrMilkyWay: whether there is anything to draw them from.
NightUniforms nightBlock(const SkyState& state, bool starsOrMilkyWay);

// One value for each night from noon to noon, by chance with the real frequencies.
Aurora aurora(double instant, const Place& place);
double faintestMagnitude(double sunAltitude, const MoonRecord& moon);

}  // namespace pv::sky
