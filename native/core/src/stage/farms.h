#pragma once

namespace pv {

class RoadGround;
class ValueNoise;
struct RouteLine;
struct SceneData;

// What farmers leave on the meadows beside an imported road: bales of hay, and here and there a barn.
void addFarms(SceneData& scene, const RouteLine& road, const RoadGround& ground, const ValueNoise& noise);

}  // namespace pv
