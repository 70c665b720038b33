#pragma once
#include <chrono>
#include <thread>

#include "platform/clock_by_hand.h"

namespace support {

// Seconds for what happens on other threads or in other programs. Only what never comes takes that long: how quick a
// machine is must not decide whether a test passes.
constexpr double patience = 100;

// Whether the condition comes to hold.
template <typename Condition>
bool within(double seconds, Condition condition) {
  for (const double end = platform::realSeconds() + seconds; platform::realSeconds() < end;) {
    if (condition()) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }
  return condition();
}
template <typename Condition>
bool within(Condition condition) {
  return within(patience, condition);
}

}  // namespace support
