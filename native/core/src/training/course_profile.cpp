/*
 * Turns evenly spaced elevations into a smoothed profile that gives height and slope at a
 * distance, and sorts slopes into classes and whole percents. buildCourseProfile averages the
 * heights first and takes the gradients from the averages, which damps the noise of single
 * samples.
 */
#include "pv/training/course_profile.h"

namespace pv {
namespace {

// The least gradient of each class but the last.
constexpr std::array bounds = {0.105, 0.065, 0.035, 0.01, -0.01, -0.035, -0.065, -0.105};

// Interpolates between neighbours; a distance before the start or past the finish takes the value
// at that end.
double valueAt(const CourseProfile& profile, const std::vector<double>& values, double distance) {
  if (values.size() < 2) return 0;
  const double last = static_cast<double>(values.size() - 1);
  const double p = std::clamp(distance / profile.spacing, 0.0, last);
  // At the finish p equals last, so i is held one lower and the fraction becomes 1.
  const std::size_t i = std::min(static_cast<std::size_t>(p), values.size() - 2);
  return values[i] + (values[i + 1] - values[i]) * (p - static_cast<double>(i));
}

}  // namespace

const std::array<const char*, gradientClassCount> gradientClassLabels = {
    "10%+", "7 to 10%", "4 to 6%", "1 to 3%", "Flat", "-1 to -3%", "-4 to -6%", "-7 to -10%", "-10%+"};

double CourseProfile::elevationAt(double distance) const {
  return valueAt(*this, elevation, distance);
}

double CourseProfile::gradientAt(double distance) const {
  return valueAt(*this, gradient, distance);
}

CourseProfile buildCourseProfile(std::span<const float> elevations, double length) {
  constexpr double halfWindowM = 20;
  CourseProfile profile;
  const auto count = static_cast<std::ptrdiff_t>(elevations.size());
  if (count < 2 || !(length > 0)) return profile;
  profile.length = length;
  profile.spacing = length / static_cast<double>(count - 1);
  // Samples within 20 m on each side: 4 at a spacing of 5 m, so 9 with the middle one. The limit
  // comes before the cast because a tiny spacing could give a number too large for it.
  const auto window =
      static_cast<std::ptrdiff_t>(std::min(halfWindowM / profile.spacing, static_cast<double>(count)));
  std::vector<double> sums(elevations.size() + 1);
  for (std::size_t i = 0; i < elevations.size(); ++i) sums[i + 1] = sums[i] + elevations[i];
  for (std::ptrdiff_t i = 0; i < count; ++i) {
    const auto first = static_cast<std::size_t>(std::max<std::ptrdiff_t>(0, i - window));
    const auto end = static_cast<std::size_t>(std::min(count, i + window + 1));
    // Near the ends the window is cut short, and the divisor shrinks with it.
    profile.elevation.push_back((sums[end] - sums[first]) / static_cast<double>(end - first));
  }
  for (std::ptrdiff_t i = 0; i < count; ++i) {
    // Slope between both neighbours; at the first and last sample one of them is the sample
    // itself.
    const auto a = static_cast<std::size_t>(std::max<std::ptrdiff_t>(0, i - 1));
    const auto b = static_cast<std::size_t>(std::min(count - 1, i + 1));
    profile.gradient.push_back((profile.elevation[b] - profile.elevation[a]) /
                               (static_cast<double>(b - a) * profile.spacing));
  }
  return profile;
}

// The bounds fall, so the first one reached names the class: 0.05 misses 0.105 and 0.065, reaches
// 0.035 and gives 2. Reaching none gives the last class, 8, as NaN does.
int gradientClassOf(double gradient) {
  const auto found =
      std::find_if(bounds.begin(), bounds.end(), [&](double least) { return gradient >= least; });
  return static_cast<int>(found - bounds.begin());
}

int wholePercent(double gradient) {
  // NaN would pass through the clamp, and casting it to int is undefined.
  if (std::isnan(gradient)) return leastPercent;
  return static_cast<int>(std::clamp(std::round(100 * gradient), double(leastPercent), double(mostPercent)));
}

std::map<int, double> gradientHistogram(const CourseProfile& profile) {
  std::map<int, double> metres;
  if (!profile.usable()) return metres;
  forEachPiece(profile,
               [&](double gradient, double, double length) { metres[wholePercent(gradient)] += length; });
  return metres;
}

}  // namespace pv
