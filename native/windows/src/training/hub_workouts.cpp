/*
 * Keeps the rider's workouts in step in three places: the files, the lists in HubState and the
 * rows that the shelf shows. Saving, keeping and receiving a workout all go through putWorkout,
 * which writes the file first and changes the lists only when that worked. listWorkout then sorts
 * the lists and refreshWorkoutRows rebuilds what depends on them. Functions that return a string
 * answer "" for success and otherwise the sentence for the rider.
 */
#include <algorithm>

#include "platform/system.h"
#include "pv/base/file.h"
#include "pv/rides/store.h"
#include "rider/rider.h"
#include "training/hub_state.h"
#include "training/training_hub.h"
#include "ui/ui.h"

// The rider's workouts: kept one a file in the folder "workouts", beside the plans in "programs".
namespace pvw {
namespace {

bool isBuiltIn(const std::string& id) {
  return id.starts_with("lib-");
}

}  // namespace

void TrainingHub::loadWorkoutsAndPlans() {
  HubState& state = *state_;
  WorkoutLists& lists = state.lists;
  lists.own = state.workoutFiles.load<pv::Workout>(pv::joinPath(state.folder, "workouts"), "wk",
                                                   pv::workoutFromJson, platform::randomBytes);
  lists.plans = state.planFiles.load<pv::Program>(pv::joinPath(state.folder, "programs"), "pg",
                                                  pv::Program::fromJson, platform::randomBytes);
  lists.sort();
  lists.buildLibrary();
}

// Call it after any change to the lists. The selection is held by id and its index is looked up
// again, since a row may have moved; when the workout is gone, the index is -1 and the id is
// cleared.
void TrainingHub::refreshWorkoutRows() {
  WorkoutLists& lists = state_->lists;
  lists.buildLibrary();
  state_->rowsFtpW = rider_.ftpW();
  shelf.workoutRows = makeWorkoutRows(lists, rider_.ftpW());
  shelf.selectedWorkoutIndex = shelf.selectedWorkoutId.empty() ? -1 : lists.indexOf(shelf.selectedWorkoutId);
  if (shelf.selectedWorkoutIndex < 0) shelf.selectedWorkoutId.clear();
  buildPlanRows();
}

void TrainingHub::selectWorkout(const std::string& id) {
  // An empty id clears the selection; an unknown one leaves it as it was.
  if (!id.empty() && state_->lists.indexOf(id) < 0) return;
  shelf.selectedWorkoutId = id;
  refreshWorkoutRows();
}

std::string TrainingHub::storeWorkout(const pv::Workout& workout) {
  // The id becomes the file's name, so it is checked before anything is written.
  if (!pv::isValidRideId(workout.id)) return "It has no name for its file.";
  return state_->workoutFiles.write(workout.id, workout.toJson());
}

void TrainingHub::listWorkout(const pv::Workout& workout) {
  std::vector<pv::Workout>& own = state_->lists.own;
  // An edited workout takes the place of the one with its id, so it is not listed twice.
  std::erase_if(own, [&](const pv::Workout& other) { return other.id == workout.id; });
  own.push_back(workout);
  state_->lists.sort();
  refreshWorkoutRows();
}

std::string TrainingHub::putWorkout(const pv::Workout& workout) {
  // Asked before listWorkout, after which the id would be known in either case.
  const bool known = state_->lists.ownWorkout(workout.id) != nullptr;
  // In sample mode nothing is written, yet the workout is listed as if it were.
  if (const std::string problem = sampleMode ? "" : storeWorkout(workout); !problem.empty()) {
    refuse("The workout is not saved. " + problem);
    return problem;
  }
  listWorkout(workout);
  done(workout.title + (known ? " was saved." : " is in your workouts."), workout.id);
  return "";
}

void TrainingHub::workoutCommand(const UiAction& action) {
  if (action.text == "wk-save") saveWorkout(action);
  if (action.text == "wk-keep") keepWorkout(action.text2);
  if (action.text == "plan-start" || action.text == "plan-stop")
    followPlan(action.text2, action.text == "plan-start");
}

void TrainingHub::saveWorkout(const UiAction& action) {
  auto workout = pv::workoutFromJson(pv::Json::parse(action.text2), platform::randomBytes);
  if (!workout || workout->title.empty()) return refuse("The workout could not be saved.");
  // A built-in workout gets a new id here, so saving an edited one adds an own workout and leaves
  // the built-in one alone. The same goes for an id that cannot name a file.
  if (action.text3 == "new" || !pv::isValidRideId(workout->id) || isBuiltIn(workout->id))
    workout->id = pv::makeId("wk", platform::randomBytes);

  const bool rides = action.index == 1;
  // Selected only once it is saved, because selectWorkout ignores an id that is not in the lists.
  if (putWorkout(*workout).empty() && rides) selectWorkout(workout->id);
}

void TrainingHub::keepWorkout(const std::string& id) {
  const WorkoutLists& lists = state_->lists;
  const pv::Workout* found = lists.at(lists.indexOf(id));
  // Equal content counts as kept already, whatever its id.
  if (!found || lists.withHash(found->hash)) return;
  // Copied before putWorkout changes the lists that it was found in.
  pv::Workout copy = *found;
  copy.id = pv::makeId("wk", platform::randomBytes);
  putWorkout(copy);
}

// Reads the document as a workout first and as a plan only when that fails. Either gets a new id,
// so it cannot replace one of the rider's own that has the sender's id. riderName is put in only
// where the author is empty.
std::string TrainingHub::keepShared(const pv::Json& document, const std::string& riderName) {
  if (auto workout = pv::workoutFromJson(document, platform::randomBytes)) {
    if (hasWorkoutHash(workout->hash)) return "Already in your workouts.";
    if (workout->author.empty()) workout->author = riderName;
    workout->id = pv::makeId("wk", platform::randomBytes);
    return putWorkout(*workout);
  }
  auto plan = pv::Program::fromJson(document, platform::randomBytes);
  if (!plan) return "This could not be read.";
  if (hasPlan(*plan)) return "Already in your plans.";
  if (plan->author.empty()) plan->author = riderName;
  plan->id = pv::makeId("pg", platform::randomBytes);
  return putPlan(*plan);
}

// Looks through the rider's own workouts, then the plans; an id in neither gives an empty value.
pv::Json TrainingHub::documentOf(const std::string& id) const {
  for (const pv::Workout& workout : state_->lists.own)
    if (workout.id == id) return workout.toJson();
  for (const pv::Program& plan : state_->lists.plans)
    if (plan.id == id) return plan.toJson();
  return {};
}

bool TrainingHub::hasWorkoutHash(const std::string& hash) const {
  return state_->lists.withHash(hash) != nullptr;
}

}  // namespace pvw
