#include "pv/sensors/power_window.h"

#include <algorithm>

namespace pv {

void PowerWindow::push(double time, double watts) {
  if (!samples.empty()) time = std::max(time, samples.back().time);
  samples.push_back({time, watts > 0 ? watts : 0});
  // The oldest one kept reaches into the window from before it.
  while (samples.size() > 1 && samples[1].time <= time - windowSeconds) samples.pop_front();
}

std::optional<double> PowerWindow::value(double now, bool average) const {
  if (samples.empty() || now - samples.back().time > staleSeconds) return std::nullopt;
  const double start = std::max(samples.front().time, now - windowSeconds);
  if (!average || now - start <= 1e-6) return samples.back().watts;
  double joules = 0;
  for (std::size_t i = 0; i < samples.size(); ++i) {
    const double from = std::max(samples[i].time, start);
    const double to = std::min(i + 1 < samples.size() ? samples[i + 1].time : now, now);
    if (to > from) joules += samples[i].watts * (to - from);
  }
  return joules / (now - start);
}

}  // namespace pv
