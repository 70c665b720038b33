#pragma once
#include <cstdint>
#include <vector>

#include "platform/canvas.h"
#include "ui/ui.h"

// A route as a profile chart and as a line seen from above. Each place that draws one keeps a cache for it; it is
// worked out again when the route's values change, also in the same memory.
namespace pvw {

struct ProfileCache {
  std::uint64_t key = 0;
  float lowest = 0, range = 0;  // metres
  platform::Path area, line;
  platform::Gradient colours;
};

struct RouteShapeCache {
  std::uint64_t key = 0;
  platform::Point low, high;          // bounds
  std::vector<float> distances = {};  // from the start, for each point
  platform::Path whole = {};
  platform::Path part = {};
  double partFrom = -1, partTo = -1;
};

platform::Colour gradeColour(float percent);

// Samples are metres of elevation, evenly spaced over routeLength metres. progress below 0: no rider.
void profileChart(Ui::Impl& impl, ProfileCache& cache, const std::vector<float>& samples, double routeLength,
                  const platform::Rect& rect, double progress);

// Points are metres, y downwards. False for fewer than two.
[[nodiscard]] bool routeShape(RouteShapeCache& cache, const std::vector<platform::Point>& points);

struct RoutePlace {
  platform::Point point;
  float heading = 0;  // radians clockwise, 0 up the screen
};
// These two need a shape that stands.
RoutePlace pointAt(const RouteShapeCache& cache, const std::vector<platform::Point>& points, double fraction);
// Null when nothing lies between the two. The last part is given again while both ends are within the tolerance.
platform::Path routePart(RouteShapeCache& cache, const std::vector<platform::Point>& points, double from,
                         double to, double tolerance);

}  // namespace pvw
