#pragma once
#include <cstdint>

namespace platform {

// While one lives the program's clocks stand still, but for pass(). For tests.
class ClockByHand {
 public:
  explicit ClockByHand(std::int64_t wallMs);
  ~ClockByHand();
  ClockByHand(const ClockByHand&) = delete;
  ClockByHand& operator=(const ClockByHand&) = delete;
  void pass(double seconds);
};

// Goes on all the same: for waits on other threads, programs and devices.
double realSeconds();

}  // namespace platform
