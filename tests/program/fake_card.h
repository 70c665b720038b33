#pragma once
#include <map>

#include "picture/pass_timer.h"
#include "platform/error.h"

// A card whose clock ticks a thousand times a second and which is done when the test says so.
class FakeCard : public pvw::StampSource {
 public:
  double frequency() const override { return 1000; }
  void stamp(std::uint32_t index) override { stamps[index] = now; }
  platform::gpu::Code read(std::uint32_t index, bool, std::uint64_t& ticks) override {
    if (!done) return platform::errorStillDrawing;
    ticks = stamps.at(index);
    return platform::errorNone;
  }
  std::map<std::uint32_t, std::uint64_t> stamps;
  std::uint64_t now = 0;
  bool done = true;
};
