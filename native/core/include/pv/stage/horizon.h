#pragma once
#include <cstddef>
#include <vector>

#include "pv/stage/scene.h"

namespace pv::stage {

// How high the land is at least, in squares. Package coordinates. Worked out once a world, then only read.
class LandFloor {
 public:
  void add(const TileMesh& land);
  void finish();                     // after the last of them
  float at(float x, float z) const;  // very low where there is no land

 private:
  static constexpr float cellM = 32;
  static constexpr int mostCells = 1024;  // a side
  std::vector<TileMesh> land_;
  std::vector<float> floor_;
  float x0_ = 0, z0_ = 0;
  int columns_ = 0, rows_ = 0;
};

// What hills hide from one place: all that lies behind them and reaches no higher than the line of sight over them.
// Errs towards what is seen.
class Horizon {
 public:
  void look(const LandFloor& land, float3 eye);
  bool hides(float3 min, float3 max) const;  // a box

 private:
  static constexpr int directions = 256, rings = 48;
  float3 eye_;
  std::vector<float> slopes_;  // of the sight over all land up to a ring, by direction
};

}  // namespace pv::stage
