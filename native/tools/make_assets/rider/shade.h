#pragma once
#include <vector>

#include "make_assets/rider/loft.h"

namespace rider {

// The soft shade in armpits, under the chin and between the thighs, which nothing else in the program draws.
class Shade {
 public:
  Shade();
  // 0 dark to 1 open, for a point on a surface.
  float openness(pv::float3 place, pv::float3 normal) const;

 private:
  struct Cone {
    pv::float3 from, to;
    float fromRadius, toRadius;
  };
  float distance(pv::float3 place) const;
  std::vector<Cone> cones_;
};

}  // namespace rider
