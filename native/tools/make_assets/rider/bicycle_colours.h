#pragma once
#include "pv/math/vector.h"

namespace rider {

// The rows of the bicycle's picture. Light paint takes the colour that a rider chooses; black, metal and
// carbon keep theirs.
enum Swatch { paint, bottle, metal, rim, black, darkMetal };
constexpr int swatchCount = 6;

// From below (dark) to above (light) in a row.
inline pv::float2 swatchPoint(int swatch, float up) {
  return {0.5f + 0.42f * up, (static_cast<float>(swatch) + 0.5f) / swatchCount};
}

}  // namespace rider
