#include "laid_road.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace pv {

namespace {

constexpr float stepM = 10;
constexpr float onRoadM = 1;
constexpr float seamM = 2;  // an end so little past the start lies at it

float apart(float3 a, float3 b) {
  return std::hypot(a.x - b.x, a.z - b.z);
}

// Who rode on over his first metres has closed the loop.
bool endsOnItsStart(const RouteLine& ridden) {
  constexpr float sameWay = 0.95f;
  const float length = ridden.length();
  const float3 end = ridden.pointAt(length), way = levelDirection(ridden.pointAt(length - stepM), end);
  for (float at = seamM + onRoadM; at < RouteLine::closesWithinM; at += onRoadM) {
    const float3 point = ridden.pointAt(at);
    if (apart(point, end) < onRoadM &&
        dot(levelDirection(ridden.pointAt(at - onRoadM), point), way) > sameWay)
      return true;
  }
  return false;
}

enum class OtherEnd { elsewhere, onThisRoad };  // onThisRoad: the rider came back the way he went

// Straight on and level from one end, as far as neither the road itself nor what goes on from its other end is in the
// way.
std::vector<float3> beyond(const RouteLine& ridden, float end, OtherEnd other = OtherEnd::elsewhere) {
  constexpr float farthest = 120, ownEnd = 60, clear = 12;
  const float inner = end > 0 ? end - stepM : stepM;
  const float3 from = ridden.pointAt(end), way = levelDirection(ridden.pointAt(inner), from);
  const float3 otherEnd = ridden.pointAt(end > 0 ? 0 : ridden.length());
  std::vector<float3> points;
  for (float out = stepM; out <= farthest; out += stepM) {
    const float3 next = from + way * out;
    if (other == OtherEnd::elsewhere && apart(otherEnd, next) < out + 2 * stepM) return points;
    for (std::size_t i = 0; i < ridden.positions.size(); ++i) {
      if (other == OtherEnd::onThisRoad && dot(ridden.positions[i] - from, way) < onRoadM) continue;
      if (std::abs(ridden.distances[i] - end) > ownEnd + out && apart(ridden.positions[i], next) < clear)
        return points;
    }
    points.push_back(next);
  }
  return points;
}

// Both ends know where the road comes from and goes to, or their rows would not lie on each other. past: how far the end
// lies past the start; none where a gap is left to close.
LaidRoad withJoinedEnds(const RouteLine& ridden, std::optional<float> past) {
  const float length = ridden.length(), over = past.value_or(0);
  std::vector<float3> before = {ridden.pointAt(length - over - 6), ridden.pointAt(length - over - 3)};
  LaidRoad road = {ridden, 0};
  std::vector<float3>& points = road.line.positions;
  if (!past) {
    before.push_back(ridden.pointAt(length));
    points.push_back(ridden.pointAt(0));
  }
  for (const float on : {3.0f, 6.0f}) points.push_back(ridden.pointAt(over + on));
  points.insert(points.begin(), before.begin(), before.end());
  road.line.measure();
  road.lead = road.line.distances[before.size()];
  return road;
}

// before: away from the start.
LaidRoad extended(const RouteLine& ridden, std::vector<float3> before, const std::vector<float3>& after) {
  std::ranges::reverse(before);
  LaidRoad road = {ridden, stepM * static_cast<float>(before.size())};
  std::vector<float3>& points = road.line.positions;
  points.insert(points.begin(), before.begin(), before.end());
  points.insert(points.end(), after.begin(), after.end());
  road.line.measure();
  return road;
}

LaidRoad withFreeEnds(const RouteLine& ridden) {
  return extended(ridden, beyond(ridden, 0), beyond(ridden, ridden.length()));
}

}  // namespace

LaidRoad layRoad(const RouteLine& ridden) {
  constexpr float shortest = 2 * stepM, sameRoadM = 5, turnedBack = -0.9f;
  const float length = ridden.length();
  if (length < shortest || endsOnItsStart(ridden)) return {ridden, 0};
  if (!ridden.closes()) return withFreeEnds(ridden);
  const float3 end = ridden.pointAt(length), way = levelDirection(ridden.pointAt(length - stepM), end);
  const float3 back = ridden.pointAt(0) - end;
  const float past = -dot(back, way), aside = std::abs(way.x * back.z - way.z * back.x);
  if (aside < sameRoadM && dot(levelDirection(ridden.pointAt(0), ridden.pointAt(stepM)), way) < turnedBack) {
    // The road goes on behind the outer one of his ends.
    if (past > 0) return extended(ridden, {}, beyond(ridden, length, OtherEnd::onThisRoad));
    return extended(ridden, beyond(ridden, 0, OtherEnd::onThisRoad), {});
  }
  if (aside < onRoadM && std::abs(past) <= seamM) return withJoinedEnds(ridden, std::max(past, 0.0f));
  // Beside his first metres he has only ridden on: no road turns back there.
  return past > aside / 2 ? withFreeEnds(ridden) : withJoinedEnds(ridden, {});
}

}  // namespace pv
