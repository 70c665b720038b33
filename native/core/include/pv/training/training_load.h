#pragma once
#include <string>
#include <vector>

namespace pv {

// Fitness and fatigue after each day, the day's load included.
struct TrainingLoadSeries {
  std::vector<double> fitness;
  std::vector<double> fatigue;
};
TrainingLoadSeries trainingLoadSeries(const std::vector<double>& loads, double fitness, double fatigue);

// What the difference between the two means for the rider: "Fresh", "Optimal", "High risk" …
std::string formZone(double fitness, double fatigue);

// How a ride or a week spread its intensity: "Base", "Polarized", "HIIT", "Threshold" or "Pyramidal"; empty
// without any time. From the time in zones 1 and 2, 3 and 4, 5 to 7.
struct DistributionResult {
  std::string distributionClass;
  double polarizationIndex = 0;
};
DistributionResult classifyDistribution(double low, double middle, double high);

}  // namespace pv
