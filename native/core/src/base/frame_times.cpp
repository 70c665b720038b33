/*
 * Sums up the frame times of a run: rate, percentiles, mean, longest and the number of slow
 * frames. The list is taken by value, since it is sorted here.
 */
#include "pv/base/frame_times.h"

#include <algorithm>
#include <numeric>

namespace pv {

FrameStats frameTimeStats(std::vector<double> frameMs, double seconds) {
  constexpr double twoPictures = 33.4;
  FrameStats stats;
  // The steps below need at least one frame, for count - 1 and back().
  if (frameMs.empty()) return stats;
  std::ranges::sort(frameMs);
  const std::size_t count = frameMs.size();
  const auto percentile = [&](double share) {
    // Of 10 frames, share 0.5 takes index 5 and 0.99 takes index 9, the longest.
    return frameMs[std::min(count - 1, static_cast<std::size_t>(static_cast<double>(count) * share))];
  };
  stats.frames = static_cast<std::int32_t>(count);
  stats.fps = seconds > 0 ? static_cast<double>(count) / seconds : 0;
  stats.p50 = percentile(0.5);
  stats.p95 = percentile(0.95);
  stats.p99 = percentile(0.99);
  stats.max = frameMs.back();
  stats.meanMs = std::accumulate(frameMs.begin(), frameMs.end(), 0.0) / static_cast<double>(count);
  stats.over33 =
      static_cast<std::int32_t>(std::ranges::count_if(frameMs, [](double ms) { return ms > twoPictures; }));
  return stats;
}

}  // namespace pv
