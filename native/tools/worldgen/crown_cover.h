#pragma once
#include <vector>

#include "worldgen/plan.h"
#include "worldgen/raster.h"

namespace worldgen {

// How much the crowns of all planted trees hide of the sky. Grass keeps away from their shade, and shaders light the
// ground by it.
class CrownCover {
 public:
  CrownCover(const Road& road, const std::vector<PlanRow>& trees);

  float at(double x, double z) const;  // 0 under the open sky, 1 below closed crowns
  void write(double shift, tools::PackWriter& pack) const;

 private:
  Raster raster_;
  std::vector<float> open_, height_;
};

}  // namespace worldgen
