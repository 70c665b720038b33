/*
 * Turns riders' distances along a route into world transforms and levels of detail. placeRiders
 * first drops riders who are too far away and cuts the list to its limit, then sends each one left
 * through placeRider. courseGap decides both who stays and how finely he is drawn. The riders
 * vector is itself filtered and perhaps sorted, so afterwards placements match it index for index.
 */
#include "pv/mp/placement.h"

#include <algorithm>
#include <cmath>

#include "pv/math/quaternion.h"
#include "pv/rider/placement.h"
#include "pv/route/route_line.h"
#include "pv/route/traversals.h"

namespace pv::mp {
namespace {

constexpr float farthest = 500;

RiderPlacement placeRider(const RouteLine& route, const Rider& rider, float3 fallbackHeading) {
  const float end = route.length(), at = std::max(std::min(rider.distance, end), 0.0f);
  const auto [from, to] = route.breakWindow(at, 1.5f);
  const float3 point = route.pointAt(at);
  const float3 behind = route.pointAt(std::max(from, 0.0f)), ahead = route.pointAt(std::min(to, end));

  float3 heading = {ahead.x - behind.x, 0, ahead.z - behind.z};
  const float run = length(heading);
  // A window shorter than a centimetre gives no direction. The fallback is used unscaled, so its
  // length also scales the lateral offset below.
  heading = run > 0.01f ? heading * (1 / run) : fallbackHeading;
  // Aside is a quarter turn from the heading: with heading (1, 0, 0) a lateral of 2 adds 2 to z.
  // The mean of three heights softens kinks in the road.
  const float3 place = {point.x - heading.z * rider.lateral, (point.y + behind.y + ahead.y) / 3,
                        point.z + heading.x * rider.lateral};
  heading = towardsLane(heading, rider.lateralSpeed, rider.speed);
  const float4 turned = quatFromAxisAngle({0, 1, 0}, std::atan2(-heading.z, heading.x));
  // The floor of 0.5 keeps a very short window from pitching the rider almost upright.
  const float4 pitched = quatFromAxisAngle({0, 0, 1}, std::atan2(ahead.y - behind.y, std::max(0.5f, run)));

  RiderPlacement placement;
  placement.world = composeTRS(place, quatMul(turned, pitched), {1, 1, 1});
  placement.phase = rider.phase;
  placement.synthetic = rider.synthetic;
  return placement;
}

}  // namespace

float courseGap(const Course& course, float a, float b) {
  const RouteLine& route = course.route;
  if (!course.traversals || route.sourceSpacing <= 0) return std::abs(a - b);
  // Beyond its ends a loop goes on at the other one: there, too, the same road may be ridden both ways.
  const int laps = a < 0 ? -1 : a > route.length() ? 1 : 0;
  // With a length of 1000, a = 1010 becomes 10 on the next lap. The return then also tries b one
  // lap earlier, so b = 990 counts as -10 and lies about 20 away, not 980.
  const double place = route.sourceDistance(a - static_cast<float>(laps) * route.length());
  const double to = route.sourceDistance(b), lap = route.back ? -route.sourceLength : route.sourceLength;
  return static_cast<float>(std::min(course.traversals->nearestPass(place, to),
                                     course.traversals->nearestPass(place, to - laps * lap)));
}

void placeRiders(const Course& course, float userDistance, std::vector<Rider>& riders,
                 std::vector<RiderPlacement>& placements, std::int32_t lodBias, float3 fallbackHeading) {
  const auto gapOf = [&](const Rider& rider) { return courseGap(course, rider.distance, userDistance); };
  // Written as a negation so that a NaN gap is removed too.
  std::erase_if(riders, [&](const Rider& rider) { return !(gapOf(rider) <= farthest); });
  if (riders.size() > mostPlacedRiders) {
    std::ranges::sort(riders, {}, gapOf);
    riders.resize(mostPlacedRiders);
  }
  placements.clear();
  for (const Rider& rider : riders) {
    RiderPlacement placement = placeRider(course.route, rider, fallbackHeading);
    const float gap = gapOf(rider);
    placement.poseLod = gap < 20 ? 0 : gap < 70 ? 1 : 2;
    placement.meshLod = std::clamp(placement.poseLod + lodBias, 0, 2);
    // Signed and measured plainly along the route, unlike the gap that chose the detail.
    placement.gap = rider.distance - userDistance;
    placements.push_back(placement);
  }
}

}  // namespace pv::mp
