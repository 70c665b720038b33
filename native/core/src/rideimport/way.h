#pragma once
#include <vector>

#include "pv/training/ride_metrics.h"

// How a rider came from one recorded point to the next.
namespace pv::rideimport {

inline constexpr double noAltitudeM = -10000;     // of a sample whose height nobody knows
inline constexpr double longestRidingGapS = 300;  // beyond it the rider was elsewhere

struct Place {
  double latitude = 0, longitude = 0;  // degrees
};
// The way between two positions; 0 when no rider is so fast: then one of them is wrong.
double wayM(const Place& from, const Place& to, double seconds);

// What every reader does with its samples. A power that no rider has is missing, and so is a height of 0 that isn't the
// sea's; a barometer's flicker is no climb. Devices that record seldom leave gaps that would count as pauses: where the
// rider came on during one, samples are put in that stand for the ten seconds behind them.
void mendSamples(std::vector<RideSample>& samples);

}  // namespace pv::rideimport
