#include "workouts/screens/pace_pills.h"

#include <algorithm>
#include <cmath>

#include "pv/base/format.h"
#include "pv/base/text.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "workouts/workout_chart.h"
#include "workouts/workouts.h"

namespace pvw {
namespace {

void openPacePlan(Ui& ui, const std::string& road) {
  ui.post({.kind = Action::Pace, .text = "open", .text2 = road});
}

}  // namespace

float timeEstimatePill(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const PaceRoad& road, float x, float y) {
  const double seconds = frame.pace ? frame.pace->estimateRoadTime(road) : 0;
  if (seconds <= 0) return 0;
  const auto minutes = static_cast<int>(std::round(std::min(seconds, 3.6e6) / 60));
  const std::string label = pv::formatString("About %d:%02d at %.0f %% of FTP  ›", minutes / 60, minutes % 60,
                                             PacePlanState::estimateShare * 100);
  const float s = impl.scale, width = impl.text(label, {.size = 17 * s, .weight = 600}).width + 36 * s;
  if (impl.button(label, {x, y, width, 38 * s}, ButtonStyle::Quiet)) openPacePlan(ui, road.id);
  return width;
}

void paceCoachPill(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const std::string& road, float right,
                   float y) {
  if (!frame.pace) return;
  const bool on = frame.pace->coachOn(road);
  const double goal = frame.pace->coachGoal(road);
  const std::string label = !on        ? "Pace plan"
                            : goal > 0 ? "Pace coach · " + pv::clockTextRounded(goal)
                                       : "Pace coach on";
  const float s = impl.scale, width = (on ? 230 : 150) * s;
  if (impl.button(label, {right - width, y, width, 36 * s}, ButtonStyle::Quiet)) openPacePlan(ui, road);
}

float workoutCard(Ui& ui, Ui::Impl& impl, const UiFrame& frame, float x, float y, float width) {
  if (!trainingLoaded(frame)) return y;
  const WorkoutShelf& shelf = frame.workouts->shelf;
  const auto chosen = static_cast<std::size_t>(shelf.selectedWorkoutIndex);
  if (chosen >= shelf.workoutRows.size()) return y;
  const WorkoutRow& workout = shelf.workoutRows[chosen];
  const float s = impl.scale, left = x + 24 * s, room = width - 48 * s;
  const UiRect card{x, y, width, 178 * s};
  impl.fillRoundRect(card, 18 * s, listRowColour);
  impl.strokeInside(card, 18 * s, faded(accent, 0.35f), std::max(s, 1.0f));
  impl.sectionLabel("WORKOUT", left, y + 34 * s, faded(accent, 0.95f));
  impl.label(joinDots({workout.title, workout.durationText}), left, y + 46 * s,
             {.size = 18 * s, .weight = 600, .maxWidth = room}, ink);
  workoutChart(impl, {left, y + 80 * s, room, 30 * s}, workout.bars);
  impl.paragraph("Your trainer follows the road; you hold the target.", left, y + 120 * s, width - 158 * s,
                 14 * s, faded(ink, 0.6f));
  if (impl.button("Not now", {x + width - 124 * s, y + 128 * s, 100 * s, 36 * s}, ButtonStyle::Quiet))
    ui.post(Action::UnselectWorkout);
  return card.y + card.h;
}

}  // namespace pvw
