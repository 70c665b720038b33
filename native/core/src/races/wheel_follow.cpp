/*
 * Guides the user's rider sideways through the riders nearby and works out how much drafting
 * saves. followWheels refills state.near on each call; among riders, steer picks the wheel ahead,
 * lineBehind suggests following or passing it, and in a tight pack aroundSlowerRiders adjusts that
 * line before the sideways step is limited. passSide and lateral persist between calls, so a pass
 * keeps its side. The draft is summed last, from the line just reached.
 */
#include "pv/races/wheel_follow.h"

#include <algorithm>
#include <cmath>

#include "pv/races/sim.h"

namespace pv::races {

namespace {

constexpr double edge = 2;          // metres that the user's rider keeps to
constexpr double shoulders = 0.77;  // between two riders side by side in a tight pack

// Whether a rider may pull out to that side of the wheel.
bool sideIsClear(const WheelFollow& state, std::size_t wheel, int side, double userDistance) {
  const double place = state.near[wheel].lateral + side;
  // A wheel at 1.2 leaves no way past on the +1 side, as 2.2 lies beyond the edge.
  if (std::abs(place) > edge) return false;
  const double behind = state.tightPack ? 3 : 2, ahead = state.tightPack ? 5 : 3;
  const double width = state.tightPack ? shoulders : 0.7;
  for (std::size_t i = 0; i < state.near.size(); ++i) {
    const double gap = state.near[i].distance - userDistance;
    if (i != wheel && gap >= -behind && gap <= ahead && std::abs(state.near[i].lateral - place) < width)
      return false;
  }
  return true;
}

// The line that the wheel ahead suggests.
double lineBehind(WheelFollow& state, std::size_t wheel, double userDistance, double userSpeed) {
  const WheelFollow::Near& ahead = state.near[wheel];
  const double faster = userSpeed - ahead.speed;
  // In a tight pack a faster rider decides earlier: 2 m/s faster gives 7.3 m instead of 4.3, and 9
  // m is the most.
  const double decides = state.tightPack ? std::min(9.0, 4.3 + 1.5 * faster) : 4.3;
  if (ahead.distance - userDistance >= decides || faster <= 0.4) {
    state.passSide = 0;
    return ahead.lateral;
  }
  // The side is chosen once and kept until the pass ends; choosing again in each step could make
  // the rider swerve between both. It is +1 unless only -1 is clear.
  if (state.passSide == 0) {
    const bool left =
        !sideIsClear(state, wheel, 1, userDistance) && sideIsClear(state, wheel, -1, userDistance);
    state.passSide = left ? -1 : 1;
  }
  return ahead.lateral + state.passSide;
}

double aroundSlowerRiders(WheelFollow& state, double target, double userDistance, double userSpeed) {
  for (const WheelFollow::Near& rider : state.near) {
    const double faster = userSpeed - rider.speed, gap = rider.distance - userDistance;
    // The reach grows with the speed difference: 1 m/s faster looks 6.25 m ahead.
    if (faster <= 0.3 || gap < 1.7 || gap > 2.5 * faster + 3.75) continue;
    if (std::abs(rider.lateral - target) >= shoulders) continue;
    int side = state.passSide != 0 ? state.passSide : state.lateral >= rider.lateral ? 1 : -1;
    if (std::abs(rider.lateral + side * shoulders) > edge) side = -side;
    // Later riders in the list are checked against this shifted target, not the first one. For a
    // rider at 1.5 the +1 side would be 2.27, beyond the edge, so the target becomes 0.73.
    target = rider.lateral + side * shoulders;
    state.passSide = side;
  }
  return target;
}

void steer(WheelFollow& state, double userDistance, double userSpeed, double dt) {
  constexpr double farthest = 12;
  std::size_t wheel = state.near.size();
  double nearest = farthest;
  for (std::size_t i = 0; i < state.near.size(); ++i) {
    const double gap = state.near[i].distance - userDistance;
    // At equal gaps the earlier entry stays, so the wheel does not depend on which of the two is
    // looked at last.
    if (gap <= 0.5 || gap > nearest || (gap == nearest && wheel < i)) continue;
    nearest = gap;
    wheel = i;
  }
  double target = state.lateral;
  if (wheel == state.near.size()) {
    state.passSide = 0;
    state.wheelId = -1;
  } else {
    target = lineBehind(state, wheel, userDistance, userSpeed);
    state.wheelId = state.near[wheel].id;
  }
  if (state.tightPack) target = aroundSlowerRiders(state, target, userDistance, userSpeed);

  const double way = std::clamp(target, -edge, edge) - state.lateral;
  // Slows down toward the end of the move: 0.2 m away it goes at 0.5 m/s, from 0.5 m on at 0.8.
  const double easing = std::abs(way) < 0.5 ? std::abs(way) + 0.3 : 0.8;
  if (!state.tightPack) {
    state.lateral += std::clamp(way, -easing * dt, easing * dt);
    return;
  }
  // The sideways speed also depends on the road speed: at 5 m/s it is at most 0.4 m/s, and at a
  // standstill the rider does not shift.
  const double limit = std::min(0.08 * std::max(userSpeed, 0.0), std::min(0.6, easing)) * dt;
  double low = -edge, high = edge;
  for (const WheelFollow::Near& rider : state.near) {
    if (std::abs(rider.distance - userDistance) >= 1.75) continue;
    if (rider.lateral >= state.lateral) {
      high = std::min(high, rider.lateral - shoulders);
    } else {
      low = std::max(low, rider.lateral + shoulders);
    }
  }
  // The bounds are widened to the present line, so a rider who is already too close is not thrown
  // aside but cannot go closer. At 0 with a neighbour at 0.5, high is -0.27 and the upper bound
  // becomes 0. It also keeps each lower bound at or below its upper one, as clamp requires.
  state.lateral = std::clamp(state.lateral + std::clamp(way, -limit, limit), std::min(state.lateral, low),
                             std::max(state.lateral, high));
}

}  // namespace

float followWheels(WheelFollow& state, float userDistance, double userSpeed,
                   const std::vector<mp::Rider>& riders, double dt, Steering steering) {
  constexpr float near = 30;
  state.near.clear();
  for (const mp::Rider& rider : riders) {
    if (std::abs(rider.distance - userDistance) < near) {
      state.near.push_back({rider.distance, rider.speed, rider.lateral, rider.id});
    }
  }
  if (steering == Steering::amongRiders) {
    steer(state, userDistance, userSpeed, dt);
  } else {
    // Without steering the old line and side are dropped, so a later change back starts from the
    // middle.
    state.lateral = 0;
    state.passSide = 0;
    state.wheelId = -1;
  }
  state.offset = static_cast<float>(state.lateral);

  DraftSum sum;
  for (const WheelFollow::Near& rider : state.near) {
    sum.add(draftShare(rider.distance - userDistance, rider.lateral - state.offset));
  }
  state.draftSaving = static_cast<float>(1 - sum.factor());
  return state.draftSaving;
}

}  // namespace pv::races
