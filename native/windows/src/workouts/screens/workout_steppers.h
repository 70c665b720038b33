#pragma once
#include "pv/training/workout_blocks.h"
#include "ui/ui_impl.h"

namespace pvw {

inline constexpr double longestBlockS = 4 * 3600, leastBlockS = 5;

// One step down or up; the longer, the coarser.
double steppedDuration(double seconds, int direction, double least = leastBlockS);

// The rows with which a block of a workout is changed, one below the other from y on. Answers the y below them.
float blockSteppers(Ui::Impl& impl, pv::WorkoutBlock& block, double ftp, float x, float y, float width);

}  // namespace pvw
