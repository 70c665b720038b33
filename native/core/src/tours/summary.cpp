/*
 * Reads a tour's summary: elevation by linear interpolation between evenly spaced samples, and a
 * stage's kind from its climb in feet per mile.
 */
#include "pv/tours/summary.h"

#include <cmath>

namespace pv::tours {

double elevationAt(const Summary& summary, double distance) {
  if (summary.ele.empty() || !(summary.step > 0)) return 0;
  const double x = distance / summary.step;
  if (!(x > 0)) return summary.ele.front();
  if (x >= static_cast<double>(summary.ele.size() - 1)) return summary.ele.back();
  // x is below size - 1 here, so i + 1 exists. At step 100, distance 250 lies halfway between
  // samples 2 and 3.
  const auto i = static_cast<std::size_t>(x);
  return summary.ele[i] + (summary.ele[i + 1] - summary.ele[i]) * (x - std::floor(x));
}

double climbRate(double distanceM, double gainM) {
  constexpr double feet = 3.28084, mile = 1609.344;
  if (!(distanceM > 0 && gainM >= 0)) return 0;
  return std::floor(gainM * feet / (distanceM / mile) * 10 + 0.5) / 10;
}

std::string_view stageKind(double distanceM, double gainM) {
  const double rate = climbRate(distanceM, gainM);
  return rate < 35 ? "flat" : rate < 100 ? "hilly" : "mountain";
}

}  // namespace pv::tours
