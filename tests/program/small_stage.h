#pragma once
#include <memory>

#include "pv/stage/scene.h"

namespace support {

struct SmallStageOptions {
  bool importedRoad = true;  // own colours, no photographs
  pv::float3 origin;         // the stage is built around it
  float hills = 0;           // height in metres; 0: a plane
  float halfSize = 400;      // of the land
};

// A straight road along x on a square of land, with a box beside it at (30, 8) and a row of cards at z -12.
// Made in code, so that what it looks like is known.
std::shared_ptr<pv::SceneData> smallStage(const SmallStageOptions& options = {});

}  // namespace support
