#pragma once
#include <string>

#include "worldgen/land.h"

namespace worldgen {

// "heightfield.jpg", the land from above; and, when there is such a picture, "card.jpg" and "card-small.jpg", the view
// that invites to the road.
void makePictures(const Preset& preset, const Land& land, const std::string& card, const std::string& folder);

}  // namespace worldgen
