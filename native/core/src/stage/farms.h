#pragma once

namespace pv {

class RoadGround;
class RoadRows;
class ValueNoise;
struct RouteLine;
struct SceneData;

// What people left on the meadows beside an imported road: bales of hay, farms, and here and there a village with its
// church.
void addFarms(SceneData& scene, const RouteLine& road, const RoadRows& rows, const RoadGround& ground,
              const ValueNoise& noise);

}  // namespace pv
