#pragma once

namespace pv {

class LandCover;
class RoadGround;
class RoadHorizon;
class ValueNoise;
struct RouteLine;
struct SceneData;

// Woods and hedges of an imported road, as its riders see them: where a wood ends the land stands up as high as its
// trees, in rows one behind the other, and so it does along the borders of fields. Their outlines come from a picture
// (upright_pictures.h).
void addWoodRows(SceneData& scene, const RouteLine& road, const RoadGround& ground,
                 const RoadHorizon& horizon, const LandCover& cover, const ValueNoise& noise);

}  // namespace pv
