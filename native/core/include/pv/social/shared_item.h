#pragma once
#include <optional>
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "pv/training/workout.h"

namespace pv::social {

// What another rider shares: a road, a workout or a plan.
struct SharedItem {
  std::string kind = {};  // "route", "workout" or "program"
  std::string title = {}, summary = {}, by = {};
  std::string road = {};                // a road's id, the same on every PC
  Json document = {};                   // the workout or plan itself
  WorkoutSteps steps = {};              // of a workout
  std::vector<std::string> lines = {};  // the steps or days as the rider reads them
};

// None when it is neither of them. known: what the group's page said about it; the answer may leave it out.
std::optional<SharedItem> readSharedItem(const Json& answer, const SharedItem& known, RandomSource random);

}  // namespace pv::social
