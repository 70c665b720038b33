#pragma once
#include <string>
#include <vector>

#include "pv/math/vector.h"

namespace worldgen {

// A tree's picture in several sizes, for painted views. Colours linear, premultiplied by their cover.
class Sprite {
 public:
  explicit Sprite(const std::string& species);
  float metresWide() const { return wide_; }
  float metresHigh() const { return high_; }
  // u and v from 0 to 1, v upwards from the foot; pixels is the height at which the tree is shown.
  pv::float4 at(float u, float v, float pixels) const;

 private:
  struct Level {
    int width, height;
    std::vector<pv::float4> pixels;
  };
  float wide_ = 1, high_ = 1;
  std::vector<Level> levels_;
};

}  // namespace worldgen
