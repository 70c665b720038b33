#pragma once
#include <vector>

#include "platform/canvas.h"

namespace platform {

// What a Path points to. The number tells paths apart for as long as the program runs, so that a mask never
// belongs to a new path at an old address.
struct PathPoints {
  std::vector<Point> points;
  PathEnd end = PathEnd::open;
  std::uint64_t number = 0;
};

Rect boundsOf(const PathPoints& path, const Transform& transform);
Rect overlap(const Rect& a, const Rect& b);  // without width or height when they are apart
inline Rect grown(const Rect& rect, float by) {
  return {rect.x - by, rect.y - by, rect.w + 2 * by, rect.h + 2 * by};
}

}  // namespace platform
