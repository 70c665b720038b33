#pragma once
#include "pv/stage/scene.h"

// What stands on the land as flat pictures. Each adds batches, counters and the names of missing cards to the
// stage; a package without the plan adds nothing.
namespace pv {

class Files;

void plantForest(SceneData& stage, Files& files);
void plantMeadow(SceneData& stage, Files& files);
void placeScenery(SceneData& stage, Files& files);  // with its far bands

}  // namespace pv
