/*
 * Converts a flat list of workout steps into larger blocks for editing, and blocks back into
 * steps. blocksFromSteps walks the list once, trying at each position for repeated effort and
 * recovery pairs first, then for a run of equal steady steps, and otherwise taking one step. Each
 * block keeps a copy of the steps it came from, and blockSteps starts from that copy, so cadences
 * and cues the block itself can't show survive an edit. Changes to the grouping therefore have to
 * be matched in plainSteps or intervalSteps.
 */
#include "pv/training/workout_blocks.h"

#include <algorithm>
#include <cmath>

#include "pv/training/workout_text.h"

namespace pv {
namespace {

// Cadence and cue don't count, so steps that differ only in those still share a block. A free step
// matches nothing, not even itself.
bool sameEffort(const WorkoutStep& a, const WorkoutStep& b) {
  return !a.free && !b.free && a.seconds == b.seconds && a.startPower == b.startPower &&
         a.endPower == b.endPower;
}

// Of one step, or of the steps that step begins.
WorkoutBlock blockFromStep(BlockKind kind, double seconds, double startPower, double endPower,
                           const WorkoutStep& step) {
  return {.kind = kind,
          .seconds = seconds,
          .startPower = startPower,
          .endPower = endPower,
          .cadence = step.cadence,
          .text = step.text};
}

WorkoutSteps slice(const WorkoutSteps& steps, std::size_t first, std::size_t count) {
  const auto begin = steps.begin() + static_cast<std::ptrdiff_t>(first);
  return {begin, begin + static_cast<std::ptrdiff_t>(count)};
}

// Position decides the name of a slope: rising as the first step is a warm-up, falling as the last
// is a cool-down, and other slopes are ramps. The steps built from these three kinds are the same.
BlockKind singleKind(const WorkoutSteps& steps, std::size_t i) {
  const WorkoutStep& step = steps[i];
  if (step.free) return BlockKind::FreeRide;
  if (step.steady()) return BlockKind::Steady;
  if (i == 0 && step.startPower < step.endPower) return BlockKind::WarmUp;
  return i + 1 == steps.size() && step.endPower < step.startPower ? BlockKind::CoolDown : BlockKind::Ramp;
}

std::size_t intervalsAt(const WorkoutSteps& steps, std::size_t i) {
  // The effort has to be the harder one, so a set doesn't start on a recovery. Powers of 0.5, 1.1,
  // 0.5, 1.1, 0.5 give a steady block and then two repeats.
  const bool harderThanNext = i + 1 < steps.size() && steps[i].steady() && steps[i + 1].steady() &&
                              steps[i].startPower > steps[i + 1].startPower;
  return harderThanNext ? countPairs(steps, i, sameEffort) : 0;
}

// Of one step, or of a run of equal ones, which grows and shrinks at its end.
WorkoutSteps plainSteps(const WorkoutBlock& block) {
  WorkoutSteps steps = block.steps;
  // A block that wasn't made from steps starts from one step of its whole length.
  if (steps.empty()) steps.push_back({.seconds = block.seconds, .cadence = block.cadence});
  const double each = steps.front().seconds, count = static_cast<double>(steps.size());
  // Three steps of 300 s cut to 700 s stay three, the last with 100 s. Stretched to 1000 s they
  // are still three, the last with 400 s, because the clamp adds no steps.
  if (block.seconds != count * each) {
    steps.resize(static_cast<std::size_t>(std::clamp(std::ceil(block.seconds / each), 1.0, count)));
    steps.back().seconds = block.seconds - static_cast<double>(steps.size() - 1) * each;
  }
  // Steps of a run may have different cadences. They are overwritten only when the block's cadence
  // no longer matches the first step's.
  const bool newCadence = block.cadence != steps.front().cadence;
  for (WorkoutStep& step : steps) {
    if (newCadence) step.cadence = block.cadence;
    step.free = block.kind == BlockKind::FreeRide;
    // The block shows 0 for a free step, so the step keeps its own stored powers instead of taking
    // that 0.
    if (step.free) continue;
    step.startPower = block.startPower;
    step.endPower = block.kind == BlockKind::Steady ? block.startPower : block.endPower;
  }
  steps.front().text = block.text;
  return steps;
}

// An effort or a recovery as it was opened. A new one has the first one's cadence, and no cue.
WorkoutStep openedStep(const WorkoutBlock& block, std::size_t index) {
  if (index < block.steps.size()) return block.steps[index];
  WorkoutStep step;
  if (!block.steps.empty()) step.cadence = block.steps[index % 2].cadence;
  return step;
}

WorkoutSteps intervalSteps(const WorkoutBlock& block) {
  const bool newCadence = block.cadence != openedStep(block, 0).cadence;
  WorkoutSteps steps;
  // The returned reference lasts only until the next call, since emplace_back may move the steps.
  const auto add = [&](std::size_t index, double seconds, double power) -> WorkoutStep& {
    WorkoutStep& step = steps.emplace_back(openedStep(block, index));
    step.seconds = seconds;
    step.startPower = step.endPower = power;
    return step;
  };
  const auto repeats = static_cast<std::size_t>(std::max(1, block.repeats));
  for (std::size_t i = 0; i < repeats; ++i) {
    // Efforts take the even indexes and recoveries the odd ones, even when recoveries are left
    // out, so each repeat finds the step it was opened from.
    WorkoutStep& effort = add(2 * i, block.seconds, block.startPower);
    if (newCadence) effort.cadence = block.cadence;
    if (i == 0) effort.text = block.text;
    if (block.offSeconds >= 1) add(2 * i + 1, block.offSeconds, block.endPower);
  }
  return steps;
}

}  // namespace

std::string blockKindName(BlockKind kind) {
  switch (kind) {
    case BlockKind::WarmUp:
      return "Warm-up";
    case BlockKind::Steady:
      return "Steady";
    case BlockKind::Intervals:
      return "Intervals";
    case BlockKind::Ramp:
      return "Ramp";
    case BlockKind::CoolDown:
      return "Cool-down";
    case BlockKind::FreeRide:
      return "Free ride";
  }
  return "";
}

WorkoutBlock defaultBlock(BlockKind kind) {
  switch (kind) {
    case BlockKind::WarmUp:
      return {.kind = kind, .startPower = 0.45, .endPower = 0.75};
    case BlockKind::Intervals:
      // Makes eight steps of 240 s, 32 minutes in all.
      return {
          .kind = kind, .seconds = 240, .startPower = 1.1, .endPower = 0.5, .repeats = 4, .offSeconds = 240};
    case BlockKind::Ramp:
      return {.kind = kind, .seconds = 300, .endPower = 1};
    case BlockKind::CoolDown:
      return {.kind = kind, .seconds = 480, .startPower = 0.6, .endPower = 0.4};
    case BlockKind::FreeRide:
      return {.kind = kind, .startPower = 0, .endPower = 0};
    case BlockKind::Steady:
      break;
  }
  return {.kind = kind};
}

std::vector<WorkoutBlock> blocksFromSteps(const WorkoutSteps& steps) {
  std::vector<WorkoutBlock> blocks;
  for (std::size_t i = 0; i < steps.size();) {
    const WorkoutStep& step = steps[i];
    // One pair isn't a set. Three efforts with two recoveries between them become two repeats, and
    // the last effort gets a block of its own.
    if (const std::size_t repeats = intervalsAt(steps, i); repeats >= 2) {
      const WorkoutStep& rest = steps[i + 1];
      blocks.push_back(
          blockFromStep(BlockKind::Intervals, step.seconds, step.startPower, rest.startPower, step));
      blocks.back().repeats = static_cast<std::int32_t>(repeats);
      blocks.back().offSeconds = rest.seconds;
      blocks.back().steps = slice(steps, i, 2 * repeats);
      i += 2 * repeats;
      continue;
    }
    // Only steady steps are merged: two equal ramps in a row climb twice, and one longer ramp
    // would climb once.
    std::size_t run = 1;
    while (step.steady() && i + run < steps.size() && sameEffort(steps[i + run], step)) ++run;
    const bool free = step.free;
    blocks.push_back(blockFromStep(singleKind(steps, i), static_cast<double>(run) * step.seconds,
                                   free ? 0 : step.startPower, free ? 0 : step.endPower, step));
    blocks.back().steps = slice(steps, i, run);
    i += run;
  }
  return blocks;
}

WorkoutSteps blockSteps(const WorkoutBlock& block) {
  return block.kind == BlockKind::Intervals ? intervalSteps(block) : plainSteps(block);
}

WorkoutSteps stepsFromBlocks(const std::vector<WorkoutBlock>& blocks) {
  WorkoutSteps all;
  for (const WorkoutBlock& block : blocks) {
    const WorkoutSteps steps = blockSteps(block);
    all.insert(all.end(), steps.begin(), steps.end());
  }
  return all;
}

std::string blockSummary(const WorkoutBlock& block, std::optional<double> ftp) {
  const std::string duration = shortDurationText(block.seconds), start = targetText(ftp, block.startPower),
                    end = targetText(ftp, block.endPower);
  switch (block.kind) {
    case BlockKind::WarmUp:
    case BlockKind::Ramp:
    case BlockKind::CoolDown:
      return duration + ", " + start + " to " + end;
    case BlockKind::Steady:
      return duration + " at " + start;
    case BlockKind::FreeRide:
      return duration + ", no target";
    case BlockKind::Intervals:
      break;
  }
  const std::string efforts = std::to_string(block.repeats) + " × " + duration + " at " + start;
  // The same limit as in intervalSteps, so a recovery is mentioned only when one is also written.
  return block.offSeconds >= 1 ? efforts + "  /  " + shortDurationText(block.offSeconds) + " at " + end
                               : efforts;
}

}  // namespace pv
