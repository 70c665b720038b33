/*
 * Draws the two panels a rider follows under the map, the pace coach and the workout. Each first
 * works out its height, has the plate drawn at that height and then fills the room the plate
 * answers, so the sums for the height and the places of the texts must agree. A workout's panel
 * has a short form before the start and after the end, and a tall one in a step, which grows with
 * the coach's words. The numbers are multiplied by the scale of the interface.
 */
#include "ride/screens/ride_training.h"

#include <algorithm>
#include <cmath>

#include "pv/base/format.h"
#include "pv/base/text.h"
#include "pv/training/workout_text.h"
#include "rider/rider_view.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "workouts/pace_plan_state.h"
#include "workouts/workout_chart.h"
#include "workouts/workouts.h"

namespace pvw {
namespace {

// In a narrow column it reaches out to the left.
float plateWidth(const Ui::Impl& impl, float offered) {
  return std::max(330 * impl.scale, offered);
}

// Answers the room for what stands in it.
UiRect plate(Ui::Impl& impl, float x, float top, float offered, float height) {
  const float s = impl.scale, width = plateWidth(impl, offered);
  // The right edge stays at x + offered and the extra width goes to the left: offered 300 at scale
  // 1, the plate is 330 wide and begins 30 before x.
  const UiRect rect{x + offered - width, top, width, height};
  impl.fillRoundRect(rect, 14 * s, faded(panelColour, 0.78f));
  impl.strokeInside(rect, 14 * s, faded(ink, 0.10f), std::max(s, 1.0f));
  return {rect.x + 16 * s, rect.y + 16 * s, rect.w - 32 * s, rect.h - 32 * s};
}

// --- the workout ---

void drawIdle(Ui::Impl& impl, const RiddenWorkout& ridden, const UiRect& area) {
  const float s = impl.scale;
  // A clock below 0 has not begun. workoutPanel also comes here when the clock runs but no step
  // does, which is taken as the end.
  const bool waiting = ridden.rideClock < 0;
  impl.sectionLabel(waiting ? "WORKOUT" : "WORKOUT COMPLETE", area.x, area.y + 12 * s,
                    waiting ? faded(ink, 0.7f) : accent);
  impl.label(ridden.rideWorkoutRow.title, area.x, area.y + 24 * s,
             {.size = 19 * s, .weight = 600, .maxWidth = area.w}, ink);
  impl.label(waiting ? "Starts when you pedal" : "Ride on, or finish from the pause menu.", area.x,
             area.y + 54 * s, {.size = 15 * s, .maxWidth = area.w}, faded(ink, 0.7f));
}

// "250 W  100 %  · 90 rpm"
void drawTarget(Ui::Impl& impl, const HudStep& step, double ftp, float x, float baseline) {
  const float s = impl.scale;
  const Colour pale = faded(ink, 0.6f);
  // The target is a share of the FTP: 0.9 at 250 W gives 225. Each label answers its width, which
  // moves x on for the next one.
  x += impl.baselineLabel(wholeText(std::round(ftp * step.target)), x, baseline,
                          {.size = 42 * s, .weight = 600}, effortColour(step.target));
  x += 6 * s + impl.baselineLabel("W", x + 6 * s, baseline, {.size = 16 * s}, faded(ink, 0.7f));
  x += 12 * s +
       impl.baselineLabel(pv::targetText({}, step.target), x + 12 * s, baseline, {.size = 16 * s}, pale);
  if (step.cadence >= 1)
    impl.baselineLabel(pv::formatString("· %d rpm", step.cadence), x + 8 * s, baseline, {.size = 16 * s},
                       pale);
}

// The coach's words. Nobody reads more than three lines of them while pedalling.
struct Cue {
  const TextEntry* lines = nullptr;  // null: the coach is silent
  float grows = 0;                   // by how much the panel does
};

// Cuts words from the end until the text and its dots stand in three lines. The layout is made
// anew after each cut, since the dots may need a further line themselves. Each turn shortens rest
// by at least one unit, so the loop ends.
const TextEntry& firstLines(Ui::Impl& impl, const std::string& text, const TextStyle& style) {
  constexpr int most = 3;
  const TextEntry* shown = &impl.text(text, style);
  std::u16string rest = pv::toWide(text);
  while (shown->lines > most && !rest.empty()) {
    const auto beyond = std::ranges::find(shown->units, most, &platform::TextLayout::Unit::line);
    rest.resize(std::min<std::size_t>(rest.size(), static_cast<std::size_t>(beyond - shown->units.begin())));
    // The search begins at the last unit but one, so a space at the very end isn't found and a
    // word does go. Where no space is left, one unit goes at a time.
    const std::size_t word = rest.find_last_of(u' ', rest.size() - std::min<std::size_t>(rest.size(), 2));
    rest.resize(word == std::u16string::npos ? rest.size() - 1 : word);
    shown = &impl.text(pv::toUtf8(rest) + "…", style);
  }
  return *shown;
}

// A free step has a target below 0. Its words stand where the watts would, so it has some even
// without a cue.
Cue cueOf(Ui::Impl& impl, const HudStep& step, float width) {
  const float s = impl.scale;
  const bool free = step.target < 0;
  if (step.cue.empty() && !free) return {};
  const TextStyle style{
      .size = (free ? 24 : 15) * s, .weight = free ? 600 : 400, .maxWidth = width, .wrap = true};
  const TextEntry& lines = firstLines(impl, step.cue.empty() ? "Free ride" : step.cue, style);
  // The panel already has room for one line of a free step, so just the others add to it: three
  // lines, 90 high together, add 60. Under a target the whole cue is extra.
  return {&lines,
          free ? lines.height - lines.height / static_cast<float>(lines.lines) : lines.height + 4 * s};
}

std::string nextLine(const HudStep& step, double ftp) {
  if (!step.hasNext) return "Last step";
  const std::string target = step.nextFree ? "free" : pv::targetText(ftp, step.nextStartPower);
  return "Next: " + pv::shortDurationText(std::round(step.nextSeconds)) + " · " + target;
}

void drawRunning(Ui::Impl& impl, const RiddenWorkout& ridden, double ftp, const Cue& cue,
                 const UiRect& area) {
  const float s = impl.scale;
  const HudStep& step = ridden.rideStep;
  impl.sectionLabel("TARGET", area.x, area.y + 12 * s, faded(ink, 0.7f));
  // Rounded up: with 0.3 seconds left it still counts 1, and 0 doesn't show before the step is
  // over.
  impl.label(pv::clockText(std::ceil(step.remaining)), area.x + area.w, area.y - 4 * s,
             {.size = 19 * s, .weight = 600}, ink, Align::Right);
  float y = area.y + 24 * s;
  const bool free = step.target < 0;
  if (!free) drawTarget(impl, step, ftp, area.x, y + 40 * s);
  if (cue.lines) impl.drawText(*cue.lines, area.x, y + (free ? 8 : 52) * s, free ? ink : faded(ink, 0.8f));
  // What follows moves down by as much as workoutPanel added to the plate for this same cue.
  y += cue.grows;
  const double total = ridden.rideWorkoutRow.totalSeconds;
  // The length counts as 1 at least, so a workout without any doesn't divide by 0.
  workoutChart(impl, {area.x, y + 52 * s, area.w, 34 * s}, ridden.rideWorkoutRow.bars,
               ridden.rideClock / std::max(total, 1.0));
  impl.label(nextLine(step, ftp), area.x, y + 96 * s, {.size = 15 * s, .maxWidth = area.w},
             faded(ink, 0.65f));
  impl.label("Your trainer follows the road.", area.x, y + 122 * s, {.size = 13 * s, .maxWidth = area.w},
             faded(ink, 0.5f));
}

// --- the coach ---

void drawGap(Ui::Impl& impl, const pv::PaceCoach& coach, float right, float y) {
  const float s = impl.scale;
  if (!coach.hasLeft()) {
    impl.label("Leaves when you do", right, y, {.size = 15 * s}, faded(ink, 0.7f), Align::Right);
    return;
  }
  // A gap of −0.6 gets a plus, one of −1.4 is behind. The colour has wider bounds: under 2 seconds
  // either way it stays plain.
  const double gap = coach.timeGap();
  const bool ahead = gap > -1;  // less is no second
  const std::string text =
      (ahead ? "+" : "−") + pv::clockText(std::abs(gap)) + (ahead ? " ahead" : " behind");
  impl.label(text, right, y - 4 * s, {.size = 19 * s, .weight = 600},
             std::abs(gap) < 2 ? ink
             : ahead           ? secondaryText
                               : accent,
             Align::Right);
}

// The rider's own figure goes before coasting, as it does for the large number in drawCoach.
std::string rowTarget(const pv::PaceClassRow& row) {
  if (row.hasExact) return pv::formatNumber("yours  %.0f W", row.power);
  return row.coast ? "coast" : pv::formatNumber("%.0f W", row.power);
}

void drawCoach(Ui::Impl& impl, const pv::PaceCoach& coach, const UiRect& area) {
  const float s = impl.scale, right = area.x + area.w;
  const pv::PacePlan& plan = coach.plan();
  // One index serves both the plan's classes and their labels.
  const auto here = static_cast<std::size_t>(pv::gradientClassOf(coach.gradient()));
  impl.sectionLabel("PACE COACH", area.x, area.y + 12 * s, faded(ink, 0.7f));
  drawGap(impl, coach, right, area.y);

  const float baseline = area.y + 64 * s;
  // A class that coasts still shows watts where the plan is exact for this very gradient.
  if (plan.classes[here].coast && !plan.isExact(coach.gradient())) {
    impl.baselineLabel("Coast", area.x, baseline, {.size = 38 * s, .weight = 600}, secondaryText);
  } else {
    const float width = impl.baselineLabel(wholeText(plan.powerFor(coach.gradient())), area.x, baseline,
                                           {.size = 42 * s, .weight = 600}, accent);
    impl.baselineLabel("W", area.x + width + 6 * s, baseline, {.size = 16 * s}, faded(ink, 0.7f));
  }
  impl.baselineLabel(std::string("on ") + pv::gradientClassLabels[here], right, baseline, {.size = 16 * s},
                     faded(ink, 0.65f), Align::Right);

  float y = area.y + 80 * s;
  for (std::size_t i = 0; i < plan.classes.size(); ++i) {
    // paceCoachPanel counts the rows by the same field for its height; a change to what is skipped
    // belongs in both.
    if (!plan.classes[i].present) continue;
    const bool current = i == here;
    if (current)
      impl.fillRoundRect({area.x - 6 * s, y, area.w + 12 * s, 22 * s}, 6 * s, faded(accent, 0.22f));
    const TextStyle style = {.size = 14 * s, .weight = current ? 600 : 400};
    impl.drawMiddle(impl.text(pv::gradientClassLabels[i], style), area.x, y + 11 * s,
                    faded(ink, current ? 1 : 0.65f));
    impl.drawMiddle(impl.text(rowTarget(plan.classes[i]), style), right, y + 11 * s,
                    current ? accent : faded(ink, 0.65f), Align::Right);
    y += 22 * s;
  }
  const std::string finish = coach.finished()
                                 ? "The coach has finished: " + pv::clockTextRounded(plan.totalTime)
                                 : "Coach finishes in " + pv::clockTextRounded(coach.timeLeft());
  impl.label(finish, area.x, y + 8 * s, {.size = 13 * s, .maxWidth = area.w}, faded(ink, 0.55f));
}

}  // namespace

// Without a workout it answers top unchanged, so what comes next moves up. trainingLoaded is asked
// first because the second test already follows frame.workouts.
float workoutPanel(Ui::Impl& impl, const UiFrame& frame, float x, float top, float width) {
  if (!trainingLoaded(frame) || !frame.workouts->ridden.rideWorkoutActive) return top;
  const RiddenWorkout& ridden = frame.workouts->ridden;
  const float s = impl.scale;
  const bool running = ridden.rideClock >= 0 && ridden.rideStep.inStep;
  // The cue is laid out before the plate is drawn, since its height decides the plate's. Its width
  // must be that of the room inside: the plate less 16 on either side.
  const Cue cue = running ? cueOf(impl, ridden.rideStep, plateWidth(impl, width) - 32 * s) : Cue();
  const float height = (running ? 196 : 108) * s + cue.grows;
  const UiRect area = plate(impl, x, top, width, height);
  if (running)
    drawRunning(impl, ridden, frame.rider->ftpW, cue, area);
  else
    drawIdle(impl, ridden, area);
  return top + height;
}

float paceCoachPanel(Ui::Impl& impl, const UiFrame& frame, float x, float top, float width) {
  if (!frame.pace || !frame.pace->coach.active()) return top;
  const pv::PaceCoach& coach = frame.pace->coach;
  const auto rows = std::ranges::count(coach.plan().classes, true, &pv::PaceClassRow::present);
  // 22 for each row; the 136 are 32 of padding, 80 above the rows and 24 for the closing line.
  // Five rows make 246.
  const float height = static_cast<float>(22 * rows + 136) * impl.scale;
  drawCoach(impl, coach, plate(impl, x, top, width, height));
  // The 12 are the gap to the next block; workoutPanel answers its bare bottom.
  return top + height + 12 * impl.scale;
}

}  // namespace pvw
