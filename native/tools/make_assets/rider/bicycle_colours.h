#pragma once
#include "make_assets/rider/piece.h"

namespace rider {

// The colours of the bicycle's picture, one below the other at its left. Light paint takes the colour that a rider
// chooses; black, metal and carbon keep theirs.
enum Swatch { paint, bottle, metal, rim, black, darkMetal, tape, tyre };
constexpr int swatchCount = 8;
constexpr float swatchWidth = .10f;

// From below (dark) to above (light) in a row.
inline pv::float2 swatchPoint(int swatch, float up) {
  return {swatchWidth * (0.5f + 0.36f * up), (static_cast<float>(swatch) + 0.5f) / swatchCount};
}

// Beside them lie the parts that carry a name.
constexpr Chart downTubeChart = {.14f, .01f, .52f, .99f}, rimChart = {.56f, .01f, .98f, .99f};

}  // namespace rider
