#pragma once
#include "pv/base/image.h"

namespace pv {

// What the land of imported roads is covered with, as pictures of numbers that repeat. Shaders mix them by the shares
// that each corner of the land has of woods, fields and stone.

// 8 km. Red: which share of the land must be wooded before a place is. Green: how far the border of the field is, 255
// at 60 m. Blue: what grows on the field. Alpha: the same as red, for stone.
RgbaImage paintCover();
float woodRank(float x, float z);  // its red, at a place in metres

// Land was shared out in blocks, and each of them in strips one way or the other.
struct Field {
  float toBorder = 0;  // metres
  float kind = 0;      // 0 to 1, by chance; no two neighbours have the same
};
Field fieldAt(float x, float z);  // its green and blue

// 250 m. Red: the crowns of a wood from above. Green: how lush a meadow is.
RgbaImage paintCrowns();

}  // namespace pv
