#pragma once
#include <cmath>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

namespace pv {
struct RouteLine;
}

namespace pv::races {

// What simulated riders know of a road: a slope every 25 m and where the cobbles are. Distances count from
// the race's start line, in metres.
struct CourseProfile {
  static constexpr double segmentM = 25;

  double lapLength = 0;
  std::int32_t laps = 1;
  std::vector<double> grades;                      // percent, one for each segment
  std::vector<std::pair<double, double>> sectors;  // of cobbles, by their start; the end is outside
  double altitude = 0;                             // for the density of the air
};

using CobbleSectors = std::vector<std::pair<double, double>>;

// heights: at every 25 m and at the end of the lap.
CourseProfile courseProfileOfHeights(double length, const std::vector<double>& heights, std::int32_t laps,
                                     CobbleSectors sectors, std::optional<double> altitude);

// elevationAt gives the height at a distance. Without an altitude the mean height counts.
template <typename Elevation>
CourseProfile buildCourseProfile(double length, Elevation&& elevationAt, std::int32_t laps = 1,
                                 CobbleSectors sectors = {}, std::optional<double> altitude = {}) {
  std::vector<double> heights;
  for (double at = 0; at < length; at += CourseProfile::segmentM) heights.push_back(elevationAt(at));
  heights.push_back(elevationAt(length));
  return courseProfileOfHeights(length, heights, laps, std::move(sectors), altitude);
}

// From startOffset to the end of the route, as one lap.
CourseProfile courseProfileFromRoute(const RouteLine& route, float startOffset);

double gradeAt(const CourseProfile& course, double distance);
bool onCobbles(const CourseProfile& course, double distance);

}  // namespace pv::races
