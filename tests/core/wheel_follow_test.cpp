/*
 * Drives followWheels() with made-up riders and checks the line, wheel, draft and passing side it
 * leaves in WheelFollow, which carries over from call to call.
 */
#include "pv/races/wheel_follow.h"

#include <gtest/gtest.h>

namespace {

using pv::races::Steering;

pv::mp::Rider rider(std::int32_t id, float distance, float speed, float lateral = 0) {
  pv::mp::Rider other;
  other.id = id;
  other.distance = distance;
  other.speed = speed;
  other.lateral = lateral;
  return other;
}

TEST(wheel_follow, takesTheLineOfTheWheelAhead) {
  pv::races::WheelFollow state;
  // 300 steps of 0.05 s are 15 s, in which the offset comes close to the other rider's line at 1.
  for (int i = 0; i < 300; ++i) followWheels(state, 0, 10, {rider(5, 3, 10, 1)}, 0.05, Steering::amongRiders);
  EXPECT_NEAR(state.offset, 1, 0.05);
  EXPECT_EQ(state.wheelId, 5);
  EXPECT_GT(state.draftSaving, 0.2);

  // Without steering, line and wheel are given up in a single step, but the draft is still worked
  // out.
  followWheels(state, 0, 10, {rider(5, 1, 10)}, 0.05, Steering::none);
  EXPECT_EQ(state.offset, 0);
  EXPECT_EQ(state.wheelId, -1);
  EXPECT_NEAR(state.draftSaving, 0.38, 1e-6);
}

TEST(wheel_follow, passesASlowerRiderOnTheFreeSide) {
  for (const bool tight : {true, false}) {
    pv::races::WheelFollow state;
    state.tightPack = tight;
    // Rider 2, one metre behind at lateral 1, takes up that side, so the pass goes to -1.
    const std::vector<pv::mp::Rider> riders = {rider(1, 6, 8), rider(2, -1, 10, 1)};
    followWheels(state, 0, 10, riders, 0.05, Steering::amongRiders);
    // Close riders decide earlier: 6 m ahead the others still follow.
    EXPECT_EQ(state.passSide, tight ? -1 : 0);
  }
}

}  // namespace
