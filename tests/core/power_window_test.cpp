#include "pv/sensors/power_window.h"

#include "support.h"

namespace {

TEST(power_window, averageAndLastValue) {
  pv::PowerWindow window;
  EXPECT_EQ(window.value(0, true), std::nullopt);
  window.push(0, 100);
  EXPECT_EQ(window.value(0, true), 100);
  window.push(2, 200);
  EXPECT_NEAR(*window.value(3, true), 400 / 3.0, 1e-9);
  EXPECT_EQ(window.value(3, false), 200);
  EXPECT_EQ(window.value(5, true), 200) << "the first sample has left the window";
  EXPECT_EQ(window.value(5.5, true), std::nullopt) << "silent for more than 3 s";
}

TEST(power_window, keepsTheSampleThatReachesIntoIt) {
  pv::PowerWindow window;
  for (int second = 0; second <= 10; ++second) window.push(second * 2, 100);
  EXPECT_EQ(window.samples.size(), 3u);
  window.push(3, -5);  // a clock that went back, a meter below 0
  EXPECT_EQ(window.samples.back().time, 20);
  EXPECT_EQ(window.samples.back().watts, 0);
}

}  // namespace
