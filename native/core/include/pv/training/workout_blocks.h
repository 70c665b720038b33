#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "pv/training/workout.h"

// A workout as its editor shows it: in the parts that a rider thinks in.
namespace pv {

enum class BlockKind : std::int32_t { WarmUp, Steady, Intervals, Ramp, CoolDown, FreeRide };

// What the editor shows of the steps that the block stands for, and lets the rider change. Everything else in
// these steps stays as it was.
struct WorkoutBlock {
  BlockKind kind = BlockKind::Steady;
  double seconds = 600;  // of intervals: one effort
  double startPower = 0.7;
  double endPower = 0.7;  // of intervals: the recoveries' power
  std::int32_t repeats = 1;
  double offSeconds = 0;                     // one recovery
  std::optional<std::int32_t> cadence = {};  // of the efforts
  std::optional<std::string> text = {};      // of the first step
  WorkoutSteps steps = {};                   // as they were opened; none in a new block

  bool operator==(const WorkoutBlock&) const = default;
};

std::string blockKindName(BlockKind kind);
WorkoutBlock defaultBlock(BlockKind kind);  // what the editor adds

std::vector<WorkoutBlock> blocksFromSteps(const WorkoutSteps& steps);
WorkoutSteps blockSteps(const WorkoutBlock& block);  // of an unchanged block: the same steps again
WorkoutSteps stepsFromBlocks(const std::vector<WorkoutBlock>& blocks);

std::string blockSummary(const WorkoutBlock& block, std::optional<double> ftp);

}  // namespace pv
