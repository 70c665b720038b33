#pragma once
#include <vector>

#include "road_sides.h"

namespace pv {

struct SceneData;

// Tall grass beside an imported road: rows across the verge and the first metres of the land, which one looks through
// from the saddle. They are the land's own mesh; their outlines come from a picture (upright_pictures.h).
void addGrassRows(SceneData& scene, const RoadRows& rows, const std::vector<RoadSection>& sections,
                  const RoadGround& ground, const RibbonLook& look);

}  // namespace pv
