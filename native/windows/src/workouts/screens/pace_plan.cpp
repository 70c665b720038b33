#include <algorithm>

#include "pv/base/format.h"
#include "pv/base/text.h"
#include "rider/rider_view.h"
#include "ui/kit/lists.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "workouts/pace_plan_state.h"

// How to pace one road: its finish time or power, the watts for each slope, and the coach.
namespace pvw {
namespace {

struct PacePlanSheet {
  ScrollState scroll;
};

void post(Ui& ui, const char* command, double value = 0, std::int32_t percent = -1) {
  ui.post({.kind = Action::Pace, .text = command, .index = percent, .value = value});
}

std::string massText(const RiderView& rider, bool imperial) {
  constexpr double poundsPerKg = 2.20462;
  const double body = rider.kg;
  return imperial
             ? pv::formatString("%.0f lb + %.0f lb bike", body * poundsPerKg, rider.bicycleKg * poundsPerKg)
             : pv::formatString("%.1f kg + %.1f kg bike", body, rider.bicycleKg);
}

void drawNumbers(Ui& ui, Ui::Impl& impl, const UiFrame& frame, float x, float y, float width) {
  const PacePlanState& state = *frame.pace;
  const RiderView& rider = *frame.rider;
  const float s = impl.scale;
  impl.sectionLabel("YOUR NUMBERS", x, y + 14 * s, faded(ink, 0.62f));
  const std::string numbers =
      joinDots({massText(rider, frame.imperial),
                pv::formatNumber("FTP %.0f W", rider.ftpW) + (rider.ftpKnown ? "" : " (not set)"),
                pv::formatNumber("CdA %.3f", state.kept.cda),
                pv::formatNumber("Crr %.4f", state.kept.crr) + (state.kept.fitted ? " (measured)" : "")},
               "  ·  ");
  const bool button = ui.hasSheet(Sheet::YourNumbers);
  impl.paragraph(numbers, x, y + 26 * s, width - (button ? 210 * s : 0), 16 * s, faded(ink, 0.8f));
  if (button &&
      impl.button("Your numbers  ›", {x + width - 200 * s, y + 14 * s, 200 * s, 40 * s}, ButtonStyle::Quiet))
    ui.openSheet(Sheet::YourNumbers);
}

// Finish time or power: what the rider sets, with buttons or by dragging.
struct Target {
  const char* caption;
  std::string value;
  bool leads = false;  // the other one follows from it
  std::string_view origin;
  std::string low, high;
  const char *less, *more;
  double now = 0, least = 0, most = 0;
  const char *setCommand, *stepCommand;
  double step = 0;
};

void drawTarget(Ui& ui, Ui::Impl& impl, const Target& target, float x, float y, float width) {
  const float s = impl.scale, right = x + width;
  const Colour colour = target.leads ? accent : ink;
  impl.sectionLabel(target.caption, x, y + 14 * s, faded(ink, 0.62f));
  impl.label(target.leads ? target.origin : "follows", right, y, {.size = 13 * s, .weight = 600},
             target.leads ? accent : faded(ink, 0.5f), Align::Right);
  const float row = y + 26 * s;
  if (impl.button(target.less, {x, row, 74 * s, 40 * s}, ButtonStyle::Quiet))
    post(ui, target.stepCommand, -target.step);
  if (impl.button(target.more, {right - 74 * s, row, 74 * s, 40 * s}, ButtonStyle::Quiet))
    post(ui, target.stepCommand, target.step);
  impl.drawMiddle(impl.text(target.value, {.size = 28 * s, .weight = 600}), x + width / 2, row + 20 * s,
                  colour, Align::Centre);

  double value = std::clamp(target.now, target.least, target.most);
  const UiRect track{x + 6 * s, row + 60 * s, width - 12 * s, 6 * s};
  const SliderResult moved =
      impl.slider(controlId(target.setCommand), &value, target.least, target.most, track);
  if (moved == SliderResult::Changed) post(ui, target.setCommand, value);
  if (moved == SliderResult::Released) post(ui, "slider-end");
  impl.label(target.low, x, row + 74 * s, {.size = 12.5f * s}, faded(ink, 0.5f));
  impl.label(target.high, right, row + 74 * s, {.size = 12.5f * s}, faded(ink, 0.5f), Align::Right);
}

void drawTargets(Ui& ui, Ui::Impl& impl, const PacePlanState& state, float x, float y, float width) {
  if (state.fastestGoal >= state.slowestGoal || state.powerMin >= state.powerMax) return;
  const float gap = 20 * impl.scale, column = (width - gap) / 2;
  const bool goal = state.pacing().mode == pv::PaceMode::Goal;
  const auto clock = pv::clockTextRounded;
  const auto watts = [](double power) { return pv::formatNumber("%.0f W", power); };
  drawTarget(
      ui, impl,
      {"FINISH TIME", clock(state.shownTime), goal, state.pacing().goal > 0 ? "you set this" : "suggested",
       "fastest " + clock(state.fastestGoal), "slowest " + clock(state.slowestGoal), "−1 min", "+1 min",
       state.shownTime, state.fastestGoal, state.slowestGoal, "time-set", "time-step", 60},
      x, y, column);
  drawTarget(ui, impl,
             {"POWER (NORMALISED)", watts(state.shownPower), !goal, "you set this", watts(state.powerMin),
              watts(state.powerMax), "−5 W", "+5 W", state.shownPower, state.powerMin, state.powerMax,
              "power-set", "power-step", 5},
             x + column + gap, y, column);
}

// --- the plan ---

std::string resultLine(const pv::PacePlan& plan) {
  return joinDots(
      {"Finish " + pv::clockTextRounded(plan.totalTime),
       pv::formatNumber("%.0f W average", plan.averagePower),
       pv::formatNumber("%.0f W normalised", plan.normalisedPower),
       pv::formatNumber("%.0f %% of FTP", plan.intensity * 100), pv::formatNumber("TSS %.0f", plan.tss)},
      "  ·  ");
}

struct TableRow {
  const pv::PaceClassRow* row;
  const char* label;
  std::string note;  // the rider's own powers on these slopes
};

std::vector<TableRow> tableRows(const PacePlanState& state) {
  std::vector<TableRow> rows;
  for (int i = 0; i < pv::gradientClassCount; ++i) {
    const auto index = static_cast<std::size_t>(i);
    const pv::PaceClassRow& row = state.plan.classes[index];
    const std::string note = pv::exactPowersText(state.pacing().exact, i);
    if (row.present || !note.empty()) rows.push_back({&row, pv::gradientClassLabels[index], note});
  }
  return rows;
}

float tableHeight(const std::vector<TableRow>& rows) {
  float height = 24;
  for (const TableRow& row : rows) height += (row.row->present ? 30 : 0) + (row.note.empty() ? 0 : 22);
  return height;
}

void drawTable(Ui::Impl& impl, const std::vector<TableRow>& rows, double ftp, bool imperial, float x, float y,
               float width) {
  const float s = impl.scale;
  const float target = x + 0.42f * width, share = x + 0.6f * width, distance = x + 0.8f * width,
              right = x + width;
  const Colour caption = faded(ink, 0.62f), plain = faded(ink, 0.8f);
  impl.sectionLabel("GRADIENT", x, y + 14 * s, caption);
  for (const auto& [text, edge] :
       {std::pair{"TARGET", target}, {"% FTP", share}, {"DISTANCE", distance}, {"TIME", right}})
    impl.sectionLabel(text, edge, y + 14 * s, caption, Align::Right);
  y += 24 * s;
  for (const TableRow& line : rows) {
    const pv::PaceClassRow& row = *line.row;
    if (!row.present) {
      impl.label(std::string(line.label) + " (not on this road):  " + line.note, x + 18 * s, y,
                 {.size = 14 * s, .maxWidth = width - 18 * s}, secondaryText);
      y += 22 * s;
      continue;
    }
    const TextStyle style = {.size = 17 * s};
    impl.canvas->fill({x, y, width, std::max(s, 1.0f)}, 0, faded(ink, 0.08f));
    impl.label(line.label, x, y + 4 * s, style, ink);
    const bool coast = row.coast && !row.hasExact;
    const std::string watts =
        coast ? "coast" : pv::formatNumber(row.hasExact ? "yours  %.0f W" : "%.0f W", row.power);
    impl.label(watts, target, y + 4 * s, {.size = 17 * s, .weight = 600},
               row.hasExact ? secondaryText : accent, Align::Right);
    impl.label(pv::formatNumber("%.0f %%", row.power / ftp * 100), share, y + 4 * s, style, plain,
               Align::Right);
    impl.label(pv::distanceText(row.length, imperial, 1), distance, y + 4 * s, style, plain, Align::Right);
    impl.label(pv::clockTextRounded(row.time), right, y + 4 * s, style, plain, Align::Right);
    y += 30 * s;
    if (line.note.empty()) continue;
    impl.label(line.note, x + 18 * s, y - 4 * s, {.size = 14 * s, .maxWidth = width - 18 * s}, secondaryText);
    y += 22 * s;
  }
}

void drawPacePlan(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const PacePlanState& state = *frame.pace;
  const pv::PacePlan& plan = state.plan;
  const float s = impl.scale;
  const bool ready = state.profile.usable();
  const auto own = static_cast<std::int64_t>(state.pacing().exact.size());
  const std::vector<TableRow> rows = plan.valid ? tableRows(state) : std::vector<TableRow>();
  float height = 270;
  if (ready) height = 500 + (plan.valid ? 104 + tableHeight(rows) + (own ? 26 : 0) : 60);
  if (ready && plan.valid && !plan.message.empty()) height += 44;
  if (ready && !state.sheetStatus.empty()) height += 44;

  const UiRect panel = impl.sheet(780 * s, height * s);
  const float x = panel.x + 32 * s, width = panel.w - 64 * s, bottom = panel.y + panel.h - 78 * s;
  impl.label("Pace plan", x, panel.y + 28 * s, {.size = 32 * s, .weight = 600}, ink);
  impl.label(state.roadName, x + width, panel.y + 42 * s, {.size = 16 * s, .maxWidth = 0.55f * width},
             faded(ink, 0.6f), Align::Right);
  const UiRect done{x + width - 180 * s, bottom, 180 * s, 52 * s};
  float y = panel.y + 90 * s;
  if (!ready) {
    impl.paragraph(state.insteadOfProfile, x, y, width, 17 * s, faded(ink, 0.7f));
    if (impl.button("Done", done, ButtonStyle::Primary)) ui.popSheet();
    return;
  }
  bool openGradients = false;
  {
    ScrollView view(impl, impl.state<PacePlanSheet>().scroll, (height - 90 - 88) * s,
                    {x - 10 * s, y, width + 24 * s, bottom - 10 * s - y});
    y = view.top();
    drawNumbers(ui, impl, frame, x, y, width);
    y += 76 * s;
    drawTargets(ui, impl, state, x, y, width);
    y += 130 * s;
    if (plan.valid) {
      impl.label(resultLine(plan), x, y, {.size = 17 * s, .maxWidth = width}, ink);
      y += 30 * s;
      if (own > 0) {
        impl.label("With your own watts at " + plural(own, "gradient") + ". The plan alone finishes in " +
                       pv::clockTextRounded(state.basePlan.totalTime) + ".",
                   x, y - 4 * s, {.size = 15 * s, .maxWidth = width}, secondaryText);
        y += 26 * s;
      }
      if (!plan.message.empty()) {
        impl.paragraph(plan.message, x, y, width, 15 * s, accent);
        y += 44 * s;
      }
      drawTable(impl, rows, frame.rider->ftpW, frame.imperial, x, y, width);
      y += (tableHeight(rows) + 12) * s;
      const std::string detail =
          own > 0 ? pv::formatString("%d set by you", static_cast<int>(own)) : "From −10 to +15 %";
      openGradients =
          impl.button("Edit the power at every gradient", {x, y, width - (own ? 220 * s : 0), 52 * s},
                      ButtonStyle::Row, {.detail = detail});
      if (own &&
          impl.button("Back to the plan", {x + width - 210 * s, y, 210 * s, 52 * s}, ButtonStyle::Secondary))
        post(ui, "exact-clear");
      y += 62 * s;
    } else {
      impl.paragraph(plan.message.empty() ? "No plan for this road yet." : plan.message, x, y, width, 17 * s,
                     faded(ink, 0.7f));
      y += 60 * s;
    }
    if (impl.button("Pace coach on this road", {x, y, width, 52 * s}, ButtonStyle::Row,
                    {.detail = state.pacing().coach ? "On: rides beside you at this plan" : "Off",
                     .enabled = plan.valid}))
      post(ui, "coach");
    y += 62 * s;
    impl.paragraph(state.sheetStatus, x + 4 * s, y, width - 8 * s, 14 * s, faded(ink, 0.6f));
  }
  if (impl.button("Race-day sheet", {x, bottom, 0.4f * width, 52 * s}, ButtonStyle::Secondary,
                  {.enabled = plan.valid}))
    post(ui, "sheet");
  if (impl.button("Done", done, ButtonStyle::Primary)) return ui.popSheet();
  if (openGradients) ui.openSheet(Sheet::PowerByGradient);
}

// --- every percent ---

std::string percentLabel(int percent) {
  if (percent == pv::mostPercent) return pv::formatString("+%d %% and up", percent);
  if (percent == pv::leastPercent) return pv::formatString("−%d %% and down", -percent);
  return percent > 0   ? pv::formatString("+%d %%", percent)
         : percent < 0 ? pv::formatString("−%d %%", -percent)
                       : "0 %";
}

void drawGradientRow(Ui& ui, Ui::Impl& impl, const GradientRow& row, bool imperial, const UiRect& rect) {
  const float s = impl.scale, right = rect.x + rect.w, bright = row.distance > 0 || row.exact ? 1 : 0.45f;
  impl.canvas->fill({rect.x, rect.y + rect.h - s, rect.w, std::max(s, 1.0f)}, 0, faded(ink, 0.08f));
  impl.label(percentLabel(row.percent), rect.x, rect.y + 1 * s, {.size = 16 * s, .weight = 600},
             faded(ink, bright));
  impl.label(row.distance > 0 ? pv::distanceText(row.distance, imperial, 1) : "not on this road", rect.x,
             rect.y + 22 * s, {.size = 12.5f * s}, faded(ink, 0.55f * bright));
  const UiRect plus{right - 46 * s, rect.y + 3 * s, 46 * s, 36 * s},
      minus{plus.x - 52 * s, plus.y, plus.w, plus.h};
  if (impl.button("−", minus, ButtonStyle::Quiet)) post(ui, "exact", -5, row.percent);
  if (impl.button("+", plus, ButtonStyle::Quiet)) post(ui, "exact", 5, row.percent);
  // Behind them: it comes with the first step, and the next Enter would take that back.
  if (row.exact &&
      impl.button("Plan", {minus.x - 166 * s, rect.y + 5 * s, 70 * s, 32 * s}, ButtonStyle::Quiet))
    post(ui, "exact-reset", 0, row.percent);
  impl.label(pv::formatNumber("%.0f W", row.power), minus.x - 12 * s, rect.y + 9 * s,
             {.size = 18 * s, .weight = 600}, row.exact ? accent : faded(ink, bright), Align::Right);
}

void drawPowerByGradient(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const PacePlanState& state = *frame.pace;
  const float s = impl.scale;
  const std::size_t perColumn = (state.gradientRows.size() + 1) / 2;
  const UiRect panel = impl.sheet(1120 * s, (static_cast<float>(perColumn) * 44 + 292) * s);
  const float x = panel.x + 32 * s, width = panel.w - 64 * s, bottom = panel.y + panel.h - 78 * s;
  impl.label("Power by gradient", x, panel.y + 28 * s, {.size = 32 * s, .weight = 600}, ink);
  impl.label(state.roadName, x + width, panel.y + 40 * s, {.size = 16 * s, .maxWidth = 0.5f * width},
             faded(ink, 0.6f), Align::Right);
  float y = panel.y + 86 * s;
  const std::string line = joinDots({"Finish " + pv::clockTextRounded(state.plan.totalTime),
                                     pv::formatNumber("%.0f W normalised", state.plan.normalisedPower),
                                     pv::formatNumber("%.0f %% of FTP", state.plan.intensity * 100)},
                                    "  ·  ");
  const float end = x + impl.label(line, x, y, {.size = 17 * s}, ink);
  const bool own = !state.pacing().exact.empty();
  if (own)
    impl.label("The plan alone: " + pv::clockTextRounded(state.basePlan.totalTime) + ".", end + 18 * s,
               y + 2 * s, {.size = 15 * s}, faded(ink, 0.6f));
  impl.label("− and + move in 5 W steps. Rows in grey are gradients this road does not have.", x, y + 30 * s,
             {.size = 15 * s, .maxWidth = width}, faded(ink, 0.6f));
  y += 70 * s;
  const float column = (width - 36 * s) / 2;
  for (std::size_t i = 0; i < state.gradientRows.size(); ++i)
    drawGradientRow(ui, impl, state.gradientRows[i], frame.imperial,
                    {x + static_cast<float>(i / perColumn) * (column + 36 * s),
                     y + static_cast<float>(i % perColumn) * 44 * s, column, 44 * s});
  if (own &&
      impl.button("Back to the plan at every gradient", {x, bottom, 420 * s, 52 * s}, ButtonStyle::Secondary))
    post(ui, "exact-clear");
  if (impl.button("Done", {x + width - 180 * s, bottom, 180 * s, 52 * s}, ButtonStyle::Primary))
    ui.popSheet();
}

bool hasPace(const UiFrame& frame) {
  return frame.pace != nullptr;
}

}  // namespace

ScreenFamily paceSheets() {
  return {.sheets = {{.number = Sheet::PacePlan,
                      .draw = drawPacePlan,
                      .shownWhen = hasPace,
                      .otherwise = Otherwise::Leave},
                     {.number = Sheet::PowerByGradient,
                      .draw = drawPowerByGradient,
                      .shownWhen = hasPace,
                      .otherwise = Otherwise::Leave}}};
}

}  // namespace pvw
