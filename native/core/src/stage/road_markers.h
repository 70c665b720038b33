#pragma once

namespace pv {

struct RibbonLook;
struct SceneData;

// Posts on both sides of the road, every 100 m, in the colour of the slope there; taller ones at each
// kilometre. Answers how many there are.
int addRoadMarkers(SceneData& scene, const RibbonLook& look);

}  // namespace pv
