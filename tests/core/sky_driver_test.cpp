/*
 * Drives the sky driver frame by frame and checks what it writes into the frame's uniforms. Each
 * test sets up settings, applies them and calls show, which gives the borrowed light back before
 * the next step changes it again. Two clocks are in play: wallClock for the hour of the day, and
 * clockSeconds for the time that passes within a ride.
 */
#include "pv/sky/driver.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

namespace {

using namespace pv::sky;

// Milliseconds since 1970 in UTC, the unit in which the driver's wall clock answers here.
double at(int year, int month, int day, int hour, int minute) {
  return static_cast<double>(daysFromCivil(year, month, day)) * dayMs + hour * hourMs + minute * minuteMs;
}

constexpr Place paris = {48.857, 2.352};

// The driver's clock function captures nothing and reads this global, so a test moves the hour by
// assigning it. The fixture sets it again for each test.
double wallClock = 0;

struct sky_driver : testing::Test {
  sky_driver() {
    wallClock = at(2024, 6, 21, 12, 0);
    frame.roadLatitude = paris.latitude;
    frame.roadLongitude = paris.longitude;
    block.sunDir = {0.3f, 0.72f, 0.6f, 0};
    block.sunColor = {1.4f, 1.2f, 1, 0};
    block.hemiSky = block.hemiGround = block.fog = block.atmColor =
        block.skyZenith = {0.5f, 0.6f, 0.7f, 0.01f};
    block.atmSun = {1, 0.9f, 0.6f, 0.3f};
    block.grade = {1, 1, 1, 0};
    settings.clock = Clock::road;
  }
  // As each frame does. Answers the sun's height.
  double show(double clockSeconds) {
    // Without this, step would work on light it had already changed, and the changes would pile up
    // from frame to frame.
    driver.giveBack(block);
    frame.clockSeconds = clockSeconds;
    driver.step(block, frame);
    return driver.state().sun.altitude;
  }
  Driver driver{[] { return wallClock; }};
  Driver::Frame frame;
  Settings settings;
  pv::FrameUniforms block;
};

TEST_F(sky_driver, theWorldsOwnLightComesBackByteForByte) {
  const pv::FrameUniforms before = block;
  driver.applySettings(settings);
  for (const bool environment : {false, true}) {
    block.e.tone.x = environment ? 1.0f : 0.0f;
    pv::FrameUniforms own = before;
    // The flag in tone.x belongs to the world, so the expected block must carry it too.
    own.e.tone.x = block.e.tone.x;
    show(1);
    // Proves that the step did change something; otherwise the comparison after giveBack would
    // pass for a driver that does nothing.
    EXPECT_NE(std::memcmp(&block, &own, sizeof own), 0);
    driver.giveBack(block);
    EXPECT_EQ(std::memcmp(&block, &own, sizeof own), 0);
  }
  // Neither the packed light nor a road of unknown place is touched.
  block = before;
  // Only the latitude goes. The one given in the settings has no longitude set beside it here, and
  // the driver stays inactive.
  frame.roadLatitude.reset();
  settings.latitude = 45;
  driver.applySettings(settings);
  show(2);
  EXPECT_EQ(std::memcmp(&block, &before, sizeof before), 0);
  EXPECT_FALSE(driver.active());
}

// The PC slept in between, and its steady clock with it: the sun stood high at midnight.
TEST_F(sky_driver, eachRideBeginsWithTheHourOfNow) {
  driver.applySettings(settings);
  driver.beginRide();
  EXPECT_GT(show(1), 50);
  // The wall clock jumps to 02:00 UTC while clockSeconds gains just a minute. Only beginRide may
  // pick up the jump.
  wallClock += 14 * hourMs;
  EXPECT_GT(show(61), 50) << "within a ride the sky runs on";
  driver.beginRide();
  EXPECT_LT(show(62), -10);
}

TEST_F(sky_driver, theHeadlightComesOnAtNightfall) {
  struct Case {
    HeadlightMode mode;
    double hour;
    bool lit;
  };
  using enum HeadlightMode;
  for (const Case& c : {Case{automatic, 14, false}, Case{automatic, 23.5, true}, Case{on, 14, true},
                        Case{off, 23.5, false}}) {
    settings.headlightMode = c.mode;
    settings.hour = c.hour;
    settings.headlightTier = 2;
    driver.applySettings(settings);
    show(1);
    EXPECT_EQ(driver.headlightOn(), c.lit) << c.hour;
    EXPECT_EQ(block.n.head.w > 0, c.lit);
    // The reach is 110 at tier 2 and must fall to 0 with the lamp, not merely its brightness.
    EXPECT_FLOAT_EQ(block.n.headDir.w, c.lit ? 110.0f : 0.0f);
  }
}

TEST_F(sky_driver, aChangeInTheRideRunsThereWithoutAJump) {
  driver.applySettings(settings);
  driver.setLight("midday", 0);  // no place is known yet: at once
  double before = show(0);
  driver.setLight("dusk", 5);
  EXPECT_NEAR(show(5), before, 0.01);
  before = show(5);
  // Steps of a tenth of a second would reveal a jump as more than 2 degrees between neighbours. By
  // the end the run must have settled at dusk, about 4 degrees below the horizon.
  for (double t = 5; t < 250; t += 0.1) {
    const double now = show(t);
    EXPECT_LT(std::abs(now - before), 2);
    before = now;
  }
  EXPECT_NEAR(before, -4, 1);
  // Only the headlight: the sky stays where it is.
  Settings changed = driver.settings();
  // Copied from the driver because this test never writes the dusk into the fixture's own
  // settings.
  changed.headlightMode = HeadlightMode::off;
  driver.applySettings(changed);
  EXPECT_NEAR(show(251), before, 0.01);
}

TEST_F(sky_driver, theSecondRideHasTheHourOfItsOwnRoad) {
  settings.light = "midday";
  driver.applySettings(settings);
  frame.roadLatitude = 46.5, frame.roadLongitude = 10.3;  // in the Alps
  EXPECT_GT(show(0), 60);
  driver.beginRide();
  frame.roadLatitude = 34.6, frame.roadLongitude = -83.9;  // in Georgia, where it is early morning
  // At 12:00 UTC the sun here is still low, since 83.9 degrees west is about 5.6 hours behind.
  // Passing 60 degrees takes a new search for midday at this longitude.
  EXPECT_GT(show(3600), 60);
}

TEST_F(sky_driver, starsComeOutFromTheBrightestOn) {
  // Sorted from bright to faint, so a count is enough to say which stars show. In the dark the
  // limit takes in 6.0 and leaves out 6.1.
  driver.magnitudes = {-1.4f, 0, 2, 4, 5.9f, 6.0f, 6.1f};
  driver.starsAvailable = true;
  settings.hour = 14;
  driver.applySettings(settings);
  show(1);
  EXPECT_EQ(driver.visibleStarCount(), 0);
  settings.instant = at(2024, 12, 1, 1, 0);  // new moon
  // Emptied so that the instant alone names the time.
  settings.hour.reset();
  driver.applySettings(settings);
  show(2);
  EXPECT_EQ(driver.visibleStarCount(), 6);
}

}  // namespace
