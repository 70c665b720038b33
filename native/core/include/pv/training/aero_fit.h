#pragma once
#include <span>
#include <string>
#include <vector>

#include "pv/rides/fit.h"

// Measures a rider's drag and rolling resistance from an outdoor ride with a power meter.
namespace pv {

// A second of riding: seconds, watts, metres and metres a second.
struct AeroSample {
  double t = 0, power = 0, speed = 0, distance = 0, altitude = 0;
};
std::vector<AeroSample> aeroSamples(std::span<const FitSample> ride);  // those that have everything

struct AeroFit {
  double crr = 0.004, cda = 0.32;  // the standard values where the ride told nothing
  bool ok = false;                 // worth keeping
  int usedSamples = 0, totalSamples = 0;
  double typicalErrorW = 0;
  std::string message;  // for the rider; may be empty
};
AeroFit fitAeroFromRide(std::span<const AeroSample> samples, double massKg);  // with the bicycle

}  // namespace pv
