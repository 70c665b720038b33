#include <algorithm>
#include <cmath>

#include "pv/base/file.h"
#include "pv/base/text.h"
#include "pv/rides/fit.h"
#include "pv/training/aero_fit.h"
#include "ui/ui.h"
#include "workouts/pace_plan_state.h"

// What the rider does to a plan, by the action's command word.
namespace pvw {
namespace {

constexpr double leastEffort = 40, mostEffort = 130;  // percent

double stepped(double value, double step) {
  return std::round(value / step) * step;
}

std::string fileNameOfRoad(std::string road) {
  for (char& c : road) {
    const char lower = static_cast<char>(c | 0x20);
    if (!(lower >= 'a' && lower <= 'z') && !(c >= '0' && c <= '9')) c = '-';
  }
  return "race-plan-" + road + ".html";
}

}  // namespace

bool PacePlanState::handleAction(const UiAction& action, bool imperial) {
  if (!std::isfinite(action.value)) return true;
  if (action.text == "sheet") return writeRacePlanSheet(imperial), true;
  const Then then = act(action);
  if (then == Then::Recompute || then == Then::Both) recomputePlan();
  if (then == Then::Save || then == Then::Both) savePacing();
  return then != Then::Unknown;
}

PacePlanState::Then PacePlanState::act(const UiAction& action) {
  const std::string& word = action.text;
  const double n = action.value;
  const auto within = [](double value, double low, double high) { return std::clamp(value, low, high); };

  // The rider's drag, for every road.
  const auto typed = [&](double& value, double perUnit, double low, double high) {
    value = within(std::round((value + n) * perUnit) / perUnit, low, high);
    kept.fitted = false;
    kept.fitName.clear();
    status.clear();
    return Then::Both;
  };
  if (word == "cda") return typed(kept.cda, 1000, 0.15, 0.7);
  if (word == "crr") return typed(kept.crr, 10000, 0.002, 0.012);
  if (word == "fit") return fitFromRide();
  if (word == "standard") {
    kept.cda = pv::Pacing().cda;
    kept.crr = pv::Pacing().crr;
    kept.fitted = false;
    kept.fitName.clear();
    status = pv::formatString("Standard values: CdA %.3f, rolling resistance %.4f.", kept.cda, kept.crr);
    return Then::Both;
  }
  if (word == "slider-end") return Then::Save;

  pv::RoadPacing nowhere;
  pv::RoadPacing& pacing = road.empty() ? nowhere : kept.roads[road];
  const bool hasRange = slowestGoal > fastestGoal;
  const auto goal = [&](double seconds) {
    pacing.mode = pv::PaceMode::Goal;
    pacing.goal = within(seconds, fastestGoal, slowestGoal);
  };
  const auto power = [&](double watts) {
    pacing.mode = pv::PaceMode::Effort;
    pacing.effortPercent = within(watts / rider_.ftpW() * 100, leastEffort, mostEffort);
  };
  if (word.starts_with("time-") && !hasRange) return Then::Nothing;
  if (word == "time-set") return goal(stepped(n, 5)), Then::Recompute;
  if (word == "time-step") return goal(stepped(shownTime + n, 60)), Then::Both;
  if (word == "power-set") return power(n), Then::Recompute;
  if (word == "power-step") return power(stepped(shownPower + n, 5)), Then::Both;
  if (word == "exact") return setExact(action.index, n);
  if (word == "exact-reset") return pacing.exact.erase(action.index), Then::Both;
  if (word == "exact-clear") return pacing.exact.clear(), Then::Both;
  if (word == "coach") return pacing.coach = !pacing.coach, Then::Save;
  return Then::Unknown;
}

PacePlanState::Then PacePlanState::setExact(int percent, double step) {
  if (percent < pv::leastPercent || percent > pv::mostPercent || !basePlan.valid) return Then::Nothing;
  const GradientRow& row = gradientRows[static_cast<std::size_t>(pv::mostPercent - percent)];
  kept.roads[road].exact[percent] = std::clamp(stepped(row.power + step, 5), 0.0, pv::mostExactPower);
  return Then::Both;
}

PacePlanState::Then PacePlanState::fitFromRide() {
  if (!dialogOwner) return Then::Nothing;
  const platform::Chosen chosen = platform::openFiles(
      dialogOwner(), "An outdoor ride with a power meter",
      {{"Recorded rides (FIT)", {"*.fit"}}, {"All files", {"*.*"}}}, platform::Choose::one);
  const auto refuse = [&](const std::string& why) {
    status = why;
    return Then::Nothing;
  };
  if (chosen.noDialog) return refuse(platform::noDialogText);
  if (chosen.paths.empty()) return Then::Nothing;
  constexpr std::size_t largestRide = 128 << 20;
  const std::string& path = chosen.paths.front();
  if (pv::fileSize(path) > static_cast<std::int64_t>(largestRide))
    return refuse("That file is too large for a ride.");
  pv::Bytes bytes;
  if (!pv::readFileLimited(path, largestRide, bytes) || bytes.empty())
    return refuse("That file could not be read.");
  std::string error;
  const auto ride = pv::decodeFitActivity(bytes, error);
  if (!ride) return refuse(error);
  const std::vector<pv::AeroSample> samples = pv::aeroSamples(*ride);
  if (samples.empty())
    return refuse(
        "That ride has no power, speed and altitude together. It needs a power meter and an outdoor "
        "recording.");
  const pv::AeroFit fit = pv::fitAeroFromRide(samples, rider_.systemKg());
  if (!fit.ok) return refuse(fit.message);
  kept.cda = fit.cda;
  kept.crr = fit.crr;
  kept.fitted = true;
  kept.fitName = pv::fileName(path);
  status =
      "From " + kept.fitName +
      pv::formatString(": CdA %.3f, rolling resistance %.4f (%d of %d seconds used, typical error %.0f W).",
                       fit.cda, fit.crr, fit.usedSamples, fit.totalSamples, fit.typicalErrorW);
  if (!fit.message.empty()) status += " " + fit.message;
  return Then::Both;
}

void PacePlanState::writeRacePlanSheet(bool imperial) {
  if (!plan.valid || folder_.empty()) return;
  const std::string path = pv::joinPath(folder_, fileNameOfRoad(road));
  if (!pv::writeFileAtomically(path,
                               pv::racePlanHtml(plan, {roadName, paceRider(), kept.fitted, imperial}))) {
    sheetStatus = "The sheet could not be written.";
    return;
  }
  const bool opened = openPage && openPage(path);
  // The desktop takes the page also where it has no browser, so the file is named in any case.
  sheetStatus =
      (opened ? "Opened in your browser: print it, or save it as a PDF, from there. The sheet is in "
              : "Open the sheet in a browser to print it. It is in ") +
      path;
}

}  // namespace pvw
