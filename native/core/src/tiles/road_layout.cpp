/*
 * Turns a drawn line into a road with a height profile. smoothRoad rounds the control points into
 * a curve and spaces its points evenly. layoutRoad samples a centre line again, reads the ground
 * under each sample, then smooths, limits the grade and smooths once more; ascent, steepest climb
 * and cuts are measured on that profile. The heights and the distances are parallel lists, one
 * entry for each sample, and on a loop the last sample repeats the first.
 */
#include "pv/tiles/road_layout.h"

#include <algorithm>
#include <cmath>

#include "pv/base/number.h"

namespace pv::tile {
namespace {

constexpr double sampleSpacing = 10, cutHeight = 2;  // metres
constexpr double closeEnough = 5;                    // metres: the same end of a loop

double2 minus(double2 a, double2 b) {
  return {a.x - b.x, a.y - b.y};
}
double lengthOf(double2 v) {
  return std::hypot(v.x, v.y);
}
double2 between(double2 a, double2 b, double t) {
  return {a.x + (b.x - a.x) * t, a.y + (b.y - a.y) * t};
}

// A Catmull-Rom curve: it passes through p1 at t = 0 and p2 at t = 1, while p0 and p3 only bend
// it.
double spline(double p0, double p1, double p2, double p3, double t) {
  return 0.5 * (2 * p1 + (p2 - p0) * t + (2 * p0 - 5 * p1 + 4 * p2 - p3) * t * t +
                (3 * p1 - p0 - 3 * p2 + p3) * t * t * t);
}

Path drawnCurve(const Path& controls, bool loop) {
  const int count = static_cast<int>(controls.size());
  const auto control = [&](int index) {
    // A span asks for one control before it and one after. A loop wraps round, so -1 is the last
    // control; an open line repeats its ends.
    const int at = loop ? (index + count) % count : std::clamp(index, 0, count - 1);
    return controls[static_cast<std::size_t>(at)];
  };
  Path curve;
  for (int i = 0; i < (loop ? count : count - 1); ++i) {
    const double2 p0 = control(i - 1), p1 = control(i), p2 = control(i + 1), p3 = control(i + 2);
    // About one step for each 5 m of the straight span, so 23 m gives 5. The steps stop short of
    // p2, which the next span adds as its own start.
    const int steps = std::max(2, toInt32(std::ceil(lengthOf(minus(p2, p1)) / 5)));
    for (int step = 0; step < steps; ++step) {
      const double t = static_cast<double>(step) / steps;
      curve.push_back({spline(p0.x, p1.x, p2.x, p3.x, t), spline(p0.y, p1.y, p2.y, p3.y, t)});
    }
  }
  if (!loop) curve.push_back(controls.back());
  return curve;
}

}  // namespace

Path smoothRoad(const Path& controls, bool loop, double spacing) {
  if (controls.size() <= 1) return controls;
  // Resampled as an open line even for a loop, so the start isn't repeated; a last point that
  // falls too close to it is dropped below.
  Path road = resamplePolyline(drawnCurve(controls, loop), false, spacing);
  if (loop && road.size() >= 3 && lengthOf(minus(road.back(), road.front())) < closeEnough) road.pop_back();
  return road;
}

// Points are first moved inside the tile, and lengths are measured after that. The spacing must be
// above 0, or the walk along a segment would not end.
Path resamplePolyline(const Path& points, bool loop, double spacing) {
  Path line;
  for (const double2& point : points) {
    line.push_back({std::clamp(point.x, 0.0, tileSize), std::clamp(point.y, 0.0, tileSize)});
  }
  if (line.empty()) return {};
  if (loop && line.size() >= 3) line.push_back(line.front());

  Path samples = {line.front()};
  // Carries the rest over corners: with a spacing of 10 and segments of 14 and 9, the first sample
  // lies at 10, which leaves 4, and the next lies 6 into the second segment.
  double walked = 0;  // since the last sample
  for (std::size_t i = 1; i < line.size(); ++i) {
    const double length = lengthOf(minus(line[i], line[i - 1]));
    // Points that coincide would divide by zero below.
    if (length < 1e-6) continue;
    double next = spacing - walked;
    for (; next <= length + 1e-9; next += spacing) {
      samples.push_back(between(line[i - 1], line[i], next / length));
    }
    walked = length - (next - spacing);
  }
  // The true end is kept, so the last gap can be shorter than the others.
  if (lengthOf(minus(line.back(), samples.back())) > 0.5) samples.push_back(line.back());
  return samples;
}

std::vector<double> pathDistances(const Path& points) {
  std::vector<double> distances(points.size());
  for (std::size_t i = 1; i < points.size(); ++i) {
    distances[i] = distances[i - 1] + lengthOf(minus(points[i], points[i - 1]));
  }
  return distances;
}

// The window is in metres and becomes a count of samples to each side: 120 m at a spacing of 10 m
// reaches 6 each way, so 13 are averaged. On an open line the window is cut off at the ends.
std::vector<double> movingAverage(const std::vector<double>& values, const std::vector<double>& distances,
                                  double window, bool loop) {
  const int count = static_cast<int>(values.size());
  if (count == 0) return {};
  const double spacing = count > 1 ? distances.back() / (count - 1) : 1;
  const double half = std::round(window * 0.5 / spacing);
  // Samples that all coincide make the spacing 0 and half infinite or NaN; the bound and the test
  // keep the conversion to int valid.
  const int reach = half > 0 ? toInt32(std::min(half, 4.0 * count + 4)) : 0;  // NaN: 0
  const int turn = std::max(count - 1, 1);  // on a loop the last sample is the first again

  std::vector<double> averages(values.size());
  for (int i = 0; i < count; ++i) {
    const int first = loop ? i - reach : std::max(i - reach, 0);
    const int last = loop ? i + reach : std::min(i + reach, count - 1);
    double sum = 0;
    for (int j = first; j <= last; ++j) {
      // In C++ the remainder of a negative number is negative, hence the added turn: with a turn
      // of 20, j = -3 reads sample 17.
      sum += values[static_cast<std::size_t>(loop ? (turn + j % turn) % turn : j)];
    }
    averages[static_cast<std::size_t>(i)] = sum / (last - first + 1);
  }
  if (loop) averages.back() = averages.front();
  return averages;
}

// Finds the highest line within the grade that stays below the values and the lowest one that
// stays above them, then takes their mean, which keeps the grade too. For heights 0 and 10, 100 m
// apart, at a grade of 0.05, these are 0, 5 and 5, 10, so the result is 2.5, 7.5.
std::vector<double> gradeLimit(const std::vector<double>& values, const std::vector<double>& distances,
                               double maxGrade, bool loop) {
  std::vector<double> upper = values, lower = values;
  const std::size_t count = values.size();
  const auto hold = [&](std::size_t at, std::size_t from, double rise) {
    upper[at] = std::min(upper[at], upper[from] + rise);
    lower[at] = std::max(lower[at], lower[from] - rise);
  };
  // Forward and back once is enough for an open line. A loop needs a second round to carry the
  // limit past the seam, where both ends were made equal.
  for (int pass = 0; pass < (loop ? 2 : 1) && count >= 2; ++pass) {
    for (std::size_t i = 1; i < count; ++i) hold(i, i - 1, (distances[i] - distances[i - 1]) * maxGrade);
    for (std::size_t i = count - 1; i > 0; --i) hold(i - 1, i, (distances[i] - distances[i - 1]) * maxGrade);
    if (loop) {
      upper.front() = upper.back() = std::min(upper.front(), upper.back());
      lower.front() = lower.back() = std::max(lower.front(), lower.back());
    }
  }
  std::vector<double> limited(count);
  for (std::size_t i = 0; i < count; ++i) limited[i] = (upper[i] + lower[i]) / 2;
  return limited;
}

// Counts a climb once the line has dropped by the threshold after it, so small dips don't split
// it. With a threshold of 6, heights 100, 110, 107, 120, 110 give 20: the dip to 107 is ignored.
double totalAscent(const std::vector<double>& values, double threshold) {
  if (values.empty()) return 0;
  double total = 0, foot = values[0], high = foot, low = foot;
  for (const double value : values) {
    high = std::max(high, value);
    low = std::min(low, value);
    if (value <= high - threshold && high > foot) {  // over the top
      total += high - foot;
      // The foot waits at the top until a dip is confirmed, so the way down adds nothing.
      foot = high;
      high = low = value;
    } else if (value >= low + threshold && low < foot) {  // through the dip
      foot = low;
      high = low = value;
    }
  }
  // A climb still open at the end counts in full, even below the threshold.
  return high > foot ? total + high - foot : total;
}

RoadLayout layoutRoad(const Path& centreLine, bool loop, double maxGrade, const GroundSampler& groundAt) {
  RoadLayout road;
  road.loop = loop;
  road.samples = resamplePolyline(centreLine, loop, sampleSpacing);
  const std::size_t count = road.samples.size();
  // With fewer than two samples there is no length to divide, so just the loop flag and the
  // samples are filled in.
  if (count < 2) return road;
  road.distances = pathDistances(road.samples);
  for (const double2& sample : road.samples) road.ground.push_back(groundAt(sample.x, sample.y));

  const auto smooth = [&](const std::vector<double>& values, double window, bool closed) {
    return movingAverage(values, road.distances, window, closed);
  };
  // Smoothing comes first, so that bumps in the ground don't set the limits; the short window
  // afterwards rounds the kinks that the limit leaves.
  const auto limited = gradeLimit(smooth(road.ground, 120, loop), road.distances, maxGrade, loop);
  road.profile = smooth(limited, 40, loop);
  road.ascent = totalAscent(smooth(road.profile, 500, false), 6);

  constexpr std::size_t climb = 10;  // samples
  const std::vector<double> even = smooth(road.profile, 120, loop);
  // Measured over ten samples, about 100 m, so a short ramp counts for less. Roads of ten samples
  // or fewer leave the value as it was.
  for (std::size_t i = 0; i + climb < count; ++i) {
    const double run = road.distances[i + climb] - road.distances[i];
    road.steepest = std::max(road.steepest, (even[i + climb] - even[i]) / run);
  }
  for (std::size_t i = 0; i < count; ++i) {
    // Marks banks as well as cuttings: the road may lie above the ground or below it.
    road.cut.push_back(std::fabs(road.ground[i] - road.profile[i]) > cutHeight);
  }
  road.length = road.distances.back();
  return road;
}

}  // namespace pv::tile
