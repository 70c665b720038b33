/*
 * Checks how the scale of the drawn picture follows the screen, the window and the graphics time.
 * A target in milliseconds and the bounds for a window are set first, then update moves the scale
 * between those bounds, frame by frame. The tests feed it a made-up clock and made-up graphics
 * times, so nothing is drawn and no real time passes.
 */
#include "picture/render_scale.h"

#include "support.h"

namespace {

using pvw::RenderScale;

TEST(render_scale, targetFollowsTheScreen) {
  RenderScale scale;
  // The target is 85 percent of the time between two refreshes: 1000 / 60 * 0.85 = 14.17 ms and
  // 1000 / 144 * 0.85 = 5.90 ms. With false, or with a rate of 0, the result is that of 60 Hz.
  EXPECT_NEAR(scale.setTarget(60, true), 14.17, 0.01);
  EXPECT_NEAR(scale.setTarget(144, true), 5.90, 0.01);
  EXPECT_NEAR(scale.setTarget(144, false), 14.17, 0.01);
  EXPECT_NEAR(scale.setTarget(0, true), 14.17, 0.01);
  EXPECT_EQ(pvw::displayRefresh(1).source, "assumed");
  EXPECT_EQ(pvw::displayRefresh(75).refreshHz, 75);
}

TEST(render_scale, boundsComeFromTheWindow) {
  // The upper bound is the root of the allowed pixels over the window's, at most 1: 3,686,400 /
  // 8,294,400 = 0.444, and its root is 0.667.
  const struct {
    const char* name;
    std::uint32_t width, height;
    double least, most;
  } rows[] = {
      {"exactly as many pixels as allowed", 2560, 1440, 0.5, 1},
      {"small window", 1280, 720, 1, 1},
      {"large window", 3840, 2160, 0.5, 0.667},
      {"no window", 0, 0, 1, 1},
  };
  support::forEachRow(rows, [](const auto& row) {
    RenderScale scale;
    scale.reset(row.width, row.height);
    EXPECT_NEAR(scale.minScale, row.least, 0.001);
    EXPECT_NEAR(scale.maxScale, row.most, 0.001);
    EXPECT_NEAR(scale.scale, row.most, 0.001);
  });
}

// Each window is a second with eight frames.
int windows(RenderScale& scale, double& now, int count, double gpuMs) {
  int changes = 0;
  for (int i = 0; i < count * 8; i++) {
    std::string message;
    // Only the eighth frame moves the clock, by just over a second, so eight calls close one
    // window.
    if (i % 8 == 7) now += 1.01;
    changes += scale.update(now, gpuMs, message);
  }
  return changes;
}

TEST(render_scale, stepsDownAtOnceAndUpOnlyWhenItStaysCalm) {
  RenderScale scale;
  scale.reset(2560, 1440);
  scale.targetMs = 30;
  double now = 100;
  EXPECT_EQ(windows(scale, now, 1, 40), 1);
  EXPECT_NEAR(scale.scale, 0.9, 1e-9);  // never more than a tenth at a time
  EXPECT_EQ(windows(scale, now, 2, 10), 0);
  EXPECT_EQ(windows(scale, now, 1, 25), 0);  // busy again: the count begins anew
  EXPECT_EQ(windows(scale, now, 2, 10), 0);
  // Two calm windows were not enough, before or after the busy one; the step up comes in the third
  // or fourth in a row.
  EXPECT_EQ(windows(scale, now, 2, 10), 1);
  EXPECT_NEAR(scale.scale, 0.9 * 1.06, 1e-9);
  scale.manual = true;
  EXPECT_EQ(windows(scale, now, 5, 100), 0);
}

// A picture takes time for each of its pixels, and as much again for all else when it is small.
TEST(render_scale, aSmallWindowIsDrawnSmallerOnlyWhereARideWouldBeASlideShow) {
  const struct {
    const char* name;
    bool software;
    double fullMs;  // for 1280 x 720 pixels
    double least, most;
  } rows[] = {
      {"a card, 10 pictures a second", false, 100, 0.60, 0.67},
      {"a card, 40 pictures a second", false, 25, 1, 1},
      {"a card, 60 pictures a second", false, 16, 1, 1},
      {"no card, 10 pictures a second", true, 100, 0.60, 0.67},
      {"no card, 13 pictures a second", true, 75, 0.65, 0.68},
      {"no card, 40 pictures a second", true, 25, 1, 1},
      {"no card, 2 pictures a second", true, 500, 0.5, 0.5},
  };
  support::forEachRow(rows, [](const auto& row) {
    RenderScale scale;
    if (row.software) scale.drawnByProcessor();
    scale.reset(1280, 720);
    scale.setTarget(60, true);
    EXPECT_EQ(scale.scale, row.software ? 0.75 : 1);
    double now = 100;
    // The time is worked out anew from the present scale before each window, so the loop can
    // settle: 100 ms at a scale of 0.65 become 42 ms.
    for (int i = 0; i < 60; i++) windows(scale, now, 1, row.fullMs * scale.scale * scale.scale);
    EXPECT_GE(scale.scale, row.least - 1e-9);
    EXPECT_LE(scale.scale, row.most + 1e-9);
  });
}

}  // namespace
