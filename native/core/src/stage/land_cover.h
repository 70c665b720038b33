#pragma once
#include "pv/math/vector.h"
#include "pv/stage/mesh_builder.h"

namespace pv {

struct RibbonLook;
struct RouteLine;
class ValueNoise;

// What grows at a corner of an imported road's land.
struct Cover {
  float3 colour;                          // of open ground
  float wood = 0, fields = 0, stone = 0;  // shares, 0 to 1; the shader lays them out
  float trees = 0;                        // their height at this very corner

  VertexColour splat(float verge = 0) const;  // verge: 1 beside the asphalt
};
Cover operator+(const Cover& a, const Cover& b);
Cover operator*(const Cover& a, float share);

// Fields lie low and level, woods on the slopes above them; then come heath, stone and snow, each as high as it does
// on that latitude.
class LandCover {
 public:
  LandCover(const RouteLine& road, float latitude, const RibbonLook& look, const ValueNoise& noise);

  struct Place {
    float3 point;
    float fromRoad = 0;  // metres
    float level = 1;     // 1 on level ground, 0 on a wall
  };
  Cover at(const Place& place) const;
  float conifers(float3 point) const;       // their share among the trees there
  float relief() const { return relief_; }  // 0 to 1: how high the mountains around the road are

 private:
  const RibbonLook& look_;
  const ValueNoise& noise_;
  float valley_ = 0, treeLine_ = 0, relief_ = 0;
};

}  // namespace pv
