#include "program/frame_loop.h"

#include "program/render_scale.h"
#include "support.h"

namespace {

TEST(frame_loop, stepFollowsTheDisplayAndASlowPictureNeverSlowsTheRide) {
  const struct {
    double seconds, refreshHz;
    bool vsync;
    double step;
  } rows[] = {
      {0.025, 60, true, 2.0 / 60}, {0.005, 60, true, 1.0 / 60}, {0.5, 60, true, 0.5},
      {0.025, 60, false, 0.025},   {0.5, 60, false, 0.5},       {1.01, 60, false, 1.01},
      {3, 60, false, 0.1},
  };
  for (const auto& row : rows) {
    double owedS = 0;
    EXPECT_DOUBLE_EQ(pvw::frameStep(row.seconds, row.refreshHz, row.vsync, owedS), row.step);
  }
}

// With 42 pictures a second on a display of 60 Hz a minute of riding took 42 s, with 39 it took 78 s.
TEST(frame_loop, aMinuteIsAMinuteWhateverTheCardCanDo) {
  for (const double seconds : {0.005, 0.0167, 0.024, 0.0255}) {
    double owedS = 0, real = 0, ridden = 0;
    for (; real < 60; real += seconds) {
      const double step = pvw::frameStep(seconds, 60, true, owedS);
      EXPECT_GT(step, 0);
      ridden += step;
    }
    EXPECT_NEAR(ridden, real, 0.3) << seconds;
  }
}

// On a display whose rate was told too late the ride went backwards for some pictures.
TEST(frame_loop, theRideNeverGoesBackWhenTheDisplayChanges) {
  double owedS = 0;
  for (const double refreshHz : {60, 144, 50, 240}) {
    for (int i = 0; i < 1000; ++i)
      ASSERT_GT(pvw::frameStep(1 / 144.0, refreshHz, true, owedS), 0) << refreshHz << " Hz, picture " << i;
  }
}

TEST(frame_loop, worldIsDrawnInASizeThatTheCardCanDo) {
  const struct {
    const char* name;
    double given, scale, manual;
    pvw::PixelSize window, size;
  } rows[] = {
      {"most pixels", 0, 0, 1, {3840, 2160}, {2560, 1440}},
      {"a small window stays", 0, 0, 1, {800, 600}, {800, 600}},
      {"given too small", 0.1, 0, 1, {1000, 1000}, {300, 300}},
      {"given too large", 2, 0, 1, {1000, 500}, {1000, 500}},
      {"follows the card", 0, 0.5, 1, {1000, 500}, {500, 250}},
      {"the rider's keys", 0, 0, 0.5, {1000, 500}, {500, 250}},
      {"no side below 16", 0.3, 0, 1, {40, 1}, {16, 16}},
  };
  support::forEachRow(rows, [](const auto& row) {
    pvw::Options options;
    options.renderScale = row.given;
    pvw::RenderScale scale;
    scale.enabled = row.scale > 0;
    scale.scale = row.scale;
    scale.minScale = 0.3;
    EXPECT_EQ(pvw::renderSize(options, scale, row.manual, row.window), row.size);
  });
}

}  // namespace
