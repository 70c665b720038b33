#pragma once
#include <optional>
#include <string>
#include <vector>

#include "pv/collections/progress.h"

// What the screens say of a journey. progress: null when it hasn't begun.
namespace pv::collections {

struct StageRow {
  std::string stage;
  bool ridable = false, done = false;
  int completions = 0;
  double riddenM = 0, fraction = 0;
  std::optional<double> bestTimeS;
};

struct CollectionSummary {
  std::vector<StageRow> rows;  // one for each stage
  int completedCount = 0, ridableCount = 0;
  double riddenM = 0, ridableM = 0;
  bool allDone = false;  // all that can be ridden
};
CollectionSummary summarizeCollection(const Collection& collection, const Progress* progress);

inline constexpr double worthResumingM = 200;  // so much of a stage, ridden or left

// Where to go on; none when there is no such place.
struct ResumeTarget {
  std::string stage, world;
  double distanceM = 0;
};
std::optional<ResumeTarget> resumeTarget(const Collection& collection, const Progress* progress);

// The stage before another, and how the two meet.
struct StageBefore {
  const Stage* stage = nullptr;
  bool joined = false;  // no gap between them
  double gapM = 0;
};
std::optional<StageBefore> stageBefore(const Collection& collection, const Stage& stage);

}  // namespace pv::collections
