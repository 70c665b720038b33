#pragma once
#include <deque>
#include <optional>

namespace pv {

// The last seconds of a power sensor. Times are seconds of any clock that does not go back.
struct PowerWindow {
  struct Sample {
    double time;
    double watts;
  };
  double windowSeconds = 3;
  double staleSeconds = 3;  // older than this, the newest sample says nothing
  std::deque<Sample> samples;

  void push(double time, double watts);
  std::optional<double> value(double now, bool average) const;
};

}  // namespace pv
