#pragma once
#include "pv/stage/scene.h"

namespace pv {

// Lakes, streams, falls and mist out of stage.pack; falls and mist last, as they are drawn over the others.
void readWater(SceneData& stage);

}  // namespace pv
