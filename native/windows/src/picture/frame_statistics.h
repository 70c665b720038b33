#pragma once
#include "picture/frame.h"
#include "pv/base/json.h"

namespace pvw {

// What the renderer drew in its last frame, for reports.
pv::Json frameStatistics(const DrawStats& stats);

// Draw calls of one pass; 0 when it did not run.
int drawsOf(const DrawStats& stats, std::string_view pass);
// Of the whole frame.
PassStats totalOf(const DrawStats& stats);

}  // namespace pvw
