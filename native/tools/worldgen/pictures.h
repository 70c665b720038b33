#pragma once
#include <string>

#include "worldgen/land.h"
#include "worldgen/plan.h"

namespace worldgen {

// "card.jpg" and "card-small.jpg", the view that invites to the road, and "heightfield.jpg", the land from
// above.
void makePictures(const Preset& preset, const Land& land, const Plan& trees, const std::string& folder);

}  // namespace worldgen
