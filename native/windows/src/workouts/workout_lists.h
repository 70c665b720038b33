#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "pv/training/program.h"
#include "workouts/workout_rows.h"

namespace pvw {

// The workouts and plans behind the training screens. Plain data; Workouts owns one and keeps it in order.
// An index counts through the rider's own workouts first, then through the library's: that of workoutRows.
// Each of them has an id of its own.
struct WorkoutLists {
  std::vector<pv::Workout> own;  // by title
  // The built-in ones, then those that only a plan has: copies that the rider's own have moved away from.
  // Their ids are made for this list; no file and nobody else gets them.
  std::vector<pv::Workout> library;
  std::vector<pv::Program> plans;  // the rider's own, by title

  void sort();
  void buildLibrary();  // after every change of the others

  std::vector<const pv::Program*> allPlans() const;  // the built-in ones first

  const pv::Workout* ownWorkout(const std::string& id) const;  // null when it is none of the rider's
  const pv::Program* ownPlan(const std::string& id) const;

  std::int32_t indexOf(const std::string& id) const;            // -1: none
  std::int32_t indexOfEntry(const pv::Workout& workout) const;  // a plan's: the same in everything
  const pv::Workout* at(std::int32_t index) const;              // null outside the lists
  const pv::Workout* withHash(const std::string& hash) const;   // of the rider's own, else null
  bool hasPlan(const pv::Program& plan) const;                  // the same title, days and steps

  std::map<std::string, std::int32_t> indexOfDocument;  // by a workout's JSON text
};

std::vector<WorkoutRow> makeWorkoutRows(const WorkoutLists& lists, double ftp);

// planStart: rider/plan_starts.h
std::vector<PlanRow> makePlanRows(const WorkoutLists& lists, const std::string& planStart,
                                  std::int32_t today);

}  // namespace pvw
