/*
 * Keeps the rider's training plans and answers the commands of the plan screen. A plan that is
 * saved, copied from the library or put in place of an older one goes through putPlan, which
 * writes the file first and changes the list only after that. Which plans are followed, and since
 * when, is kept as text in planStart of the rider's settings, and the plan rows are rebuilt
 * whenever followPlan changes it. Sample mode takes the same path but leaves the plan files alone.
 */
#include <algorithm>

#include "platform/system.h"
#include "pv/base/dates.h"
#include "pv/social/share.h"
#include "pv/training/plan_library.h"
#include "pv/training/workout_library.h"
#include "pv/world/home_card.h"
#include "rider/rider.h"
#include "training/hub_state.h"
#include "training/training_hub.h"
#include "ui/ui.h"

namespace pvw {
namespace {

bool isPlanId(const std::string& id) {
  return pv::isShareId(id) && pv::shareKind(id) == "program";
}

}  // namespace

// Asks the host's clock, not the system's, so that sample mode can put a clock of its own behind
// every date worked out here.
std::int32_t TrainingHub::today() const {
  return pv::dayNumber(static_cast<std::int64_t>(state_->host.wallMs()));
}

void TrainingHub::buildPlanRows() {
  planShelf.planDay = today();
  planShelf.planRows = makePlanRows(state_->lists, settings.planStart, planShelf.planDay);
}

// An id that no plan carries is ignored, for a stop as well as for a start. A plan that is going
// away must therefore be stopped while it is still in the lists.
void TrainingHub::followPlan(const std::string& id, bool follow) {
  const auto plans = state_->lists.allPlans();
  if (std::none_of(plans.begin(), plans.end(), [&](const pv::Program* plan) { return plan->id == id; }))
    return;
  rider_.change([&](RiderSettings& changed) {
    changed.planStart =
        follow ? withPlanStarted(changed.planStart, id, today()) : withPlanStopped(changed.planStart, id);
  });
  stampTrainingSettings();
  buildPlanRows();
}

bool TrainingHub::hasPlan(const pv::Program& plan) const {
  return state_->lists.hasPlan(plan);
}

// Gives the first followed, unfinished plan that has a workout for today. There is none before the
// hub is ready, or when the first row of the ride list is already a ride of today.
std::optional<pv::HomeWorkout> TrainingHub::workoutToday() const {
  if (!ready || (!log.rideRows.empty() && log.rideRows.front().day == today())) return std::nullopt;
  for (const PlanRow& plan : planShelf.planRows) {
    // A negative index becomes a huge unsigned number here, so the one comparison with the row
    // count also skips plans without a workout today.
    const auto index = static_cast<std::size_t>(plan.todayWorkoutIndex);
    if (!plan.following || plan.finished || index >= shelf.workoutRows.size()) continue;
    const WorkoutRow& workout = shelf.workoutRows[index];
    return pv::HomeWorkout{.planName = plan.title,
                           .id = workout.id,
                           .name = workout.title,
                           .summary = pv::workoutSummary(workout.durationText, workout.intensity)};
  }
  return std::nullopt;
}

// True means only that the command belongs to plans. Whether it worked is told through done or
// refuse.
bool TrainingHub::planCommand(const UiAction& action) {
  if (action.text == "pg-save")
    savePlan(action.text2, action.text3 == "new");
  else if (action.text == "pg-delete")
    deletePlan(action.text2);
  else if (action.text == "pg-keep")
    keepPlan(action.text2);
  else if (action.text == "pg-import")
    importForPlan();
  else
    return false;
  return true;
}

// Returns the problem, or an empty text when the plan is in the list. A failed write leaves the
// list as it was.
std::string TrainingHub::putPlan(const pv::Program& plan) {
  // Asked before the list changes, since afterwards the plan would count as known in either case.
  const bool known = state_->lists.ownPlan(plan.id) != nullptr;
  if (const std::string problem = sampleMode ? "" : state_->planFiles.write(plan.id, plan.toJson());
      !problem.empty()) {
    refuse("The plan is not saved. " + problem);
    return problem;
  }
  std::vector<pv::Program>& plans = state_->lists.plans;
  // Erasing by id before adding makes this serve both new and changed plans, without two entries
  // for one id.
  std::erase_if(plans, [&](const pv::Program& other) { return other.id == plan.id; });
  plans.push_back(plan);
  state_->lists.sort();
  refreshWorkoutRows();
  done(plan.title + (known ? " was saved." : " is in your plans."), plan.id);
  return "";
}

void TrainingHub::savePlan(const std::string& document, bool asNew) {
  const auto read = pv::Program::fromJson(pv::Json::parse(document), platform::randomBytes);
  if (!read || !read->canSave()) return refuse("The plan could not be saved: it needs a name and a workout.");
  pv::Program plan = read->normalised();
  // A fresh id keeps a plan saved as new from replacing the one it was made from. An id that is
  // not of the program kind is replaced too.
  if (asNew || !isPlanId(plan.id)) plan.id = pv::makeId("pg", platform::randomBytes);
  putPlan(plan);
}

void TrainingHub::deletePlan(const std::string& id) {
  const pv::Program* plan = state_->lists.ownPlan(id);
  if (!plan) return;
  // Copied, because the last message needs the title after the plan has been erased.
  const std::string title = plan->title;
  // The file goes first: if it can't be removed, the plan stays listed and followed, as before.
  if (!sampleMode && !state_->planFiles.remove(id))
    return refuse(title + " could not be deleted from this PC.");
  followPlan(id, false);  // while it is still listed
  if (!sampleMode && state_->host.onWorkoutDeleted) state_->host.onWorkoutDeleted(id);
  std::erase_if(state_->lists.plans, [&](const pv::Program& other) { return other.id == id; });
  refreshWorkoutRows();
  done(title + " was deleted.");
}

// Puts a library plan among the rider's own under a new id, so that later changes touch the copy
// and not the library's plan. An unknown id does nothing.
void TrainingHub::keepPlan(const std::string& id) {
  const std::vector<pv::Program>& library = pv::libraryPlans();
  const auto found =
      std::find_if(library.begin(), library.end(), [&](const pv::Program& plan) { return plan.id == id; });
  if (found == library.end()) return;
  if (hasPlan(*found)) return done("Already in your plans.");
  pv::Program copy = *found;
  copy.id = pv::makeId("pg", platform::randomBytes);
  putPlan(copy);
}

void TrainingHub::importForPlan() {
  const platform::Chosen chosen = askWorkoutFile();
  if (chosen.noDialog) return refuse(platform::noDialogText);
  // A closed dialog is no error, but the request is still answered.
  if (chosen.paths.empty()) return done();
  const TakenWorkout taken = takeWorkoutFile(chosen.paths.front());
  taken.error.empty() ? done("", taken.id) : refuse(taken.error);
}

void TrainingHub::installSamplePlan() {
  const std::vector<pv::Workout>&own = state_->lists.own, &library = pv::libraryWorkouts();
  pv::Program plan = {
      .id = "pg-5a5a5a5a5a5a5a01",
      .title = "SAMPLE · Hill month",
      .about = "Two weeks of climbing before the Six Gap: one hard day, one long, the rest easy.",
      .author = "Sample Rider",
      .entries = {}};
  // The entries need three own workouts, so the sample workouts must be installed before this
  // plan. Without them the plan is added empty.
  if (own.size() >= 3)
    plan.entries = {{1, own[1]}, {3, library[9]},  {4, own[2]},
                    {8, own[0]}, {10, library[5]}, {13, library[1]}};
  state_->lists.plans.push_back(plan);
  // Replaces the whole text, so the sample plan is the only one followed. A start two days ago
  // makes today its third day.
  rider_.change(
      [&](RiderSettings& changed) { changed.planStart = plan.id + "=" + std::to_string(today() - 2); });
}

}  // namespace pvw
