#pragma once
#include "pv/stage/scene.h"

namespace pv {

class Files;

void readWildlife(SceneData& stage, Files& files);

// Where trees shade the road; empty when the package doesn't say.
ForestField readForestField(const Pack& pack, std::vector<std::string>& notes);

}  // namespace pv
