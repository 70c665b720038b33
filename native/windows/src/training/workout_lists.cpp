/*
 * Puts the rider's own workouts and the library's into one numbering: an index runs through own
 * and then on through library, and findWorkout, at, indexOf and the rows of makeWorkoutRows share
 * it. buildLibrary fills library from the built-in workouts and those inside plans, so it has to
 * run again after plans change. Adding, removing or sorting own workouts shifts the indices, while
 * an id still finds its workout.
 */
#include "training/workout_lists.h"

#include <algorithm>

#include "pv/training/plan_library.h"
#include "pv/training/workout_library.h"

namespace pvw {
namespace {

// The first match wins, so an own workout hides a library one that matches as well. With 3 own
// workouts, the second of the library is index 4.
template <typename Matches>
std::int32_t findWorkout(const WorkoutLists& lists, Matches matches) {
  std::int32_t index = 0;
  for (const auto* workouts : {&lists.own, &lists.library}) {
    for (const pv::Workout& workout : *workouts) {
      if (matches(workout)) return index;
      ++index;
    }
  }
  return -1;
}

// The pointer leads into the list itself and holds only until that list changes.
template <typename T>
const T* withId(const std::vector<T>& list, const std::string& id) {
  const auto found = std::find_if(list.begin(), list.end(), [&](const T& item) { return item.id == id; });
  return found == list.end() ? nullptr : &*found;
}

bool sameEntry(const pv::ProgramEntry& a, const pv::ProgramEntry& b) {
  return a.day == b.day && a.workout.hash == b.workout.hash;
}

}  // namespace

// Stable, so entries with equal titles keep their order. The library is left in the order that
// buildLibrary gave it.
void WorkoutLists::sort() {
  const auto byTitle = [](const auto& a, const auto& b) { return a.title < b.title; };
  std::stable_sort(own.begin(), own.end(), byTitle);
  std::stable_sort(plans.begin(), plans.end(), byTitle);
}

void WorkoutLists::buildLibrary() {
  // The built-in workouts must come first: makeWorkoutRows tells them from the plans' by position
  // alone.
  library = pv::libraryWorkouts();
  for (const pv::Program* plan : allPlans())
    for (const pv::ProgramEntry& entry : plan->entries)
      if (findWorkout(*this, [&](const pv::Workout& workout) {
            // The search covers own and what was added so far, so a workout used in several plans
            // is listed once. The same id with another hash is a different version and gets an
            // entry of its own.
            return workout.id == entry.workout.id && workout.hash == entry.workout.hash;
          }) < 0)
        library.push_back(entry.workout);
}

std::vector<const pv::Program*> WorkoutLists::allPlans() const {
  std::vector<const pv::Program*> all;
  for (const auto* list : {&pv::libraryPlans(), &plans})
    for (const pv::Program& plan : *list) all.push_back(&plan);
  return all;
}

const pv::Workout* WorkoutLists::ownWorkout(const std::string& id) const {
  return withId(own, id);
}

const pv::Program* WorkoutLists::ownPlan(const std::string& id) const {
  return withId(plans, id);
}

std::int32_t WorkoutLists::indexOf(const std::string& id) const {
  if (id.empty()) return -1;  // nothing is selected; a plan's workout may have no id
  return findWorkout(*this, [&](const pv::Workout& workout) { return workout.id == id; });
}

// Prefers the very version that the plan holds; failing that, whichever workout has the id now. An
// entry without an id can only be found by the exact match.
std::int32_t WorkoutLists::indexOfEntry(const pv::Workout& entry) const {
  const std::int32_t same = findWorkout(*this, [&](const pv::Workout& workout) {
    return workout.id == entry.id && workout.hash == entry.hash;
  });
  return same >= 0 ? same : indexOf(entry.id);
}

const pv::Workout* WorkoutLists::at(std::int32_t index) const {
  const auto i = static_cast<std::size_t>(index);
  // With 3 own and 5 library workouts, 4 gives library[1] and 8 gives null. A negative index turns
  // huge in the cast, but is refused here first.
  if (index < 0 || i >= own.size() + library.size()) return nullptr;
  return i < own.size() ? &own[i] : &library[i - own.size()];
}

const pv::Workout* WorkoutLists::withHash(const std::string& hash) const {
  const auto found =
      std::find_if(own.begin(), own.end(), [&](const pv::Workout& workout) { return workout.hash == hash; });
  return found == own.end() ? nullptr : &*found;
}

bool WorkoutLists::hasPlan(const pv::Program& plan) const {
  return std::any_of(plans.begin(), plans.end(), [&](const pv::Program& kept) {
    // With both ends given, std::equal also tells plans of different length apart; the order of
    // the entries counts.
    return kept.title == plan.title && std::equal(kept.entries.begin(), kept.entries.end(),
                                                  plan.entries.begin(), plan.entries.end(), sameEntry);
  });
}

std::vector<WorkoutRow> makeWorkoutRows(const WorkoutLists& lists, double ftp) {
  constexpr std::int32_t builtIn = 1, inPlan = 2;
  std::vector<WorkoutRow> rows;
  for (const pv::Workout& workout : lists.own) rows.push_back(makeWorkoutRow(workout, ftp));
  for (std::size_t i = 0; i < lists.library.size(); ++i) {
    WorkoutRow row = makeWorkoutRow(lists.library[i], ftp);
    row.source = i < pv::libraryWorkouts().size() ? builtIn : inPlan;
    row.kept = lists.withHash(lists.library[i].hash) != nullptr;
    rows.push_back(std::move(row));
  }
  return rows;
}

}  // namespace pvw
