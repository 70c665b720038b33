/*
 * Steps RiderMotion through time and compares crank, lean and bars with values worked out by hand;
 * estimateCadence is checked on its own. State builds up from step to step, so a test runs the
 * motion for some seconds before it reads settled values.
 */
#include "pv/rider/motion.h"

#include <cmath>
#include <numbers>

#include "support.h"

namespace {

using std::numbers::pi;

void ride(pv::RiderMotion& motion, double seconds, pv::MotionStep step) {
  step.dt = 0.01;
  for (int i = 0; i < static_cast<int>(std::lround(seconds / step.dt)); ++i) motion.step(step);
}

TEST(rider_motion, theCrankFollowsTheCadenceAtAnyFrameRate) {
  const double wanted = 90 * 2 * pi / 60;
  for (const int frames : {1, 5, 150}) {
    pv::RiderMotion motion;
    for (int i = 0; i < frames; ++i) motion.step({.dt = 0.15 / frames, .cadence = 90});
    // 0.15 s is one time constant, after which 1 - 1/e of the wanted rate is reached. The angle is
    // the integral of that curve, so 1, 5 or 150 frames must agree to within 1e-9.
    EXPECT_NEAR(motion.state.crankRate, wanted * (1 - std::exp(-1.0)), 1e-9);
    EXPECT_NEAR(motion.state.crankAngle, 0.15 * wanted * std::exp(-1.0), 1e-9);
  }
}

TEST(rider_motion, whoStopsPedallingCoastsToLevelPedals) {
  struct Row {
    const char* name;
    double rate, restsAt;
  };
  // The crank rolls on to a multiple of pi, where the pedals are level, but a crank that hardly
  // turns stops short.
  const Row rows[] = {{"pedalling", 6, pi}, {"fast", 14, 3 * pi}, {"hardly turning", 0.5, 0.125}};
  support::forEachRow(rows, [](const Row& row) {
    pv::RiderMotion motion;
    motion.state.crankRate = row.rate;
    ride(motion, 3, {});
    EXPECT_EQ(motion.state.crankRate, 0);
    EXPECT_NEAR(motion.state.crankAngle, row.restsAt, 0.01);
  });
}

TEST(rider_motion, leansWithinItsLimitsAlsoAfterALongFrame) {
  pv::RiderMotion motion;
  ride(motion, 3, {.speed = 10, .curvatureAhead = 0.02, .curvatureHere = 0.02});
  // 10² * 0.02 is 2 m/s² sideways, a lean of about 11.5 degrees.
  EXPECT_NEAR(motion.state.lean, std::atan(2 / 9.80665), 1e-3);
  EXPECT_GT(motion.state.bar, 0);
  EXPECT_LT(motion.bodySway().headRoll, 0);  // upright
  // 20² * 1 would call for almost 89 degrees, so the limit of 38 holds, even with half a second
  // per step.
  for (int i = 0; i < 20; ++i) motion.step({.dt = 0.5, .speed = 20, .curvatureAhead = -1});
  EXPECT_NEAR(motion.state.lean, -38 * pi / 180, 1e-3);
}

TEST(rider_motion, cadenceIsGuessedFromTheGears) {
  struct Row {
    const char* name;
    double speed, power, cadence;
  };
  const Row rows[] = {{"between the gears", 10, 200, 87.5},
                      {"not pushing", 10, 19, 0},
                      {"too fast to pedal", 25, 300, 0},
                      {"in the lowest gear", 1, 200, 60 / 2.6},
                      {"standing", 0.4, 300, 0}};
  support::forEachRow(rows, [](const Row& row) {
    EXPECT_NEAR(pv::estimateCadence(row.speed, row.power, 250), row.cadence, 1e-6);
  });
}

}  // namespace
