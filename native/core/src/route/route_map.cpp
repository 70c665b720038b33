/*
 * Turns a route document into a flat line on a map picture: positions are projected to world
 * pixels, shifted so the picture's corner becomes the origin, and paired with the pixel length of
 * the line so far. In such a map points, track and lengths run in parallel, one entry for each
 * track point. Other maps are derived from finished ones, by turning one round or by laying two
 * end to end; a joined map counts its lengths in the unit of the given distances and has no
 * points.
 */
#include "pv/route/route_map.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace pv {

namespace {

// The fallback stands in for an absent number as well as for an infinite one or NaN.
double finiteOr(const Json& value, double fallback) {
  const double number = value.asNumber().value_or(fallback);
  return std::isfinite(number) ? number : fallback;
}

// Web Mercator, in pixels of a world that is worldSize wide.
double2 project(const TrackPoint& point, double worldSize) {
  constexpr double farthestNorth = 85.0511;  // where the square map ends
  const double latitude = std::clamp(point.latitude, -farthestNorth, farthestNorth) * std::numbers::pi / 180;
  // y is 1 at the equator, about 0 at the northern limit and about 2 at the southern one, so half
  // of it is the share of the world's height. Without the clamp above, a pole would give an
  // infinite or meaningless value.
  const double y = 1 - std::log(std::tan(latitude) + 1 / std::cos(latitude)) / std::numbers::pi;
  return {(point.longitude + 180) / 360 * worldSize, y * 0.5 * worldSize};
}

// The corner of the map picture, or a margin beside the track when there is none.
double2 originOf(const Json& map, const std::vector<double2>& points) {
  constexpr double margin = 40;
  if (map.get("url").type() == Json::String && finiteOr(map.get("w"), 0) > 0) {
    return {finiteOr(map.get("x0"), 0), finiteOr(map.get("y0"), 0)};
  }
  // Needs at least one point; readRouteMap has turned away shorter tracks by now.
  double2 least = points[0];
  for (const double2& point : points) {
    least.x = std::min(least.x, point.x);
    least.y = std::min(least.y, point.y);
  }
  return {least.x - margin, least.y - margin};
}

}  // namespace

RouteMap readRouteMap(const Json& document) {
  constexpr double deepestZoom = 40;  // far beyond any map; pixels stay finite
  RouteDocument route = readRouteDocument(document);
  const bool readable = std::all_of(route.track.begin(), route.track.end(),
                                    [](const TrackPoint& point) { return point.known; });
  // One unknown position is enough to give an empty map, total distance included.
  if (route.track.size() < 2 || !readable) return {};

  const Json map = document.get("map");
  // With the fallbacks, zoom 14 and tiles of 512 pixels, the world is 16384 * 512 = 8388608 pixels
  // wide.
  const double worldSize =
      std::exp2(std::min(finiteOr(map.get("zoom"), 14), deepestZoom)) * finiteOr(map.get("tileSize"), 512);
  RouteMap result;
  result.totalDistance = route.totalDistance;
  for (const TrackPoint& point : route.track) result.points.push_back(project(point, worldSize));
  const double2 origin = originOf(map, result.points);
  double length = 0;
  for (std::size_t i = 0; i < result.points.size(); ++i) {
    double2& point = result.points[i];
    // The point before this one is already shifted, so both ends of the measured piece share one
    // origin.
    point = {point.x - origin.x, point.y - origin.y};
    if (i > 0) length += std::hypot(point.x - result.points[i - 1].x, point.y - result.points[i - 1].y);
    result.lengths.push_back(length);
  }
  result.track = std::move(route.track);
  return result;
}

RouteMap reversedMap(const RouteMap& map) {
  RouteMap back = map;
  std::ranges::reverse(back.points);
  std::ranges::reverse(back.track);
  std::ranges::reverse(back.lengths);
  // Lengths 0, 3, 10 are reversed to 10, 3, 0 and then become 0, 7, 10, rising from 0 again. The
  // total comes from the untouched original, because back.lengths changes during the loop.
  for (double& length : back.lengths) length = map.lengths.back() - length;
  return back;
}

RouteMap joinedMap(const RouteMap& first, double firstM, const RouteMap& second, double secondM) {
  RouteMap joined;
  joined.totalDistance = firstM + secondM;
  const auto add = [&](const RouteMap& road, double beginM, double lengthM) {
    // A road without a measurable line still gets two entries, its start and its end, with default
    // track points.
    const bool placed = road.track.size() > 1 && road.lengths.back() > 0;
    for (std::size_t i = 0; i < (placed ? road.track.size() : 2); ++i) {
      // Pixel lengths serve only as shares: a point at 50 of 200 pixels on a road of 1000 that
      // begins at 1000 lands at 1250.
      const double share = placed ? road.lengths[i] / road.lengths.back() : static_cast<double>(i);
      joined.lengths.push_back(beginM + share * lengthM);
      joined.track.push_back(placed ? road.track[i] : TrackPoint{});
    }
  };
  add(first, 0, firstM);
  add(second, firstM, secondM);
  return joined;
}

}  // namespace pv
