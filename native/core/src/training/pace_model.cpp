/*
 * Works out speed from power, slope and air, and time from speed. ClassBins sums a road up by
 * class and slope, so that one class can be timed at many powers without walking the road again;
 * timeAtSteadyPower walks it piece by piece.
 */
#include "pace_model.h"

#include <algorithm>
#include <cmath>

namespace pv {

// About 1.09 at 1000 m, against 1.225 at sea level.
double airDensityAt(double elevation) {
  return 1.225 * std::exp(-elevation / 8500);
}

double secondsFor(double length, double speed) {
  // The lower limit keeps the time finite when the power moves nobody: 10 m take at most 100 s.
  return length / std::clamp(speed, 0.1, fastestMs);
}

// The speed at which drag, rolling and the slope take all of the power: k v³ + f v = P.
double speedAtPower(double power, double gradient, const PaceRider& rider, double airDensity) {
  const double theta = std::atan(gradient);
  const double k = airDensity * 0.5 * rider.cda;
  const double f = rider.massKg * gravity * (rider.crr * std::cos(theta) + std::sin(theta));
  if (k < 1e-12) return f > 0 ? std::max(0.0, power / f) : 0;
  // Downhill the curve falls before it rises; the solution lies where it rises.
  double low = f >= 0 ? 0 : std::sqrt(-f / (3 * k)), high = 40;
  const auto missing = [&](double v) { return (k * v * v + f) * v - power; };
  // Widens the bracket until its upper end needs more than the given power.
  for (int i = 0; i < 12 && missing(high) < 0; ++i) high *= 2;
  double v = high;
  for (int i = 0; i < 100 && high - low > 1e-7; ++i) {
    const double error = missing(v);
    if (std::abs(error) < 1e-6) break;
    (error < 0 ? low : high) = v;
    // A Newton step, kept within the bracket that each round narrows. Where the curve is nearly
    // level the step can leap out, and the middle of the bracket takes its place.
    v -= error / (3 * k * v * v + f);
    if (!(v > low && v < high)) v = (low + high) / 2;
  }
  return std::max(0.0, v);
}

ClassBins::ClassBins(const CourseProfile& profile, const PaceRider& who) : rider(who) {
  constexpr double steepest = 0.3, width = 0.0025;
  constexpr std::size_t binCount = 241;
  for (auto& list : bins) list.resize(binCount);
  forEachPiece(profile, [&](double gradient, double elevation, double length) {
    // Bins are 0.25% wide from -30% to 30%, so a slope of 5.1% falls in bin 140. Steeper ones
    // share the end bins, but their true gradient goes into the sum.
    const double place = (std::clamp(gradient, -steepest, steepest) + steepest) / width;
    SlopeBin& bin = bins[static_cast<std::size_t>(gradientClassOf(gradient))]
                        [std::min(binCount - 1, static_cast<std::size_t>(place))];
    bin.length += length;
    bin.gradientSum += gradient * length;
    bin.densitySum += airDensityAt(elevation) * length;
  });
  // An empty bin would divide by zero in gradient() and density(). An empty list then means that
  // the road lacks the class.
  for (auto& list : bins) std::erase_if(list, [](const SlopeBin& bin) { return bin.length <= 0; });
}

double ClassBins::time(int gradientClass, double power) const {
  double seconds = 0;
  for (const SlopeBin& bin : bins[static_cast<std::size_t>(gradientClass)]) {
    seconds +=
        secondsFor(bin.length, speedAtPower(std::max(0.0, power), bin.gradient(), rider, bin.density()));
  }
  return seconds;
}

double ClassBins::length(int gradientClass) const {
  double metres = 0;
  for (const SlopeBin& bin : bins[static_cast<std::size_t>(gradientClass)]) metres += bin.length;
  return metres;
}

// Also true for a class without bins, so finish asks only about classes the road has.
bool ClassBins::rollsFast(int gradientClass, double power) const {
  const auto& list = bins[static_cast<std::size_t>(gradientClass)];
  return std::all_of(list.begin(), list.end(), [&](const SlopeBin& bin) {
    return speedAtPower(power, bin.gradient(), rider, bin.density()) >= fastestMs;
  });
}

double timeAtSteadyPower(const CourseProfile& profile, const PaceRider& rider, double power) {
  if (!profile.usable() || rider.massKg <= 0) return 0;
  double seconds = 0;
  forEachPiece(profile, [&](double gradient, double elevation, double length) {
    seconds +=
        secondsFor(length, speedAtPower(std::max(0.0, power), gradient, rider, airDensityAt(elevation)));
  });
  return seconds;
}

}  // namespace pv
