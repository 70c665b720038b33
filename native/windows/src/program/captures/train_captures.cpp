#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/sample_training.h"
#include "program/captures/screens.h"
#include "program/world_change.h"
#include "ride/pace_coach.h"
#include "ui/ui_numbers.h"
#include "workouts/screens/train_screens.h"

// Workouts, plans and the pace plan of a made-up rider.
namespace pvw {
namespace {

bool showPage(CaptureRun&, App& app) {
  showTrainingSamples(app);
  app.ui.showPage(Page::Train);
  return true;
}

const WorkoutRow* ownWorkout(const App& app) {
  const std::vector<WorkoutRow>& rows = app.services.workouts.shelf.workoutRows;
  return rows.empty() ? nullptr : &rows.front();
}

bool showWorkout(CaptureRun& run, App& app) {
  showPage(run, app);
  if (const WorkoutRow* workout = ownWorkout(app)) openWorkout(app.ui, workout->id);
  return true;
}

bool showDelete(CaptureRun& run, App& app) {
  showWorkout(run, app);
  app.ui.openSheet(Sheet::DeleteWorkout);
  return true;
}

bool showWorkoutEditor(CaptureRun& run, App& app) {
  showPage(run, app);
  openWorkoutEditor(app.ui, frameView(app), nullptr);
  return true;
}

constexpr const char* samplePlan = "pg-5a5a5a5a5a5a5a01";

bool showPlan(CaptureRun& run, App& app) {
  showPage(run, app);
  openPlan(app.ui, samplePlan);
  return true;
}

bool showPlanEditor(CaptureRun& run, App& app) {
  showPage(run, app);
  const std::vector<PlanRow>& plans = app.services.workouts.planShelf.planRows;
  const auto plan = std::ranges::find(plans, samplePlan, &PlanRow::id);
  openPlanEditor(app.ui, frameView(app), plan == plans.end() ? nullptr : &*plan);
  return true;
}
bool showNewPlan(CaptureRun& run, App& app) {
  showPage(run, app);
  openPlanEditor(app.ui, frameView(app), nullptr);
  return true;
}

bool showRiddenWorkout(CaptureRun& run, App& app) {
  showTrainingSamples(app);
  return run.overRide();
}

bool showPauseMenu(CaptureRun& run, App& app) {
  if (!showRiddenWorkout(run, app)) return false;
  app.ui.openSheet(Sheet::Pause);
  return true;
}

// --- the pace plan, on a road with everything in it ---

std::vector<float> sampleHeights() {
  constexpr float slopes[] = {0, 2, 5, 8, 12, 0, -2, -5, -8, -12, 0};  // percent, for 1.5 km each
  std::vector<float> heights = {200};
  for (const float slope : slopes)
    for (int i = 0; i < 75; ++i) heights.push_back(heights.back() + 20 * slope / 100);
  return heights;
}

bool showPacePlan(CaptureRun& run, App& app) {
  showPage(run, app);
  const std::vector<float> heights = sampleHeights();
  app.pace.selectRoad({"sample", "SAMPLE · Two sides of a pass", heights, 16500});
  const Clicks clicks(app.pace.clicks());
  clicks.act({.kind = Action::Pace, .text = "exact", .index = 5, .value = 20});
  clicks.act({.kind = Action::Pace, .text = "coach"});
  app.views.sample = [&app](UiFrame& frame) {
    showTraining(app, frame);
    frame.pace = &app.pace;
  };
  app.ui.openSheet(Sheet::PacePlan);
  return true;
}

bool showGradients(CaptureRun& run, App& app) {
  showPacePlan(run, app);
  app.ui.openSheet(Sheet::PowerByGradient);
  return true;
}

bool showCoach(CaptureRun& run, App& app) {
  if (!loadGpxDirect(app)) return false;  // an imported road has its id from its file
  app.pace.kept.roads[app.road.world()] = {.mode = pv::PaceMode::Effort, .coach = true};
  app.views.sample = [&app](UiFrame& frame) { frame.pace = &app.pace; };
  return run.overRide();
}

}  // namespace

std::vector<ScreenCapture> trainCaptures() {
  return {{.name = "workouts", .sampleData = true, .setUp = showPage},
          {.name = "workout-detail", .sampleData = true, .setUp = showWorkout},
          {.name = "confirm-delete-workout", .sampleData = true, .setUp = showDelete},
          {.name = "workout-editor", .sampleData = true, .setUp = showWorkoutEditor},
          {.name = "programs-mine", .sampleData = true, .setUp = showPage},
          {.name = "program-detail", .sampleData = true, .setUp = showPlan},
          {.name = "program-edit", .sampleData = true, .setUp = showPlanEditor},
          {.name = "program-new", .sampleData = true, .setUp = showNewPlan},
          {.name = "hud-workout", .sampleData = true, .setUp = showRiddenWorkout},
          {.name = "pause-settings", .sampleData = true, .setUp = showPauseMenu},
          {.name = "pace-plan", .sampleData = true, .setUp = showPacePlan},
          {.name = "power-by-gradient", .sampleData = true, .setUp = showGradients},
          {.name = "hud-coach", .sampleData = true, .setUp = showCoach}};
}

}  // namespace pvw
