#pragma once
#include <string>

#include "shared/painter.h"
#include "worldgen/land.h"
#include "worldgen/plan.h"

namespace worldgen {

// Where a picture of the land is taken from.
struct ViewPoint {
  double x = 0, y = 0, z = 0;
  double turn = 0;   // clockwise from north, radians
  double pitch = 0;  // upwards, radians
};
ViewPoint viewFromRoad(const Preset& preset, const Land& land);

// The land as somebody would paint it who stands there: hills, woods, water, road and sky.
tools::Painter paintView(const Land& land, const std::vector<PlanRow>& trees,
                         const std::vector<std::string>& names, const ViewPoint& from, int width, int height);

}  // namespace worldgen
