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

// What grows on an imported road's land: woods with bushes at their edge, hedges between fields, single trees and rows
// of them beside the road. Each is one of the pictures of trees that all worlds share. From far away a whole grove is
// one picture.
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
void plantTrees(SceneData& scene, Files& files, const TreeLand& land);

}  // namespace pv
