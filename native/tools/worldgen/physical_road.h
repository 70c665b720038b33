#pragma once
#include "pv/base/json.h"
#include "shared/pack_writer.h"
#include "worldgen/preset.h"

namespace worldgen {

// A road that is ridden more than once: there and back, or in laps.
struct Passes {
  Road ridden;          // the whole way, one pass after the other
  pv::Json traversals;  // the route document's "physical": which part of the road each pass rides
  pv::Json laps;        // their lines, for the finish; null when there are none
};
Passes outAndBack(const Road& road);
Passes inLaps(const Road& road, int laps);

// The ridden line ("path/centre").
void addPasses(const Preset& preset, const Passes& passes, tools::PackWriter& pack);

}  // namespace worldgen
