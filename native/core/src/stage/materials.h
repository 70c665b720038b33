#pragma once
#include "pv/stage/scene.h"

namespace pv {

enum class Cobbles { none, present };

// What land, road and verge are made of by the stage's look. Without cobbles theirs stay at their defaults.
SurfaceMaterials readMaterials(const Json& look, Cobbles cobbles);

// The sky picture that a look names.
std::optional<std::string> skyPanorama(const Json& look);

}  // namespace pv
