#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "pv/training/workout.h"

namespace pv {

struct ProgramEntry {
  std::int32_t day = 1;  // 1 is the day on which the rider starts the plan
  Workout workout;       // a whole copy: what happens to others doesn't change the plan
};

// Where the rider stands in a plan today.
struct PlanProgress {
  std::int32_t day = 0;             // the plan's; 0 and less before its start
  bool finished = false;            // no planned day is left
  std::optional<std::size_t> next;  // the entry to ride next, today's included
  bool nextIsToday = false;
  std::int32_t daysUntilNext = 0;
};

// A training plan. Plain data.
struct Program {
  std::string id, title, about, author;
  std::vector<ProgramEntry> entries;  // by day

  Json toJson() const;
  // None when the document has another format. Damaged members read as their defaults.
  [[nodiscard]] static std::optional<Program> fromJson(const Json& document, RandomSource random);

  Program normalised() const;  // as it is stored: the title trimmed, the entries by day
  bool canSave() const;        // has a title and a workout

  std::int32_t lastDay() const;      // 0 without entries
  std::int32_t nextFreeDay() const;  // for one more workout
  double totalSeconds() const;
  PlanProgress progress(std::int32_t startDay, std::int32_t today) const;  // by dayNumber
};

}  // namespace pv
