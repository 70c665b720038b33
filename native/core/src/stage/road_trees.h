#pragma once
#include <vector>

namespace pv {

class Files;
class LandCover;
class RoadGround;
class RoadHorizon;
class RoadRows;
class ValueNoise;
struct RibbonLook;
struct RoadSection;
struct RouteLine;
struct SceneData;

// What plants need to know of an imported road and its land.
struct TreeLand {
  const RouteLine& road;
  const RoadGround& ground;
  const RoadHorizon& horizon;
  const LandCover& cover;
  const ValueNoise& noise;
  const RoadRows& rows;
  const std::vector<RoadSection>& sections;
  const RibbonLook& look;
};
// Woods with bushes at their edge, hedges between fields, single trees and rows of them beside the road, what holds on to
// banks, and fences. From far away a whole grove is one picture. Notes it when there are no pictures.
void plantTrees(SceneData& scene, Files& files, const TreeLand& land);

}  // namespace pv
