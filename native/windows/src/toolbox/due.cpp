/*
 * Decides from the outcome of earlier turns when an exchange may run again. The caller asks now,
 * then reports began and ended, which keep the count of lost turns.
 */
#include "toolbox/due.h"

#include <algorithm>

#include "toolbox/network.h"

namespace pvw {
namespace {

constexpr std::uint32_t lineIsNoReason = std::numeric_limits<std::uint32_t>::max();

}  // namespace

bool Due::now(double seconds) const {
  return !running_ &&
         (wanted_ || lineIsBack() || seconds - endedAt_ > (lost_ == 0 ? pause_.afterAnswer : retryPause()));
}

void Due::began() {
  if (lineIsBack()) returns_ = lineIsNoReason;
  running_ = true;
  wanted_ = false;
}

void Due::ended(double seconds, Reply worst, bool gotSomewhere) {
  running_ = false;
  endedAt_ = seconds;
  const bool lost = worst == Reply::silent || !gotSomewhere;
  if (lost && lost_ == 0) returns_ = networkReturns();
  lost_ = lost ? lost_ + 1 : 0;
}

// Once: who gets nowhere then either waits for a service, and not for the line.
bool Due::lineIsBack() const {
  return lost_ > 0 && networkReturns() > returns_;
}

// Needs lost_ of at least 1, or the shift would be negative. Pauses of 30 and 600 give 30, 60,
// 120, 240, 480, then 600.
double Due::retryPause() const {
  constexpr int mostDoublings = 10;
  return std::min(pause_.afterAnswer, pause_.afterNone * (1 << std::min(lost_ - 1, mostDoublings)));
}

}  // namespace pvw
