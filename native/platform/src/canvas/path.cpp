/*
 * Makes the values that drawing calls pass along: picture paints, turning transforms, shared point
 * lists and the rectangles around them. makePath turns unusable points away, so boundsOf can count
 * on a first point.
 */
#include "canvas/path.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace platform {

Paint Paint::picture(int number, float scale, Point shift, float alpha) {
  Paint paint;
  paint.pictureNumber = number;
  paint.pictureScale = scale;
  paint.pictureShift = shift;
  paint.opacity = alpha;
  return paint;
}

// A quarter turn at scale 2 gives c near 0 and s of 2.
Transform Transform::turned(float scale, float clockwiseRadians, Point shift) {
  const float c = scale * std::cos(clockwiseRadians), s = scale * std::sin(clockwiseRadians);
  return {c, -s, s, c, shift};
}

Path makePath(std::span<const Point> points, PathEnd end) {
  static std::atomic<std::uint64_t> made = 0;
  const auto finite = [](Point p) { return std::isfinite(p.x) && std::isfinite(p.y); };
  // A null path is the answer to fewer than two points, or to a NaN or infinity, which would spoil
  // the bounds.
  if (points.size() < 2 || !std::all_of(points.begin(), points.end(), finite)) return nullptr;
  // Counts up before use, so 0 stays the number of a PathPoints not made here.
  return std::make_shared<PathPoints>(PathPoints{{points.begin(), points.end()}, end, ++made});
}

Rect boundsOf(const PathPoints& path, const Transform& transform) {
  Point low = transform(path.points[0]), high = low;
  for (const Point& point : path.points) {
    const Point at = transform(point);
    low = {std::min(low.x, at.x), std::min(low.y, at.y)};
    high = {std::max(high.x, at.x), std::max(high.y, at.y)};
  }
  return {low.x, low.y, high.x - low.x, high.y - low.y};
}

Rect overlap(const Rect& a, const Rect& b) {
  const float x = std::max(a.x, b.x), y = std::max(a.y, b.y);
  // For spans 0 to 10 and 20 to 30 the width would be -10, hence the floor of 0.
  return {x, y, std::max(0.0f, std::min(a.x + a.w, b.x + b.w) - x),
          std::max(0.0f, std::min(a.y + a.h, b.y + b.h) - y)};
}

}  // namespace platform
