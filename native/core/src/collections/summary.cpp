/*
 * Puts the stages of a collection together with what a rider has stored about them, for a table of
 * rows with totals and for the stage to go on with. Stored progress is looked up by stage id, and
 * a missing progress or entry counts as nothing ridden. No state is kept between calls; results
 * follow from the arguments alone.
 */
#include "pv/collections/summary.h"

#include <algorithm>

namespace pv::collections {
namespace {

const StageProgress* entryOf(const Progress* progress, const Stage& stage) {
  if (!progress) return nullptr;
  const auto found = progress->stages.find(stage.id);
  return found == progress->stages.end() ? nullptr : &found->second;
}

// How far the rider had come on a stage that isn't done yet.
double leftAtM(const StageProgress* entry) {
  // 0 means from the start: for a done stage, and for a distance below worthResumingM.
  return entry && entry->completions == 0 && entry->furthestM >= worthResumingM ? entry->furthestM : 0;
}

double share(double part, double whole) {
  // 3000 of 12000 m gives 0.25. The cap holds for a part longer than the whole, and a whole of 0
  // gives 0 instead of a division by zero.
  return whole > 0 ? std::min(1.0, part / whole) : 0;
}

}  // namespace

CollectionSummary summarizeCollection(const Collection& collection, const Progress* progress) {
  CollectionSummary summary;
  bool open = false;
  for (const Stage& stage : collection.stages) {
    const StageProgress* entry = entryOf(progress, stage);
    StageRow row{.stage = stage.id, .ridable = isRidable(stage), .bestTimeS = {}};
    if (entry) {
      row.completions = entry->completions;
      row.done = entry->completions > 0;
      // A done stage counts in full whatever furthestM says; an open one no further than its own
      // length.
      row.riddenM = row.done ? stage.distanceM : std::min(entry->furthestM, stage.distanceM);
      row.bestTimeS = entry->bestTimeS;
    }
    row.fraction = row.done ? 1 : share(row.riddenM, stage.distanceM);
    summary.completedCount += row.done;
    summary.riddenM += row.riddenM;
    if (row.ridable) {
      ++summary.ridableCount;
      summary.ridableM += stage.distanceM;
      open |= !row.done;
    }
    summary.rows.push_back(std::move(row));
  }
  // Without a single ridable stage nothing is all done, though open is false then too.
  summary.allDone = summary.ridableCount > 0 && !open;
  return summary;
}

std::optional<ResumeTarget> resumeTarget(const Collection& collection, const Progress* progress) {
  if (!progress) return {};
  std::optional<ResumeTarget> target;
  if (progress->resume) {
    const Stage* stage = findStage(collection, progress->resume->stage);
    // Too close to the finish there is nothing left to resume, so the search below takes over.
    if (stage && isRidable(*stage) && progress->resume->distanceM < stage->distanceM - worthResumingM) {
      const StageProgress* entry = entryOf(progress, *stage);
      // The next stage may have been begun before this one was finished.
      const double atM = progress->resume->distanceM;
      target = {stage->id, stage->world, atM > 0 ? atM : leftAtM(entry)};
      // One that he rides again, or a workout round and round, comes behind those that are still open.
      if (!entry || entry->completions == 0) return target;
    }
  }
  if (progress->stages.empty()) return {};
  for (const Stage& stage : collection.stages) {
    const StageProgress* entry = entryOf(progress, stage);
    if (!isRidable(stage) || (entry && entry->completions > 0)) continue;
    // The first open stage goes ahead of a target that is ridden again; that one is returned only
    // when no ridable stage is open.
    return ResumeTarget{stage.id, stage.world, leftAtM(entry)};
  }
  return target;
}

std::optional<StageBefore> stageBefore(const Collection& collection, const Stage& stage) {
  const Stage* before = stage.prev.empty() ? nullptr : findStage(collection, stage.prev);
  // A stage that names itself as its predecessor has none.
  if (!before || before->id == stage.id) return {};
  return StageBefore{.stage = before, .joined = before->end.gapM < 1, .gapM = before->end.gapM};
}

}  // namespace pv::collections
