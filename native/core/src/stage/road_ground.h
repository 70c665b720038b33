#pragma once
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "land_cover.h"
#include "pv/math/vector.h"

namespace pv {

class RoadHorizon;
class RoadRows;
class ValueNoise;
struct RibbonLook;
struct RouteLine;
struct SceneData;
struct TileMesh;

// The hills on both sides of an imported road, as far as its reach: square cells with heights at their
// corners, in blocks of 64 by 64. Beside the road they keep just below it, farther out they roll. look must
// outlive this.
class RoadGround {
 public:
  RoadGround(const RouteLine& line, const RibbonLook& look, const ValueNoise& noise);

  // Sinks the ground where it would lie on the asphalt: in tight bends its cells are wider than the road.
  void keepBelow(const RoadRows& rows);

  // Ground and far land become one: the horizon sinks below the ground, and the ground runs out into it.
  void join(RoadHorizon& horizon);

  void grow(const LandCover& cover, const RoadHorizon& horizon);  // once the heights are final

  struct Place {
    float height = 0, fromRoad = 0;
    Cover cover;
  };
  std::optional<Place> at(float x, float z) const;  // on the surface as it is drawn

  void addMeshes(SceneData& scene, const RoadHorizon& horizon) const;
  int blockCount() const { return static_cast<int>(blocks_.size()); }

 private:
  struct Corner {
    float fromRoad = -1;  // metres; below 0 there is no ground
    float height = 0;
    Cover cover;
  };
  struct Block {
    int x = 0, z = 0;         // in blocks
    std::vector<int> places;  // of the road, whose reach touches the block
    std::vector<Corner> corners;
  };

  template <typename Use>
  void forEachCorner(Block& block, Use use) const;  // use(corner, i, j)
  void findBlocks(const std::vector<float3>& road);
  void shape(Block& block, const std::vector<float3>& places, const ValueNoise& noise) const;
  void roughen(const ValueNoise& noise);
  const Corner* find(int i, int j) const;  // none where there is no ground
  float heightAbove(float3 point) const;   // of the ground; below 0 where it lies lower
  void sink(float3 point, float depth);
  float3 normalAt(int i, int j, const Corner& corner) const;
  float shareOfHorizon(const Corner& corner) const;
  TileMesh meshOf(const Block& block, const RoadHorizon& horizon) const;

  const RibbonLook& look_;
  std::vector<Block> blocks_;
  std::map<std::pair<int, int>, std::size_t> index_;
};

}  // namespace pv
