#pragma once
#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <span>
#include <vector>

// A road as its slopes, smoothed over some 40 m. Gradients are fractions: 0.05 is 5 %.
namespace pv {

struct CourseProfile {
  std::vector<double> elevation, gradient;  // at even distances from start to finish; empty: no usable road
  double length = 0;                        // metres
  double spacing = 1;                       // between samples

  bool usable() const { return elevation.size() >= 2; }
  double elevationAt(double distance) const;
  double gradientAt(double distance) const;
};
CourseProfile buildCourseProfile(std::span<const float> elevations, double length);

// Plans set one power for each class of slope, the steepest climbs first.
inline constexpr int gradientClassCount = 9;
inline constexpr int flatClass = 4;  // from here on a plan may let the rider roll
extern const std::array<const char*, gradientClassCount> gradientClassLabels;
int gradientClassOf(double gradient);

// Whole percents, from -10 to 15.
inline constexpr int leastPercent = -10, mostPercent = 15;
int wholePercent(double gradient);
std::map<int, double> gradientHistogram(const CourseProfile& profile);  // metres of road at each

// Cuts the road into equal pieces of some 10 m: step(gradient, elevation at its middle, its length).
template <typename Step>
void forEachPiece(const CourseProfile& profile, Step step) {
  const int count = std::max(1, static_cast<int>(std::ceil(profile.length / 10)));
  const double length = profile.length / count;
  for (int i = 0; i < count; ++i) {
    const double middle = (i + 0.5) * length;
    step(profile.gradientAt(middle), profile.elevationAt(middle), length);
  }
}

}  // namespace pv
