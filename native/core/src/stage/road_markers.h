#pragma once
#include <vector>

#include "road_sides.h"

namespace pv {

struct SceneData;

// Posts beside the road, every 100 m, in the colour of the slope there; taller ones at each kilometre.
// Answers how many there are.
int addRoadMarkers(SceneData& scene, const RoadRows& rows, const std::vector<RoadSection>& sections,
                   const RibbonLook& look);

}  // namespace pv
