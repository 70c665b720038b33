#pragma once
#include <algorithm>
#include <cmath>

#include "platform/canvas.h"

namespace platform {

inline constexpr float farthest = 1.0e6f;  // no place on a canvas is further away

// Whole pixels.
struct Area {
  int left = 0, top = 0, right = 0, bottom = 0;
  bool empty() const { return left >= right || top >= bottom; }
  pv::float4 quad() const {
    return {static_cast<float>(left), static_cast<float>(top), static_cast<float>(right),
            static_cast<float>(bottom)};
  }
  Rect rect() const {
    return {static_cast<float>(left), static_cast<float>(top), static_cast<float>(right - left),
            static_cast<float>(bottom - top)};
  }
};

inline Area common(const Area& a, const Area& b) {
  return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
          std::min(a.bottom, b.bottom)};
}

// The smallest area that holds both; one without any pixels adds nothing.
inline Area around(const Area& a, const Area& b) {
  if (b.empty()) return a;
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
          std::max(a.bottom, b.bottom)};
}

inline int wholePixel(float value) {
  return static_cast<int>(std::clamp(value, -farthest, farthest));
}

// Every pixel that the rectangle touches.
inline Area touched(const Rect& rect) {
  return {wholePixel(std::floor(rect.x)), wholePixel(std::floor(rect.y)),
          wholePixel(std::ceil(rect.x + rect.w)), wholePixel(std::ceil(rect.y + rect.h))};
}

// The pixels whose centre lies inside.
inline Area centresInside(const Rect& rect) {
  const auto edge = [](float value) { return wholePixel(std::ceil(value - 0.5f)); };
  return {edge(rect.x), edge(rect.y), edge(rect.x + rect.w), edge(rect.y + rect.h)};
}

struct Clip {
  Area area;
  Rect round;  // the innermost rounded one
  float radius = 0;

  bool touchesCorner(const Area& drawn) const {
    if (radius <= 0) return false;
    const Rect rect = drawn.rect();
    return (rect.x < round.x + radius || rect.x + rect.w > round.x + round.w - radius) &&
           (rect.y < round.y + radius || rect.y + rect.h > round.y + round.h - radius);
  }
};

}  // namespace platform
