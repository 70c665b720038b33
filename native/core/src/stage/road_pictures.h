#pragma once
#include "pv/base/image.h"

namespace pv {

struct RibbonLook;

// The surfaces of an imported road, made in code. They repeat.
RgbaImage paintAsphalt(const RibbonLook& look);  // 8 m
RgbaImage paintGrass();                          // 4.5 m of meadow, a factor on the land's colours

// 8 m of a rock face: layers of 0.5 to 2 m with cracks across.
struct RockPictures {
  RgbaImage colour, normals;
};
RockPictures paintRock();

}  // namespace pv
