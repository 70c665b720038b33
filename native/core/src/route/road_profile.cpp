#include "road_profile.h"

#include <algorithm>
#include <cmath>

#include "pv/route/gpx_import.h"

namespace pv {

namespace {

constexpr std::size_t planHalfWidth = 2;        // samples
constexpr std::size_t elevationHalfWidth = 12;  // samples
constexpr double steepestSlope = 0.45;
constexpr int mostExtraPasses = 4;
constexpr double shortestM = 6;  // samples fall together in a tight turn: a slope over less says nothing

// Each value becomes the mean of its neighbours; windowAt answers how many there are before and after it.
template <typename WindowAt>
void average(std::vector<double>& values, WindowAt windowAt) {
  std::vector<double> sums(values.size() + 1);
  for (std::size_t i = 0; i < values.size(); ++i) sums[i + 1] = sums[i] + values[i];
  for (std::size_t i = 0; i < values.size(); ++i) {
    const auto [before, after] = windowAt(i);
    values[i] = (sums[i + after + 1] - sums[i - before]) / static_cast<double>(before + after + 1);
  }
}

void windowAverage(std::vector<double>& values, std::size_t halfWidth) {
  average(values, [&, last = values.size() - 1](std::size_t i) {
    return std::pair(std::min(halfWidth, i), std::min(halfWidth, last - i));
  });
}

// The slope at a sample as a fraction, from its neighbours; from farther ones where these are too near.
double slopeAt(const RoadProfile& road, std::size_t i) {
  const std::size_t last = road.distances.size() - 1;
  std::size_t from = i, to = i;
  do {
    from = from > 0 ? from - 1 : 0;
    to = std::min(to + 1, last);
  } while (road.distances[to] - road.distances[from] < shortestM && (from > 0 || to < last));
  const double run = road.distances[to] - road.distances[from];
  return run >= shortestM ? (road.elevations[to] - road.elevations[from]) / run : 0;
}

bool tooSteep(const RoadProfile& road) {
  for (std::size_t i = 1; i + 1 < road.distances.size(); ++i) {
    if (std::abs(slopeAt(road, i)) > steepestSlope) return true;
  }
  return false;
}

// Heights waver by a metre or two while standing still: only what rises or falls farther counts.
void sumClimbing(const std::vector<double>& elevations, ImportedRoute& route) {
  constexpr double deadBandM = 2;
  double reference = elevations.front();
  for (const double elevation : elevations) {
    const double change = elevation - reference;
    if (std::abs(change) <= deadBandM) continue;
    (change > 0 ? route.elevationGain : route.elevationLoss) += std::abs(change);
    reference = elevation;
  }
}

}  // namespace

void centeredAverage(std::vector<double>& values, std::size_t halfWidth) {
  average(values, [&, last = values.size() - 1](std::size_t i) {
    const std::size_t half = std::min({halfWidth, i, last - i});
    return std::pair(half, half);
  });
}

void RoadProfile::smoothPlan() {
  centeredAverage(east, planHalfWidth);
  centeredAverage(north, planHalfWidth);
  measure();
}

void RoadProfile::measure() {
  for (std::size_t i = 1; i < distances.size(); ++i) {
    distances[i] = distances[i - 1] + std::hypot(east[i] - east[i - 1], north[i] - north[i - 1]);
  }
}

// Where a road runs along a cliff, a terrain model lifts or drops it by up to a hundred metres and back. No road is so
// steep on both sides of anything; paths are, all over the place, and keep their heights.
void RoadProfile::levelCliffs() {
  constexpr std::size_t window = 10, widest = 120;  // samples: 50 and 600 m as it was recorded
  constexpr double mostRiseM = 18, mostOfWay = 0.02;
  const std::size_t count = elevations.size();
  if (count <= window) return;
  std::vector<int> flank(count - window);  // how it goes on behind a sample: 1 steeply up, -1 steeply down
  for (std::size_t i = 0; i < flank.size(); ++i) {
    const double rise = elevations[i + window] - elevations[i];
    flank[i] = rise > mostRiseM ? 1 : rise < -mostRiseM ? -1 : 0;
  }
  const auto steep = static_cast<double>(flank.size()) - static_cast<double>(std::ranges::count(flank, 0));
  if (steep > std::max<double>(widest, mostOfWay * static_cast<double>(count))) return;
  for (std::size_t i = 0; i < flank.size(); ++i) {
    if (flank[i] == 0) continue;
    std::size_t foot = 0;  // on the other side
    for (std::size_t k = i; k < std::min(i + widest, flank.size()); ++k)
      if (flank[k] == -flank[i]) foot = k + window;
    if (foot == 0) continue;
    const double from = elevations[i], slope = (elevations[foot] - from) / static_cast<double>(foot - i);
    for (std::size_t k = i + 1; k < foot; ++k) elevations[k] = from + slope * static_cast<double>(k - i);
    i = foot;
  }
}

int RoadProfile::smoothElevations() {
  windowAverage(elevations, elevationHalfWidth);
  int passes = 0;
  while (passes < mostExtraPasses && tooSteep(*this)) {
    windowAverage(elevations, elevationHalfWidth);
    ++passes;
  }
  if (!tooSteep(*this)) return passes;
  for (std::size_t i = 1; i < elevations.size(); ++i) {
    const double most = steepestSlope * (distances[i] - distances[i - 1]);
    elevations[i] = std::clamp(elevations[i], elevations[i - 1] - most, elevations[i - 1] + most);
  }
  return passes + 1;
}

void RoadProfile::describe(ImportedRoute& route) const {
  constexpr std::size_t steepSamples = 20;  // 100 m
  const std::size_t count = distances.size();
  std::vector<double> grades(count);
  for (std::size_t i = 0; i < count; ++i) {
    grades[i] = slopeAt(*this, i) * 100;
    route.samples.push_back(
        {static_cast<float>(east[i]), static_cast<float>(elevations[i]), static_cast<float>(-north[i])});
    route.grades.push_back(static_cast<float>(grades[i]));
  }
  for (std::size_t i = 0; i + steepSamples < count; ++i) {
    const double rise = elevations[i + steepSamples] - elevations[i];
    const double run = std::max(distances[i + steepSamples] - distances[i], 1.0);
    route.maxGrade = std::max(route.maxGrade, rise / run * 100);
  }
  route.totalDistance = distances.back();
  sumClimbing(elevations, route);
  const auto [low, high] = std::minmax_element(elevations.begin(), elevations.end());
  route.minElevation = *low;
  route.maxElevation = *high;
  route.climbs = detectClimbs(distances, elevations, grades);
}

}  // namespace pv
