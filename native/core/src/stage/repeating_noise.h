#pragma once
#include <cmath>
#include <vector>

#include "pv/math/vector.h"

namespace pv {

// 0 to 1, the same for the same two numbers.
float chance(int a, int b);

// Smooth noise that repeats after a whole number of cells, over a width and a height of 1.
float repeatingNoise(float2 at, int wide, int high);

// The same along one row, for pictures: what the row has in common is worked out once.
class NoiseRow {
 public:
  NoiseRow(float y, int wide, int high);
  float at(float x) const {
    const auto wide = static_cast<int>(corners_.size()) - 1;
    x *= static_cast<float>(wide);
    const float left = std::floor(x);
    int i = static_cast<int>(left) % wide;
    if (i < 0) i += wide;
    const float* corner = corners_.data() + i;
    return mix(corner[0], corner[1], smoothstep01(x - left));
  }

 private:
  std::vector<float> corners_;  // the first once more at the end
};

}  // namespace pv
