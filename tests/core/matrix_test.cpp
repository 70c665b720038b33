#include "pv/math/matrix.h"

#include "support.h"

namespace {

using namespace pv;

const float4 quarterTurnAboutY = quatFromAxisAngle({0, 1, 0}, 1.57079633f);

void expectNear(const float4& value, const float4& expected) {
  EXPECT_NEAR(value.x, expected.x, 1e-5f);
  EXPECT_NEAR(value.y, expected.y, 1e-5f);
  EXPECT_NEAR(value.z, expected.z, 1e-5f);
  EXPECT_NEAR(value.w, expected.w, 1e-5f);
}

TEST(matrix, turnsWithTheRightHand) {
  EXPECT_EQ(rotationFromQuaternion({0, 0, 0, 1}), float4x4());
  expectNear(transform(rotationFromQuaternion(quarterTurnAboutY), {1, 0, 0, 0}), {0, 0, -1, 0});
}

TEST(matrix, theSecondFactorActsFirst) {
  const float4x4 move = composeTRS({10, 20, 30}, {0, 0, 0, 1}, {1, 1, 1});
  const float4x4 turn = rotationFromQuaternion(quarterTurnAboutY);
  expectNear(transform(multiply(move, turn), {1, 0, 0, 1}), {10, 20, 29, 1});
  expectNear(transform(multiply(turn, move), {1, 0, 0, 1}), {30, 20, -11, 1});
  EXPECT_EQ(multiply(move, float4x4()), move);
  EXPECT_EQ(multiply(float4x4(), move), move);
}

TEST(matrix, scalesThenTurnsThenMoves) {
  const float4x4 all = composeTRS({5, 6, 7}, quarterTurnAboutY, {2, 3, 4});
  expectNear(transform(all, {1, 1, 1, 1}), {5 + 4, 6 + 3, 7 - 2, 1});
  EXPECT_EQ(all[12], 5);
  EXPECT_EQ(all[14], 7);
}

TEST(matrix, aVectorWithoutLengthStays) {
  EXPECT_EQ(normalize({0, 0, 0}), (float3{0, 0, 0}));
  EXPECT_EQ(normalize({3, 0, 4}), (float3{0.6f, 0, 0.8f}));
}

}  // namespace
