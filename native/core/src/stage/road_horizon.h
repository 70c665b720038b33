#pragma once
#include <vector>

#include "land_cover.h"
#include "pv/math/vector.h"

namespace pv {

struct RibbonLook;
struct RouteLine;
struct SceneData;
struct TileMesh;
class ValueNoise;

// The land beyond the ground of an imported road: a coarse grid that follows the road's heights nearby and
// rises into ridges.
class RoadHorizon {
 public:
  RoadHorizon(const RouteLine& line, const LandCover& cover, const RibbonLook& look, const ValueNoise& noise);

  // Sinks the land until it passes well below a point of the ground.
  void keepBelow(float3 ground);

  void grow(const LandCover& cover);  // once the heights are final

  struct Place {
    float height = 0;
    float3 normal;
    Cover cover;
  };
  Place at(float x, float z) const;  // on the surface as it is drawn

  void addMeshes(SceneData& scene) const;
  int columns() const { return columns_; }
  int rows() const { return rows_; }

 private:
  struct Corner {
    float height = 0, fromRoad = 0;
    Cover cover;
  };
  // The cell that holds a point, by its first corner, and the point's shares of the cell.
  struct Cell {
    int row = 0, column = 0;
    float across = 0, down = 0;
  };
  Cell cellAt(float x, float z) const;
  const Corner& corner(int row, int column) const;  // the nearest one beyond the edges
  float3 normalAt(int row, int column) const;
  TileMesh blockFrom(int firstRow, int firstColumn) const;

  float reach_ = 0;  // of the ground beside the road
  float minX_ = 0, minZ_ = 0, cell_ = 0;
  int columns_ = 0, rows_ = 0;
  std::vector<Corner> corners_;
};

}  // namespace pv
