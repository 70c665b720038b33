#include "pv/training/workout_blocks.h"

#include <algorithm>

#include "pv/base/text.h"
#include "pv/training/workout_text.h"

namespace pv {
namespace {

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

BlockKind singleKind(const WorkoutSteps& steps, std::size_t i) {
  const WorkoutStep& step = steps[i];
  if (step.free) return BlockKind::FreeRide;
  if (step.steady()) return BlockKind::Steady;
  if (i == 0 && step.startPower < step.endPower) return BlockKind::WarmUp;
  return i + 1 == steps.size() && step.endPower < step.startPower ? BlockKind::CoolDown : BlockKind::Ramp;
}

std::size_t intervalsAt(const WorkoutSteps& steps, std::size_t i) {
  const bool harderThanNext = i + 1 < steps.size() && steps[i].steady() && steps[i + 1].steady() &&
                              steps[i].startPower > steps[i + 1].startPower;
  return harderThanNext ? countPairs(steps, i, sameEffort) : 0;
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
    if (const std::size_t repeats = intervalsAt(steps, i); repeats >= 2) {
      const WorkoutStep& rest = steps[i + 1];
      blocks.push_back(
          blockFromStep(BlockKind::Intervals, step.seconds, step.startPower, rest.startPower, step));
      blocks.back().repeats = static_cast<std::int32_t>(repeats);
      blocks.back().offSeconds = rest.seconds;
      i += 2 * repeats;
      continue;
    }
    std::size_t run = 1;
    while (step.steady() && i + run < steps.size() && sameEffort(steps[i + run], step)) ++run;
    const bool free = step.free;
    blocks.push_back(blockFromStep(singleKind(steps, i), static_cast<double>(run) * step.seconds,
                                   free ? 0 : step.startPower, free ? 0 : step.endPower, step));
    i += run;
  }
  return blocks;
}

WorkoutSteps blockSteps(const WorkoutBlock& block) {
  WorkoutStep step = {.seconds = block.seconds,
                      .startPower = block.startPower,
                      .endPower = block.endPower,
                      .cadence = block.cadence,
                      .text = block.text};
  switch (block.kind) {
    case BlockKind::WarmUp:
    case BlockKind::Ramp:
    case BlockKind::CoolDown:
      return {step};
    case BlockKind::FreeRide:
      step.free = true;
      step.startPower = step.endPower = 0;
      return {step};
    case BlockKind::Steady:
      step.endPower = step.startPower;
      return {step};
    case BlockKind::Intervals:
      break;
  }
  step.endPower = step.startPower;
  WorkoutSteps steps;
  for (std::int32_t i = 0; i < std::max(1, block.repeats); ++i) {
    steps.push_back(step);
    step.text.reset();  // only the first effort has the cue
    if (block.offSeconds >= 1)
      steps.push_back(
          {.seconds = block.offSeconds, .startPower = block.endPower, .endPower = block.endPower});
  }
  return steps;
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
  return block.offSeconds >= 1 ? efforts + "  /  " + shortDurationText(block.offSeconds) + " at " + end
                               : efforts;
}

}  // namespace pv
