#pragma once
#include <vector>

#include "road_sides.h"

namespace pv {

struct SceneData;

// What carries the road: verges and banks on both sides, and bridges where another road goes through below.
void addRoadWorks(SceneData& scene, const RoadRows& rows, const std::vector<RoadSection>& sections,
                  const RoadGround& ground, const RibbonLook& look);

}  // namespace pv
