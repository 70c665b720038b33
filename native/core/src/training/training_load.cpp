/*
 * Keeps running fitness and fatigue averages over a list of training loads, names the zone their
 * difference falls in, and classifies a split of low, middle and high intensity.
 */
#include "pv/training/training_load.h"

#include <cmath>

namespace pv {

TrainingLoadSeries trainingLoadSeries(const std::vector<double>& loads, double fitness, double fatigue) {
  static const double fitnessFactor = 1 - std::exp(-1.0 / 42);
  static const double fatigueFactor = 1 - std::exp(-1.0 / 7);
  TrainingLoadSeries series;
  for (const double load : loads) {
    // Each entry builds on the one before: a first load of 100 from zero gives fitness 2.35 and
    // fatigue 13.3.
    series.fitness.push_back(fitness += (load - fitness) * fitnessFactor);
    series.fatigue.push_back(fatigue += (load - fatigue) * fatigueFactor);
  }
  return series;
}

std::string formZone(double fitness, double fatigue) {
  const double form = fitness - fatigue;
  if (form > 20) return "Transition";
  if (form > 5) return "Fresh";
  if (form > -10) return "Grey zone";
  return form >= -30 ? "Optimal" : "High risk";
}

DistributionResult classifyDistribution(double low, double middle, double high) {
  const double total = low + middle + high;
  // Negated so that a NaN total also gets the empty result.
  if (!(total > 0)) return {};
  low /= total;
  middle /= total;
  high /= total;
  DistributionResult result;
  // Shares of 0.80, 0.05 and 0.15 give log10(240) = 2.38, hence Polarized. With a zero share the
  // index keeps its default.
  if (low > 0 && middle > 0 && high > 0) result.polarizationIndex = std::log10(low / middle * high * 100);
  if (low >= 0.9)
    result.distributionClass = "Base";
  else if (high > middle)
    result.distributionClass = low > high && result.polarizationIndex > 2 ? "Polarized" : "HIIT";
  else
    result.distributionClass = high + middle >= 0.5 ? "Threshold" : "Pyramidal";
  return result;
}

}  // namespace pv
