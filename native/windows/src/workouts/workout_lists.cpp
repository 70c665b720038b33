/*
 * Orders and searches the rider's workouts and plans together with the built-in ones. One index
 * runs through own and then library, and indexOf, at, indexOfDocument and makeWorkoutRows all
 * count that way. buildLibrary appends workouts found only in plans and records the place of each
 * document. It must run after own or plans change or are sorted, as the recorded places are wrong
 * until then.
 */
#include "workouts/workout_lists.h"

#include <algorithm>

#include "pv/base/sha256.h"
#include "pv/training/plan_library.h"
#include "pv/training/workout_library.h"

namespace pvw {
namespace {

template <typename T>
const T* withId(const std::vector<T>& list, const std::string& id) {
  const auto found = std::find_if(list.begin(), list.end(), [&](const T& item) { return item.id == id; });
  return found == list.end() ? nullptr : &*found;
}

bool sameEntry(const pv::ProgramEntry& a, const pv::ProgramEntry& b) {
  return a.day == b.day && a.workout.hash == b.workout.hash;
}

}  // namespace

void WorkoutLists::sort() {
  const auto byTitle = [](const auto& a, const auto& b) { return a.title < b.title; };
  // Titles compare byte by byte, so "Z" comes before "a". The stable sort leaves equal titles in
  // the order they had.
  std::stable_sort(own.begin(), own.end(), byTitle);
  std::stable_sort(plans.begin(), plans.end(), byTitle);
}

void WorkoutLists::buildLibrary() {
  // Starting again from the built-in list drops the plan copies of the previous run, which would
  // otherwise pile up.
  library = pv::libraryWorkouts();
  indexOfDocument.clear();
  // Counts places, not distinct documents: when two are equal, emplace keeps the first place but
  // count still moves on. With 3 own and 40 built-in workouts the first plan copy gets 43.
  std::int32_t count = 0;
  for (const auto* workouts : {&own, &library})
    for (const pv::Workout& workout : *workouts) indexOfDocument.emplace(workout.toJson().dump(), count++);
  for (const pv::Program* plan : allPlans())
    for (const pv::ProgramEntry& entry : plan->entries) {
      // The text is taken before the copy gets its new id, so that indexOfEntry can later find the
      // plan's entry by its unchanged document.
      const std::string document = entry.workout.toJson().dump();
      // Whatever has a place already, from the lists or from an earlier plan, is not added again.
      if (!indexOfDocument.emplace(document, count).second) continue;
      library.push_back(entry.workout);
      // The id comes from the content, so it is the same after each rebuild and a selection by id
      // survives.
      library.back().id = "plan:" + pv::sha256Hex(document.data(), document.size());
      ++count;
    }
}

// The pointers lead into the two lists themselves and are good only until plans changes.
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
  std::int32_t index = 0;
  for (const auto* workouts : {&own, &library})
    for (const pv::Workout& workout : *workouts) {
      // The rider's own come first, so his workout wins if an id occurs in both lists.
      if (workout.id == id) return index;
      ++index;
    }
  return -1;
}

std::int32_t WorkoutLists::indexOfEntry(const pv::Workout& workout) const {
  const auto found = indexOfDocument.find(workout.toJson().dump());
  return found == indexOfDocument.end() ? -1 : found->second;
}

const pv::Workout* WorkoutLists::at(std::int32_t index) const {
  const auto i = static_cast<std::size_t>(index);
  if (index < 0 || i >= own.size() + library.size()) return nullptr;
  // With 3 own workouts, index 5 is library[2].
  return i < own.size() ? &own[i] : &library[i - own.size()];
}

const pv::Workout* WorkoutLists::withHash(const std::string& hash) const {
  const auto found =
      std::find_if(own.begin(), own.end(), [&](const pv::Workout& workout) { return workout.hash == hash; });
  return found == own.end() ? nullptr : &*found;
}

bool WorkoutLists::hasPlan(const pv::Program& plan) const {
  return std::any_of(plans.begin(), plans.end(), [&](const pv::Program& kept) {
    // Given both ends of both lists, std::equal also compares their lengths, so a plan that merely
    // begins like another is not the same.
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
    // buildLibrary puts the built-in ones first, so the position alone tells them from the plan
    // copies behind them.
    row.source = i < pv::libraryWorkouts().size() ? builtIn : inPlan;
    row.kept = lists.withHash(lists.library[i].hash) != nullptr;
    rows.push_back(std::move(row));
  }
  return rows;
}

}  // namespace pvw
