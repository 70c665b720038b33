#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "pv/route/route_document.h"
#include "pv/route/route_line.h"

// The ways in which a road becomes a RouteLine.
namespace pv {

namespace {

constexpr double longestRoadM = 2'000'000;  // what is longer is damage, and would take memory without end
constexpr float shortestStep = 0.0001f;

float pathLength(const std::vector<float3>& points) {
  double total = 0;
  for (std::size_t i = 1; i < points.size(); ++i) total += length(points[i] - points[i - 1]);
  return static_cast<float>(total);
}

// Each point becomes the mean of the points up to halfWindows[i] before and after it.
std::vector<float3> smoothed(const std::vector<float3>& points, const std::vector<int>& halfWindows) {
  std::vector<float3> result(points.size());
  for (std::size_t i = 0; i < points.size(); ++i) {
    const auto half = static_cast<std::size_t>(halfWindows[i]);
    float3 sum;
    for (std::size_t k = i - half; k <= i + half; ++k) sum += points[k];
    result[i] = sum * (1.0f / static_cast<float>(2 * half + 1));
  }
  return result;
}

// Two points, fewer toward the ends.
std::vector<int> halfWindowsFor(std::size_t count) {
  std::vector<int> half(count, 2);
  for (std::size_t i = 0; i < std::min<std::size_t>(count, 2); ++i) {
    half[i] = std::min(half[i], static_cast<int>(i));
    half[count - 1 - i] = std::min(half[count - 1 - i], static_cast<int>(i));
  }
  return half;
}

std::vector<float3> documentPoints(const Json& document, float3 origin) {
  std::vector<float3> points;
  for (const Json& item : document.get("points").items()) {
    const float3 point = {item.get("x").numberOr(0) - origin.x, item.get("z").numberOr(0),
                          -item.get("y").numberOr(0) - origin.z};
    if (std::isfinite(point.x) && std::isfinite(point.y) && std::isfinite(point.z)) points.push_back(point);
  }
  return points;
}

// Points about a metre apart.
std::vector<float3> resampled(const std::vector<float3>& points) {
  RouteLine source;
  source.positions = points;
  source.measure();
  const float total = source.length();
  if (!(total <= longestRoadM)) return points;
  const auto divisor = static_cast<std::size_t>(std::max(std::round(total), 1.0f));
  std::vector<float3> samples(divisor + 1);
  std::size_t at = 0;
  for (std::size_t i = 0; i <= divisor; ++i) {
    const float distance = static_cast<float>(static_cast<double>(i) * total / static_cast<double>(divisor));
    while (at + 2 < points.size() && distance > source.distances[at + 1]) ++at;
    const float size = std::max(source.distances[at + 1] - source.distances[at], shortestStep);
    samples[i] = mix(points[at], points[at + 1], (distance - source.distances[at]) / size);
  }
  return smoothed(samples, halfWindowsFor(samples.size()));
}

}  // namespace

float3 snapOrigin(double x, double z) {
  constexpr double fine = 16384;
  constexpr double step = 1024;
  const double farthest = std::max(std::abs(x), std::abs(z));
  if (!(farthest > fine) || !std::isfinite(farthest)) return {};
  return {static_cast<float>(std::round(x / step) * step), 0,
          static_cast<float>(std::round(z / step) * step)};
}

float3 originForRoute(const std::vector<float3>& roadCentre, const Json& document) {
  if (!roadCentre.empty()) return snapOrigin(roadCentre[0].x, roadCentre[0].z);
  const Json first = document.get("points").at(0);
  return snapOrigin(first.get("x").asNumber().value_or(0), -first.get("y").asNumber().value_or(0));
}

RouteLine roadCentreLine(const std::vector<double3>& points, double sourceSpacing, double sourceLength,
                         const std::vector<double>& sourceBreaks, float3 origin) {
  std::vector<float3> vertices;
  vertices.reserve(points.size());
  for (const double3& point : points) {
    vertices.push_back({static_cast<float>(point.x - origin.x), static_cast<float>(point.y - origin.y),
                        static_cast<float>(point.z - origin.z)});
  }

  // A turn-round keeps its corner: no mean reaches across it.
  std::vector<int> half = halfWindowsFor(vertices.size());
  for (const double distance : sourceBreaks) {
    const double turn = distance / std::max(sourceSpacing, 0.000001);
    const double from = std::max(std::ceil(turn - 3), 0.0);
    for (double i = from; i <= turn + 3 && i < static_cast<double>(half.size()); ++i) {
      int& window = half[static_cast<std::size_t>(i)];
      window = std::min(window, static_cast<int>(std::abs(i - turn)));
    }
  }

  RouteLine line;
  line.kind = "centre";
  line.positions = smoothed(vertices, half);
  line.sourceSpacing = sourceSpacing;
  line.sourceLength = sourceLength;
  line.measure();
  for (const double distance : sourceBreaks) {
    line.breaks.push_back(static_cast<float>(line.lineDistance(distance)));
  }
  std::sort(line.breaks.begin(), line.breaks.end());
  return line;
}

RouteLine routeLineFromDocument(std::vector<float3> candidates, const Json& document, float3 origin) {
  constexpr float tolerance = 0.05f;
  const auto stated = static_cast<float>(finiteNumberOr0(document.get("totalDistance")));
  const float measured = pathLength(candidates);
  RouteLine line;
  line.positions = std::move(candidates);
  if (line.positions.size() < 2 || (stated > 0 && !(std::abs(measured - stated) <= tolerance * stated))) {
    line.positions = documentPoints(document, origin);
    line.kind = "route";
  }
  if (line.positions.size() > 4) line.positions = resampled(line.positions);
  line.measure();
  return line;
}

void appendRibbonCentre(const std::vector<float>& positions, const std::vector<float>& uvs,
                        std::vector<float3>& points) {
  constexpr float closest = 0.05f;
  for (std::size_t left = 0; 3 * (left + 2) <= positions.size(); left += 2) {
    if (2 * (left + 2) <= uvs.size() && (uvs[2 * left] != 0 || uvs[2 * left + 2] != 1)) {
      points.clear();
      return;
    }
    const float* p = &positions[3 * left];
    const float3 centre = {(p[0] + p[3]) / 2, (p[1] + p[4]) / 2, (p[2] + p[5]) / 2};
    if (points.empty() || length(centre - points.back()) >= closest) points.push_back(centre);
  }
}

void levelRibbonToCobble(std::vector<float>& positions, const std::vector<float>& uvs,
                         const std::vector<float>& cobblePositions, const std::vector<float>& cobbleUvs) {
  constexpr std::size_t row = 5;    // vertices across the cobbles
  constexpr std::size_t crown = 2;  // the middle one
  std::unordered_map<float, float> heights;
  for (std::size_t i = crown; 3 * (i + 1) <= cobblePositions.size() && 2 * (i + 1) <= cobbleUvs.size();
       i += row) {
    heights[cobbleUvs[2 * i + 1]] = cobblePositions[3 * i + 1];
  }
  for (std::size_t i = 0; 3 * (i + 2) <= positions.size() && 2 * (i + 1) <= uvs.size(); i += 2) {
    const auto height = heights.find(uvs[2 * i + 1]);
    if (height == heights.end()) continue;
    positions[3 * i + 1] = height->second;
    positions[3 * i + 4] = height->second;
  }
}

std::vector<RoadSurfaceRange> roadSurfaces(const Json& surfaces) {
  constexpr double cobbleFactor = 3;
  std::vector<RoadSurfaceRange> ranges;
  for (const Json& item : surfaces.items()) {
    const auto kind = item.get("kind").asString();
    const auto from = item.get("from").asNumber();
    const auto to = item.get("to").asNumber();
    if (!from || !to || kind != "cobble") continue;
    if (!std::isfinite(*from) || !std::isfinite(*to) || *from >= *to) continue;
    ranges.push_back({*kind, *from, *to, cobbleFactor});
  }
  std::stable_sort(ranges.begin(), ranges.end(),
                   [](const auto& a, const auto& b) { return a.from < b.from; });
  return ranges;
}

}  // namespace pv
