#pragma once
#include <chrono>
#include <thread>

#include "platform/clock_by_hand.h"

namespace support {

// Whether the condition holds before the seconds are over. For what happens on other threads or in other
// programs.
template <typename Condition>
bool within(double seconds, Condition condition) {
  for (const double end = platform::realSeconds() + seconds; platform::realSeconds() < end;) {
    if (condition()) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }
  return condition();
}

}  // namespace support
