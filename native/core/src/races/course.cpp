/*
 * Describes a race course as grades of equal segments plus cobbled sectors, and answers what lies
 * at a distance. courseProfileFromRoute reads heights and surfaces from a route, while
 * courseProfileOfHeights works from a list of heights. The lookups fold a distance into one lap
 * first. onCobbles relies on the sectors being in order, which courseProfileOfHeights ensures by
 * sorting.
 */
#include "pv/races/course.h"

#include <algorithm>

#include "pv/route/route_line.h"

namespace pv::races {

namespace {

double withinLap(const CourseProfile& course, double distance) {
  // A lap length of zero must stop here, or the loop below would never end. NaN and negative
  // distances count as the start.
  if (!(distance > 0) || !(course.lapLength > 0)) return 0;
  while (distance >= course.lapLength) distance -= course.lapLength;
  return distance;
}

bool roughAt(const RouteLine& route, double source) {
  for (const RoadSurfaceRange& surface : route.surfaces) {
    // Ranges must be in order of their beginnings for this early end to hold.
    if (surface.from > source) return false;
    if (surface.to > source) return surface.resistanceFactor > 1;
  }
  return false;
}

CobbleSectors cobblesOf(const RouteLine& route, double startOffset, double length) {
  constexpr double step = 5;
  CobbleSectors sectors;
  if (route.surfaces.empty()) return sectors;
  double opened = -1;
  for (double at = 0; at <= length; at += step) {
    // Sampling every 5 m moves the edges: where route and source distances agree, cobbles from 12
    // to 31 become a sector from 15 to 35. A shorter stretch can fall between two samples.
    const bool rough = roughAt(route, route.sourceDistance(static_cast<float>(startOffset + at)));
    if (rough && opened < 0) opened = at;
    if (!rough && opened >= 0) {
      sectors.emplace_back(opened, at);
      opened = -1;
    }
  }
  // Cobbles that reach the end of the course have no smooth sample to close them.
  if (opened >= 0) sectors.emplace_back(opened, length);
  return sectors;
}

}  // namespace

CourseProfile courseProfileOfHeights(double length, const std::vector<double>& heights, std::int32_t laps,
                                     CobbleSectors sectors, std::optional<double> altitude) {
  CourseProfile course;
  course.lapLength = length;
  course.laps = std::max(laps, 1);
  double sum = 0;
  for (std::size_t i = 0; i + 1 < heights.size(); ++i) {
    const double from = static_cast<double>(i) * CourseProfile::segmentM;
    // The last segment may be shorter, so its grade uses the real run. One of a metre or less
    // counts as flat, since dividing by it would exaggerate the height difference.
    const double run = std::min(from + CourseProfile::segmentM, length) - from;
    const double percent = run > 1 ? (heights[i + 1] - heights[i]) / run * 100 : 0;
    // Rounded to a tenth of a percent: 3.14 becomes 3.1.
    course.grades.push_back(std::clamp(std::floor(10 * percent + 0.5) / 10, -25.0, 25.0));
    // The last height is left out, so the sum matches the number of grades it is divided by.
    sum += heights[i];
  }
  std::erase_if(sectors, [](const auto& sector) { return !(sector.second > sector.first); });
  std::stable_sort(sectors.begin(), sectors.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  course.sectors = std::move(sectors);
  const double mean = course.grades.empty() ? 0 : sum / static_cast<double>(course.grades.size());
  // To the nearest ten metres: 347 becomes 350.
  course.altitude = std::floor(altitude.value_or(mean) / 10 + 0.5) * 10;
  return course;
}

CourseProfile courseProfileFromRoute(const RouteLine& route, float startOffset) {
  const double length = route.length() - startOffset;
  const auto heightAt = [&](double distance) {
    return static_cast<double>(route.pointAt(static_cast<float>(startOffset + distance)).y);
  };
  return buildCourseProfile(length, heightAt, 1, cobblesOf(route, startOffset, length));
}

double gradeAt(const CourseProfile& course, double distance) {
  if (course.grades.empty()) return 0;
  const auto segment = static_cast<std::size_t>(withinLap(course, distance) / CourseProfile::segmentM);
  // The last grade also serves any distance beyond the segments.
  return course.grades[std::min(segment, course.grades.size() - 1)];
}

bool onCobbles(const CourseProfile& course, double distance) {
  if (course.sectors.empty()) return false;
  const double at = withinLap(course, distance);
  for (const auto& [from, to] : course.sectors) {
    if (from > at) return false;
    if (to > at) return true;
  }
  return false;
}

}  // namespace pv::races
