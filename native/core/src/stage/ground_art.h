#pragma once
#include "pv/stage/scene.h"

namespace pv {

struct StageBuildOptions;

// A ground map where the package has one that may be used, else the photograph over the far forest that the
// options ask for.
GroundArt readGroundArt(const Pack& pack, const Json& look, const StageBuildOptions& options,
                        std::vector<std::string>& notes);

}  // namespace pv
