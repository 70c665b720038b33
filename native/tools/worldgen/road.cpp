/*
 * Turns sparse control points into a road's middle line and answers geometric questions about it.
 * roadThrough samples a curve on the map, lays a separate height curve over the distance along it,
 * then cuts both into steps of about a metre. Later code relies on even steps: step() measures
 * only the first two points, and beyond() derives its slope from that. Distances are flat while
 * the line is built, but distances(), length() and firstMetres() count along the slope.
 */
#include "worldgen/road.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

namespace worldgen {
namespace {
using pv::double2;
using pv::double3;

double flatDistance(double3 a, double3 b) {
  return std::hypot(b.x - a.x, b.z - a.z);
}

// The curve between b and c; a and d lie before and after them.
double2 catmullRom(double3 a, double3 b, double3 c, double3 d, double share) {
  // Knots are spaced by the square root of the map distance. Neighbouring controls must differ in
  // x or z, otherwise two knots coincide and blend divides by zero. The result's y holds a z.
  const double t1 = std::sqrt(flatDistance(a, b)), t2 = t1 + std::sqrt(flatDistance(b, c));
  const double t3 = t2 + std::sqrt(flatDistance(c, d)), t = t1 + (t2 - t1) * share;
  const auto blend = [](double2 p, double2 q, double from, double to, double at) {
    const double w = (at - from) / (to - from);
    return double2{p.x + (q.x - p.x) * w, p.y + (q.y - p.y) * w};
  };
  const double2 pa = {a.x, a.z}, pb = {b.x, b.z}, pc = {c.x, c.z}, pd = {d.x, d.z};
  const double2 ab = blend(pa, pb, 0, t1, t), bc = blend(pb, pc, t1, t2, t), cd = blend(pc, pd, t2, t3, t);
  return blend(blend(ab, bc, 0, t2, t), blend(bc, cd, t1, t3, t), t1, t2, t);
}

// Slopes at the knots that keep a cubic between two knots inside their heights.
std::vector<double> monotoneSlopes(const std::vector<double>& at, const std::vector<double>& height,
                                   bool closed) {
  const std::size_t last = at.size() - 1;
  std::vector<double> slopes(at.size());
  const auto rise = [&](std::size_t i) { return (height[i + 1] - height[i]) / (at[i + 1] - at[i]); };
  const auto between = [&](std::size_t before, std::size_t after) {
    const double a = rise(before), b = rise(after);
    // Where climbing turns to falling, or one side is flat, the slope is 0, so the knot itself is
    // the top or bottom.
    if (a * b <= 0) return 0.0;
    const double wa = at[after + 1] - at[after], wb = at[before + 1] - at[before];
    // A weighted harmonic mean stays near the gentler side: with equal widths, 0.02 and 0.08 give
    // 0.032, not 0.05.
    return (3 * (wa + wb)) / ((2 * wa + wb) / a + (wa + 2 * wb) / b);
  };
  for (std::size_t i = 1; i < last; ++i) slopes[i] = between(i - 1, i);
  // A loop's last knot is its first again, so both take one slope and the seam has no kink.
  slopes[0] = slopes[last] = closed ? between(last - 1, 0) : 0;
  if (!closed) slopes[0] = rise(0), slopes[last] = rise(last - 1);
  return slopes;
}

double cubic(double a, double b, double slopeA, double slopeB, double width, double share) {
  const double t = share, t2 = t * t, t3 = t2 * t;
  return a * (2 * t3 - 3 * t2 + 1) + slopeA * width * (t3 - 2 * t2 + t) + b * (3 * t2 - 2 * t3) +
         slopeB * width * (t3 - t2);
}
}  // namespace

double Road::step() const {
  return flatDistance(points[0], points[1]);
}

std::vector<double> Road::distances() const {
  // The leading 0 gives one entry for each point, which lets firstMetres use an index found here
  // as an index into points.
  std::vector<double> out = {0};
  out.reserve(points.size());
  for (std::size_t i = 1; i < points.size(); ++i) {
    out.push_back(out.back() +
                  std::hypot(flatDistance(points[i - 1], points[i]), points[i].y - points[i - 1].y));
  }
  return out;
}

double Road::length() const {
  return distances().back();
}

double2 Road::direction(std::size_t index) const {
  const std::size_t last = points.size() - 1;
  std::size_t before = index > 0 ? index - 1 : 0, after = std::min(index + 1, last);
  // Across the seam the neighbours are last - 1 and 1, because the last point repeats the first.
  // Both copies get the same direction.
  if (closed && index == 0) before = last - 1;
  if (closed && index == last) after = 1;
  const double3 a = points[before], b = points[after];
  const double size = std::max(flatDistance(a, b), 1e-9);
  return {(b.x - a.x) / size, (b.z - a.z) / size};
}

Road roadThrough(const std::vector<double3>& controls, bool closed, int first, int last) {
  const int count = static_cast<int>(controls.size());
  const auto control = [&](int i) {
    if (closed) return controls[static_cast<std::size_t>((i % count + count) % count)];
    // An open line goes on straight beyond its ends.
    if (i < 0 || i >= count) {
      const double3 end = controls[i < 0 ? 0 : static_cast<std::size_t>(count) - 1];
      const double3 inner = controls[i < 0 ? 1 : static_cast<std::size_t>(count) - 2];
      const double beyond = i < 0 ? -i : i - count + 1;
      return double3{end.x + (end.x - inner.x) * beyond, end.y, end.z + (end.z - inner.z) * beyond};
    }
    return controls[static_cast<std::size_t>(i)];
  };

  constexpr int parts = 400;  // of each piece: the line is then cut into even steps
  const int pieces = closed ? count : count - 1;
  std::vector<double2> line;
  std::vector<double> along, knots, heights;
  // The extra round adds the end point alone: 5 closed controls give 5 · 400 + 1 points and 6
  // knots.
  for (int piece = 0; piece <= pieces; ++piece) {
    for (int part = 0; part < (piece < pieces ? parts : 1); ++part) {
      const double2 p = catmullRom(control(piece - 1), control(piece), control(piece + 1), control(piece + 2),
                                   static_cast<double>(part) / parts);
      along.push_back(line.empty() ? 0 : along.back() + std::hypot(p.x - line.back().x, p.y - line.back().y));
      line.push_back(p);
      if (part == 0) knots.push_back(along.back()), heights.push_back(control(piece).y);
    }
  }
  const std::vector<double> slopes = monotoneSlopes(knots, heights, closed);

  // first must lie before last. Both count knots, so a whole loop ends at the number of controls,
  // one more than the last index into controls.
  const double from = knots[static_cast<std::size_t>(first)], to = knots[static_cast<std::size_t>(last)];
  // A stretch of 1234.4 m becomes 1234 steps of about 1.0003 m, so its end is met without a
  // shorter last step.
  const int steps = static_cast<int>(std::lround(to - from));
  Road road;
  road.closed = closed && first == 0 && last == pieces;
  // d only grows, so both indices just move forward. Their limits keep index + 1 valid when
  // rounding puts d past the end.
  std::size_t segment = 0, knot = 0;
  for (int i = 0; i <= steps; ++i) {
    const double d = from + (to - from) * i / steps;
    while (segment + 2 < line.size() && along[segment + 1] < d) ++segment;
    while (knot + 2 < knots.size() && knots[knot + 1] < d) ++knot;
    const double t = (d - along[segment]) / (along[segment + 1] - along[segment]);
    const double width = knots[knot + 1] - knots[knot];
    const double y = cubic(heights[knot], heights[knot + 1], slopes[knot], slopes[knot + 1], width,
                           (d - knots[knot]) / width);
    const double2 a = line[segment], b = line[segment + 1];
    road.points.push_back({a.x + (b.x - a.x) * t, y, a.y + (b.y - a.y) * t});
  }
  return road;
}

Extent extentOf(const Road& road) {
  const double3 first = road.points.at(0);
  Extent extent = {first.x, first.x, first.z, first.z};
  for (const double3& p : road.points) {
    extent.left = std::min(extent.left, p.x), extent.right = std::max(extent.right, p.x);
    extent.top = std::min(extent.top, p.z), extent.bottom = std::max(extent.bottom, p.z);
  }
  return extent;
}

Road beyond(const Road& road, RoadEnd end) {
  constexpr int metres = 120;
  const std::size_t last = road.points.size() - 1;
  const bool start = end == RoadEnd::start;
  const double2 t = road.direction(start ? 0 : last);
  const double3 from = road.points[start ? 0 : last], inner = road.points[start ? 1 : last - 1];
  // rise is the slope leading away from the road. It fades evenly to 0 at 120 m, which gives half
  // the height of a constant slope: 5 % gains 3 m, not 6.
  const double way = start ? -1 : 1, rise = (from.y - inner.y) / road.step();
  Road out;
  for (int i = 0; i <= metres; ++i) {
    // Counting down at the start keeps the points in travel order, so that piece ends on the
    // road's first point; the finish piece begins on its last.
    const double d = start ? metres - i : i;
    out.points.push_back(
        {from.x + t.x * way * d, from.y + rise * d * (1 - d / (2 * metres)), from.z + t.y * way * d});
  }
  return out;
}

Road firstMetres(const Road& road, double length) {
  const std::vector<double> distances = road.distances();
  // The first point at or past length is kept too, so the result can be up to a step longer. A
  // shorter road is kept whole.
  const auto end = std::lower_bound(distances.begin(), distances.end(), length) - distances.begin();
  Road out;
  out.points.assign(road.points.begin(),
                    road.points.begin() + std::min(end + 1, static_cast<std::ptrdiff_t>(road.points.size())));
  return out;
}

}  // namespace worldgen
