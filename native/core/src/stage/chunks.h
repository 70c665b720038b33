#pragma once
#include "pv/stage/scene.h"

namespace pv {

// Land and road out of stage.pack, in the order of the package's lists.
void readChunks(SceneData& stage);

}  // namespace pv
