#include "pv/base/frame_times.h"

#include "support.h"

namespace {

TEST(frame_times, summary) {
  const struct {
    const char* name;
    std::vector<double> ms;
    double seconds;
    pv::FrameStats stats;
  } rows[] = {
      {"none", {}, 2, {}},
      {"unsorted", {40, 10, 30, 20}, 2, {2, 30, 40, 40, 40, 25, 1, 4}},
      {"one, in no time", {50}, 0, {0, 50, 50, 50, 50, 50, 1, 1}},
      {"two pictures exactly", {33.4}, 1, {1, 33.4, 33.4, 33.4, 33.4, 33.4, 0, 1}},
  };
  support::forEachRow(rows, [](const auto& row) {
    const pv::FrameStats stats = pv::frameTimeStats(row.ms, row.seconds);
    EXPECT_EQ(stats.fps, row.stats.fps);
    EXPECT_EQ(stats.p50, row.stats.p50);
    EXPECT_EQ(stats.p95, row.stats.p95);
    EXPECT_EQ(stats.p99, row.stats.p99);
    EXPECT_EQ(stats.max, row.stats.max);
    EXPECT_EQ(stats.meanMs, row.stats.meanMs);
    EXPECT_EQ(stats.over33, row.stats.over33);
    EXPECT_EQ(stats.frames, row.stats.frames);
  });
}

}  // namespace
