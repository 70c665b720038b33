/*
 * Turns the action words of the pacing sheet into changes of the kept settings. Each handler in
 * clicks() changes its value and answers with a Then, and the wrapper made by on() recomputes or
 * saves accordingly, so handlers don't do so themselves. Words about a road go through onRoad()
 * first, which finds that road's pacing. Changes of drag only ask to be saved: followRider()
 * notices the new numbers and makes the plan again.
 */
#include <algorithm>
#include <cmath>

#include "platform/web_page.h"
#include "pv/base/file.h"
#include "pv/base/text.h"
#include "pv/rides/fit.h"
#include "pv/training/aero_fit.h"
#include "ui/clicks.h"
#include "ui/ui_numbers.h"
#include "workouts/pace_plan_state.h"

// What the rider does to a plan, by the action's command word.
namespace pvw {
namespace {

// The same bounds as easiest and hardest in updateGoalRange(), 0.4 and 1.3. They belong together,
// or setPower() would cut off powers that lie between powerMin and powerMax.
constexpr double leastEffort = 40, mostEffort = 130;  // percent

double stepped(double value, double step) {
  return std::round(value / step) * step;
}

std::string fileNameOfRoad(std::string road) {
  for (char& c : road) {
    // Setting this bit maps capitals to small letters for the test alone; the name keeps its case.
    // "Hill 7/b" becomes "race-plan-Hill-7-b.html", and each byte of a letter beyond ASCII becomes
    // a dash.
    const char lower = static_cast<char>(c | 0x20);
    if (!(lower >= 'a' && lower <= 'z') && !(c >= '0' && c <= '9')) c = '-';
  }
  return "race-plan-" + road + ".html";
}

}  // namespace

std::vector<Click> PacePlanState::clicks() {
  using Sent = const UiAction&;
  std::vector<Click> clicks;
  const auto on = [&](std::string_view word, auto change) {
    clicks.push_back({Action::Pace, word, [this, change](Sent sent) {
                        // std::clamp lets a NaN through, so without this one could get into the
                        // plan and the file.
                        if (!std::isfinite(sent.value)) return;
                        const Then then = change(sent);
                        if (then == Then::Recompute || then == Then::Both) recomputePlan();
                        if (then == Then::Save || then == Then::Both) savePacing();
                      }});
  };
  on("cda", [this](Sent sent) { return setDrag(kept.cda, kept.cda + sent.value, 1000, 0.15, 0.7); });
  on("crr", [this](Sent sent) { return setDrag(kept.crr, kept.crr + sent.value, 10000, 0.002, 0.012); });
  on("fit", [this](Sent) { return fitFromRide(); });
  on("standard", [this](Sent) { return useStandardDrag(); });
  on("sheet", [this](Sent) { return writeRacePlanSheet(), Then::Nothing; });
  on("slider-end", [](Sent) { return Then::Save; });

  // These are about the road of the sheet.
  const auto onRoad = [&](std::string_view word, auto change) {
    // Looking up the road creates its entry when there is none, so the test for an empty id must
    // come first. The handler is captured by value because it outlives this call.
    on(word,
       [this, change](Sent sent) { return road.empty() ? Then::Nothing : change(kept.roads[road], sent); });
  };
  // Setting a time or power directly only recomputes; "slider-end" saves once at the end instead
  // of at every movement.
  onRoad("time-set", [this](pv::RoadPacing& pacing, Sent sent) {
    return setTime(pacing, stepped(sent.value, 5)) ? Then::Recompute : Then::Nothing;
  });
  onRoad("time-step", [this](pv::RoadPacing& pacing, Sent sent) {
    // Steps land on whole minutes: 3725 s and a step of 60 give 3785, which rounds to 3780.
    return setTime(pacing, stepped(shownTime + sent.value, 60)) ? Then::Both : Then::Nothing;
  });
  onRoad("power-set",
         [this](pv::RoadPacing& pacing, Sent sent) { return setPower(pacing, sent.value), Then::Recompute; });
  onRoad("power-step", [this](pv::RoadPacing& pacing, Sent sent) {
    // Likewise on multiples of 5 W: 203 and a step of 5 give 208, which rounds to 210.
    return setPower(pacing, stepped(shownPower + sent.value, 5)), Then::Both;
  });
  onRoad("exact", [this](pv::RoadPacing&, Sent sent) { return setExact(sent.index, sent.value); });
  onRoad("exact-reset",
         [](pv::RoadPacing& pacing, Sent sent) { return pacing.exact.erase(sent.index), Then::Both; });
  onRoad("exact-clear", [](pv::RoadPacing& pacing, Sent) { return pacing.exact.clear(), Then::Both; });
  onRoad("coach", [](pv::RoadPacing& pacing, Sent) {
    pacing.coach = !pacing.coach;
    return Then::Save;
  });
  return clicks;
}

PacePlanState::Then PacePlanState::setDrag(double& value, double typed, double perUnit, double low,
                                           double high) {
  // Rounds to the digits that perUnit stands for, so repeated steps don't gather float errors:
  // with 1000, 0.32 plus 0.005 is kept as 0.325. A value changed by hand no longer comes from a
  // ride, so the mark and name of the fit go too.
  value = std::clamp(std::round(typed * perUnit) / perUnit, low, high);
  kept.fitted = false;
  kept.fitName.clear();
  status.clear();
  return Then::Save;
}

PacePlanState::Then PacePlanState::useStandardDrag() {
  kept.cda = pv::Pacing().cda;
  kept.crr = pv::Pacing().crr;
  kept.fitted = false;
  kept.fitName.clear();
  status = pv::formatString("Standard values: CdA %.3f, rolling resistance %.4f.", kept.cda, kept.crr);
  return Then::Save;
}

bool PacePlanState::setTime(pv::RoadPacing& pacing, double seconds) const {
  // updateGoalRange() leaves both at 0 without a usable profile. Answering before the mode changes
  // keeps the pacing as it was.
  if (slowestGoal <= fastestGoal) return false;
  pacing.mode = pv::PaceMode::Goal;
  pacing.goal = std::clamp(seconds, fastestGoal, slowestGoal);
  return true;
}

void PacePlanState::setPower(pv::RoadPacing& pacing, double watts) const {
  pacing.mode = pv::PaceMode::Effort;
  // Kept as a share of the FTP, so the goal moves with it: 200 W at an FTP of 250 is 80 %, and
  // after a rise to 260 it means 208 W.
  pacing.effortPercent = std::clamp(watts / rider_.ftpW() * 100, leastEffort, mostEffort);
}

PacePlanState::Then PacePlanState::setExact(int percent, double step) {
  // The percent comes from the action and becomes an index below, so it has to be checked first.
  if (percent < pv::leastPercent || percent > pv::mostPercent || !basePlan.valid) return Then::Nothing;
  const GradientRow& row = gradientRows[static_cast<std::size_t>(pv::mostPercent - percent)];
  // Starts from the power the row shows, the rider's own or the plan's: 243 W and a step of 5 give
  // 248, kept as 250.
  kept.roads[road].exact[percent] = std::clamp(stepped(row.power + step, 5), 0.0, pv::mostExactPower);
  return Then::Both;
}

// Takes drag and rolling resistance from a recorded ride. Every refusal sets status and leaves
// kept alone, which changes only once the fit is ok. Closing the dialog without a choice leaves
// the status as well.
PacePlanState::Then PacePlanState::fitFromRide() {
  const platform::Chosen chosen = platform::openFiles(
      dialogs, "An outdoor ride with a power meter",
      {{"Recorded rides (FIT)", {"*.fit"}}, {"All files", {"*.*"}}}, platform::Choose::one);
  const auto refuse = [&](const std::string& why) {
    status = why;
    return Then::Nothing;
  };
  if (chosen.noDialog) return refuse(platform::noDialogText);
  if (chosen.paths.empty()) return Then::Nothing;
  constexpr std::size_t largestRide = 128 << 20;
  const std::string& path = chosen.paths.front();
  // Asked before reading, so that a file over 128 MiB gets its own message.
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
  // A fit that is ok may still carry a remark.
  if (!fit.message.empty()) status += " " + fit.message;
  return Then::Save;
}

void PacePlanState::writeRacePlanSheet() {
  if (!plan.valid || folder_.empty()) return;
  // Named by the road's id, so a new sheet replaces the older one of the same road.
  const std::string path = pv::joinPath(folder_, fileNameOfRoad(road));
  if (!pv::writeFileAtomically(
          path, pv::racePlanHtml(plan, {roadName, paceRider(), kept.fitted, rider_.imperial()}))) {
    sheetStatus = "The sheet could not be written.";
    return;
  }
  const bool opened = platform::openOwnPage(path);
  // The desktop takes the page also where it has no browser, so the file is named in any case.
  sheetStatus =
      (opened ? "Opened in your browser: print it, or save it as a PDF, from there. The sheet is in "
              : "Open the sheet in a browser to print it. It is in ") +
      path;
}

}  // namespace pvw
