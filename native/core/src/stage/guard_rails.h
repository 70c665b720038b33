#pragma once
#include <vector>

#include "road_sides.h"

namespace pv {

struct SceneData;

// Steel rails beside an imported road, wherever its bank falls off.
void addGuardRails(SceneData& scene, const RoadRows& rows, const std::vector<RoadSection>& sections,
                   const RibbonLook& look);

}  // namespace pv
