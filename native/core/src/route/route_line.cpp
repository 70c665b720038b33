#include "pv/route/route_line.h"

#include <algorithm>

namespace pv {

namespace {

constexpr float justBefore = 0.0001f;  // metres; also the shortest length that is divided by

float3 onward(float3 from, float3 through, float distance) {
  const float3 step = through - from;
  const float size = pv::length(step);
  return size < justBefore ? through : through + step * (distance / size);
}

}  // namespace

float3 levelDirection(float3 from, float3 to) {
  const float3 step = {to.x - from.x, 0, to.z - from.z};
  const float size = pv::length(step);
  return size > 0.001f ? step * (1 / size) : float3{1, 0, 0};
}

void RouteLine::measure() {
  distances.resize(positions.size());
  double total = 0;  // a float that grows by a metre at a time loses a part of each
  for (std::size_t i = 0; i < positions.size(); ++i) {
    if (i > 0) total += pv::length(positions[i] - positions[i - 1]);
    distances[i] = static_cast<float>(total);
  }
}

bool RouteLine::closes() const {
  return !positions.empty() && pv::length(positions.back() - positions.front()) < closesWithinM;
}

std::size_t RouteLine::segmentAt(float distance) const {
  const std::size_t last = positions.size() - 2;
  // Points are nearly evenly spaced: a guess by proportion, set right once by what it missed, lies next to
  // the right one.
  const float perMetre = static_cast<float>(last + 1) / std::max(length(), justBefore);
  const auto indexOf = [&](float index) {
    return static_cast<std::size_t>(index > 0 ? std::min(index, static_cast<float>(last)) : 0);
  };
  std::size_t at = indexOf(distance * perMetre);
  at = indexOf(static_cast<float>(at) + (distance - distances[at]) * perMetre);
  constexpr int steps = 8;
  for (int i = 0; i < steps; ++i) {
    if (at < last && distances[at + 1] <= distance) {
      ++at;
    } else if (at > 0 && distances[at] > distance) {
      --at;
    } else {
      return at;
    }
  }
  const auto after = std::upper_bound(distances.begin(), distances.end(), distance);
  const auto index = static_cast<std::size_t>(after - distances.begin());
  return std::min(last, index > 0 ? index - 1 : 0);
}

float3 RouteLine::pointAt(float distance) const {
  if (positions.size() < 2) return positions.empty() ? float3{} : positions[0];
  const float d = distance > 0 ? std::min(distance, length()) : 0;
  const std::size_t at = segmentAt(d);
  const float t = (d - distances[at]) / std::max(distances[at + 1] - distances[at], justBefore);
  return mix(positions[at], positions[at + 1], t);
}

float3 RouteLine::pointThroughBreaks(float distance, float from) const {
  if (distance > from) {
    const auto next = std::lower_bound(breaks.begin(), breaks.end(), from - justBefore);
    if (next != breaks.end() && *next < distance) {
      return onward(pointAt(*next - 1), pointAt(*next), distance - *next);
    }
  } else if (distance < from) {
    const auto next = std::lower_bound(breaks.begin(), breaks.end(), from - justBefore);
    if (next != breaks.begin() && *(next - 1) > distance) {
      const float turn = *(next - 1);
      return onward(pointAt(turn + 1), pointAt(turn), turn - distance);
    }
  }
  return pointAt(distance);
}

std::pair<float, float> RouteLine::breakWindow(float distance, float radius) const {
  float low = distance - radius;
  float high = distance + radius;
  for (auto at = std::upper_bound(breaks.begin(), breaks.end(), low); at != breaks.end() && *at < high;
       ++at) {
    (*at >= distance - justBefore ? high : low) = *at;
  }
  return {low, high};
}

double RouteLine::sourceDistance(float distance) const {
  if (sourceSpacing <= 0 || positions.size() < 2) return back ? length() - distance : distance;
  const float d = distance > 0 ? std::min(distance, length()) : 0;
  const std::size_t at = segmentAt(d);
  const double part = (d - distances[at]) / std::max(distances[at + 1] - distances[at], justBefore);
  const double sample = static_cast<double>(at) + part;
  const double fromStart = back ? static_cast<double>(positions.size() - 1) - sample : sample;
  return std::min(fromStart * sourceSpacing, sourceLength);
}

std::vector<float> RouteLine::elevationProfile(int count) const {
  std::vector<float> heights(static_cast<std::size_t>(std::max(count, 0)));
  const float divisor = static_cast<float>(std::max(count - 1, 1));
  for (std::size_t i = 0; i < heights.size(); ++i) {
    heights[i] = pointAt(static_cast<float>(i) * length() / divisor).y;
  }
  return heights;
}

RouteLine RouteLine::reversed() const {
  RouteLine line = *this;
  std::reverse(line.positions.begin(), line.positions.end());
  line.measure();
  const float total = length();
  for (float& turn : line.breaks) turn = total - turn;
  std::sort(line.breaks.begin(), line.breaks.end());
  line.back = !back;
  return line;
}

double RouteLine::lineDistance(double source) const {
  if (sourceSpacing <= 0 || positions.size() < 2) return back ? length() - source : source;
  const double fromStart = std::clamp(source, 0.0, std::max(sourceLength, 0.0)) / sourceSpacing;
  const double sample =
      std::max(back ? static_cast<double>(positions.size() - 1) - fromStart : fromStart, 0.0);
  const auto at = static_cast<std::size_t>(std::min(sample, static_cast<double>(positions.size() - 2)));
  const double part = std::min(sample - static_cast<double>(at), 1.0);
  return distances[at] + (distances[at + 1] - distances[at]) * part;
}

}  // namespace pv
