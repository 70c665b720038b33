#pragma once
#include "pv/stage/scene.h"

namespace pv {

class Files;

// Undergrowth, plants and rocks that stand as models.
void placeModels(SceneData& stage, Files& files);

}  // namespace pv
