#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "pv/tours/stage_result.h"
#include "pv/tours/stage_tracker.h"

namespace pv::tours {

// For the first riders over a summit; empty when the category gives none.
std::span<const int> mountainPoints(std::string_view category);

// Places, times and points from the finishing times, in seconds; none: did not finish. Ids and times in the
// order of the tracker's field.
StageResult scoreStage(const StageTracker& tracker, const std::vector<std::string>& riderIds,
                       const Times& finishTimes);

}  // namespace pv::tours
