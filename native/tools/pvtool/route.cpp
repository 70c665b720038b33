/*
 * Prints the length, climbing and climbs of a route and, with --out, draws its elevation as a PNG.
 * openRoad supplies both the built line and the document; the figures come from the document,
 * while the first length and the drawing come from the line.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <exception>

#include "pv/route/route_document.h"
#include "road.h"
#include "shared/command.h"
#include "shared/painter.h"

namespace {

// Colours meet at 0, 6 and 12 percent and are mixed between: 9 % is halfway from hard to brutal.
// Descents reach their full colour at -3 %.
pv::float3 slopeColour(float percent) {
  constexpr pv::float3 down = {0.45f, 0.62f, 0.72f}, flat = {0.45f, 0.66f, 0.42f};
  constexpr pv::float3 hard = {0.93f, 0.62f, 0.20f}, brutal = {0.76f, 0.16f, 0.14f};
  if (percent < 0) return pv::mix(flat, down, pv::clamp01(-percent / 3));
  return percent < 6 ? pv::mix(flat, hard, percent / 6)
                     : pv::mix(hard, brutal, pv::clamp01((percent - 6) / 6));
}

// The road from the side, coloured by its slope. A line every 100 m of height.
void drawElevation(const std::vector<float>& heights, float lengthM, const std::string& path) {
  constexpr int height = 360;
  const auto [low, high] = std::minmax_element(heights.begin(), heights.end());
  // At least 20 m, so that a flat road is not stretched into hills and the scale never becomes 0.
  const float range = std::max(*high - *low, 20.0f);
  // The extra 0.3 leaves 0.2 of the range below the lowest point and 0.1 above the highest.
  const float metresAPixel = range * 1.3f / height;
  const float ground = *low - range * 0.2f;
  tools::Painter painter(static_cast<int>(heights.size()), height);
  painter.fill({0.96f, 0.96f, 0.94f});
  const float step = lengthM / static_cast<float>(heights.size() - 1);
  for (int x = 0; x < painter.width(); ++x) {
    const auto at = static_cast<std::size_t>(x);
    // The slope is taken over up to eight steps, fewer at the ends, which evens out small jumps
    // between neighbouring heights.
    const std::size_t from = at < 4 ? 0 : at - 4, to = std::min(at + 4, heights.size() - 1);
    const float percent = (heights[to] - heights[from]) / (static_cast<float>(to - from) * step) * 100;
    const pv::float3 colour = slopeColour(percent);
    for (int y = 0; y < height; ++y) {
      const float level = ground + static_cast<float>(height - y) * metresAPixel;
      // The share of this pixel that lies under the road: 1 with the road at its upper edge, 0 at
      // its lower, which softens the outline.
      const float cover = pv::clamp01((heights[at] - level) / metresAPixel + 1);
      // True where a multiple of 100 m falls within the pixel. The line is painted before the
      // road, so the hill hides it.
      if (std::floor(level / 100) != std::floor((level - metresAPixel) / 100)) {
        painter.blend(x, y, {0.8f, 0.8f, 0.78f}, 1);
      }
      painter.blend(x, y, colour, cover);
    }
  }
  painter.savePng(path);
}

}  // namespace

int routeCommand(tools::Arguments& arguments) {
  const auto out = arguments.option("--out");
  try {
    const Road road = openRoad(arguments.next().value_or(""));
    const pv::RouteDocument route = pv::readRouteDocument(road.document);
    std::printf("length    %.0f m (%.0f m in the document)\n", road.road.line.length(), route.totalDistance);
    std::printf("climbing  %.0f m up, %.0f m down, %.0f to %.0f m, at most %.1f %%\n", route.elevationGain,
                route.elevationLoss, route.minElevation, route.maxElevation, route.maxGrade);
    for (const pv::Climb& climb : route.climbs) {
      std::printf("  %-5s %6.0f to %6.0f m  %4.0f m at %4.1f %%, at most %4.1f %%  %s\n",
                  climb.category.c_str(), climb.startDistance, climb.summitDistance, climb.elevationGain,
                  climb.avgGrade, climb.maxGrade, climb.name.c_str());
    }
    // One height for each column, so the picture is 1200 pixels wide.
    if (out) drawElevation(road.road.line.elevationProfile(1200), road.road.line.length(), *out);
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
