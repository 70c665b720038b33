#include "pv/route/laps.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "pv/base/number.h"
#include "pv/route/route_document.h"

namespace pv {

namespace {

constexpr double hair = 0.000001;  // metres, and laps

// The way from the start to the first line, in halves of a lap: a route may begin in the middle of one.
double firstLapShare(const LapPlan& plan, std::span<const double> lines) {
  const double first = lines.front() - plan.startD;
  double lapLength = plan.lapM;
  if (lapLength <= 0) {
    lapLength =
        lines.size() == 1 ? first : (lines.back() - lines.front()) / static_cast<double>(lines.size() - 1);
  }
  const double share = lapLength > 0 ? first / lapLength : 1;
  return std::clamp(std::floor(share * 2 + 0.5) / 2, 0.5, 1.0);
}

std::string counterText(std::int32_t lap, std::int32_t count) {
  return "LAP " + std::to_string(lap) + "/" + std::to_string(count);
}

}  // namespace

std::optional<LapPlan> parseLapPlan(const Json& document) {
  const auto start = document.get("startD").asNumber();
  if (!start || !std::isfinite(*start)) return std::nullopt;
  LapPlan plan;
  plan.startD = *start;
  plan.laps = finiteNumberOr0(document.get("laps"));
  plan.lapM = finiteNumberOr0(document.get("lapM"));
  for (const Json& item : document.get("lines").items()) {
    const auto line = item.asNumber();
    if (!line || !std::isfinite(*line)) return std::nullopt;
    if (!plan.lines.empty() && *line < plan.lines.back()) return std::nullopt;
    plan.lines.push_back(*line);
  }
  if (plan.lines.empty()) return std::nullopt;
  return plan;
}

std::optional<LapStatus> lapStatus(const LapPlan& plan, double sourceDistance) {
  const auto firstLine = std::upper_bound(plan.lines.begin(), plan.lines.end(), plan.startD + hair);
  const std::span<const double> lines(firstLine, plan.lines.end());
  if (lines.empty() || !std::isfinite(sourceDistance) || sourceDistance < plan.startD - hair) {
    return std::nullopt;
  }

  LapStatus status;
  status.lapCount = static_cast<std::int32_t>(lines.size());
  if (sourceDistance >= lines.back() - hair) {
    status.lap = status.lapCount;
    status.finished = true;
    status.banner = "FINISH";
    status.counter = counterText(status.lap, status.lapCount);
    return status;
  }

  const auto next = std::upper_bound(lines.begin(), lines.end(), sourceDistance + hair);
  const auto passed = static_cast<std::int32_t>(next - lines.begin());
  status.lap = passed + 1;
  status.finalLap = status.lap == status.lapCount;
  status.lapsToGo = status.lapCount - passed;
  if (passed == 0) status.lapsToGo = status.lapCount - 1 + firstLapShare(plan, lines);
  status.banner = status.finalLap ? "FINAL LAP" : formatLaps(status.lapsToGo) + " LAPS TO GO";
  status.counter = counterText(status.lap, status.lapCount);
  return status;
}

std::string formatLaps(double laps) {
  const double whole = std::floor(laps + hair);
  std::string text = std::to_string(toInt64(whole));
  if (laps - whole >= 0.5 - hair) text += "½";
  return text;
}

}  // namespace pv
