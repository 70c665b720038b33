#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "pv/collections/collection.h"

// How far a rider has come on a journey. Distances in metres along a stage; moments in milliseconds since
// 1970.
namespace pv::collections {

struct StageProgress {
  double furthestM = 0;  // reached without a hole from the start
  int completions = 0;
  std::optional<double> firstCompletedAt, lastCompletedAt;
  std::optional<double> bestTimeS;
  std::optional<double> lastRiddenAt;
  std::string lastCompletedRide;  // so that a ride never counts twice
};

struct ResumePoint {
  std::string stage;
  double distanceM = 0;
  double updatedAt = 0;
};

struct Progress {
  std::string collection;
  int revision = 0;                             // of the collection's document
  std::map<std::string, StageProgress> stages;  // only those that were ridden
  std::optional<ResumePoint> resume;
  bool timedToTheLine = true;  // false: by an older program, whose best times end up to 200 m before it
};

std::optional<Progress> readProgress(const Json& document);
Json writeProgress(const Progress& progress);
Progress emptyProgress(const Collection& collection);
// The best of both. What was stored keeps the resume point when both are equally old.
std::optional<Progress> combineProgress(const std::optional<Progress>& stored,
                                        const std::optional<Progress>& derived);

// A stretch of a stage that one ride covered.
struct RiddenSpan {
  std::string stage;
  double fromM = 0, toM = 0;
  std::optional<double> timeS;
  double at = 0;
  std::string rideKey;
};
Progress applySpan(const Collection& collection, Progress progress, const RiddenSpan& span);

// --- from the rider's past ---

// What a saved ride covered; nothing for imported and deleted ones.
std::vector<RiddenSpan> spansFromRide(const Collection& collection, const Json& ride);
// All rides in their order, beside what was stored. Where a ride knows a stage's time, that takes the place
// of one that was not timed to the line.
std::optional<Progress> progressWithHistory(const Collection& collection,
                                            const std::optional<Progress>& stored,
                                            const std::vector<Json>& rides);

}  // namespace pv::collections
