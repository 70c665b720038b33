#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "pv/base/json.h"

namespace pv {

// The lines of a route that runs laps, in source distances; the last line is the finish.
struct LapPlan {
  double laps = 0;  // as announced; 0 when unknown
  double startD = 0;
  double lapM = 0;  // 0 when unknown
  std::vector<double> lines;
};

// What the rider is told about the laps at one place of the route.
struct LapStatus {
  std::int32_t lap = 0;  // from 1
  std::int32_t lapCount = 0;
  double lapsToGo = 0;  // with the present one; the first may count half
  bool finalLap = false;
  bool finished = false;
  std::string banner;   // "FINISH", "FINAL LAP", "3 LAPS TO GO"
  std::string counter;  // "LAP 2/5"
};

std::optional<LapPlan> parseLapPlan(const Json& document);
// Empty before the start.
std::optional<LapStatus> lapStatus(const LapPlan& plan, double sourceDistance);
std::string formatLaps(double laps);  // "3", "2½"

}  // namespace pv
