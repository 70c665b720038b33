#pragma once
#include "pv/stage/uniforms.h"

namespace pv {

struct SceneData;

// The light of a stage: what its look says, ready for the shaders. Members that belong to a frame stay at their
// defaults; the renderer fills them.
struct SceneLighting {
  FrameUniforms frame;
  float shadowRadius = 110;  // metres around the rider that the sun's shadow map covers
  float cardShadowMinY = 0;  // cards cast shadows while the sun's height is above this
  float cardShadowGaps = 0;  // share of a crown that lets light through
  bool cardShadows = false;
};

SceneLighting buildSceneLighting(const SceneData& stage, int shadowMapSize);

}  // namespace pv
