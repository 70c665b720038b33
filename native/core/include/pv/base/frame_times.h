#pragma once
#include <cstdint>
#include <vector>

namespace pv {

// What a run of frames felt like. Times in milliseconds.
struct FrameStats {
  double fps = 0;
  double p50 = 0, p95 = 0, p99 = 0, max = 0;
  double meanMs = 0;
  std::int32_t over33 = 0;  // frames that missed two pictures of a 60 Hz screen
  std::int32_t frames = 0;
};

FrameStats frameTimeStats(std::vector<double> frameMs, double seconds);

}  // namespace pv
