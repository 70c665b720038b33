#pragma once
#include <optional>
#include <string_view>

#include "pv/training/workout.h"
#include "ui/ui_frame.h"
#include "ui/ui_impl.h"
#include "workouts/train_ui.h"
#include "workouts/workouts.h"

// The sheets about workouts and plans, and how the others open them.
namespace pvw {

const WorkoutRow* findWorkout(const Workouts& workouts, std::string_view id);  // null when it is gone
std::optional<pv::Workout> readWorkout(const WorkoutRow& row);
void openWorkout(Ui& ui, std::string_view id);
void openPlan(Ui& ui, std::string_view id);
// What its author wrote, scrolled when it is longer than the room. Answers the y below it.
float drawAbout(Ui::Impl& impl, const std::string& text, ScrollState& scrolled, const UiRect& room);

enum class EditAs { Itself, Copy };
// Null, or one that can't be read: a new workout or plan.
void openWorkoutEditor(Ui& ui, const UiFrame& frame, const WorkoutRow* workout, EditAs as = EditAs::Itself);
void openPlanEditor(Ui& ui, const UiFrame& frame, const PlanRow* plan);

void drawWorkout(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawDeleteWorkout(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawWorkoutEditor(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void leaveWorkoutEditor(Ui& ui, Ui::Impl& impl);
bool workoutIsUnsaved(Ui::Impl& impl);
void keepWorkoutDraft(Ui& ui, Ui::Impl& impl);
void drawPlan(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void drawPlanEditor(Ui& ui, Ui::Impl& impl, UiFrame& frame);
void leavePlanEditor(Ui& ui, Ui::Impl& impl);
bool planIsUnsaved(Ui::Impl& impl);
void keepPlanDraft(Ui& ui, Ui::Impl& impl);

// For a text that its document limits by characters.
constexpr TextFieldOptions upTo(std::size_t characters) {
  const int count = static_cast<int>(characters);
  return {.limit = 4 * count, .characters = count};
}

// On the Train page, in the sheet that is open already or in a new one.
void showWorkout(Ui& ui, const std::string& id);

UiAction workoutAction(const char* command, std::string_view id, std::string_view extra = {},
                       std::int32_t index = -1);
void postWorkout(Ui& ui, const char* command, std::string_view id, std::string_view extra = {});

}  // namespace pvw
