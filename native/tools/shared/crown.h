#pragma once
#include <vector>

#include "shared/trees.h"

namespace trees {

// A piece of wood from the end of another one to its own. x right, y up, z towards the viewer, pixels from the foot.
struct Shoot {
  pv::float3 at;
  int from = -1;  // -1: the foot
  float radius = 0;
};

// What carries a tree's leaves. The shoots come in the order in which they grew: the stem first.
struct Crown {
  std::vector<Shoot> wood;
  std::size_t stem = 0;            // how many of them it has
  std::vector<pv::float3> sprays;  // where leaves stand together
  float spray = 0;                 // how far they reach
};
Crown growCrown(const Broadleaf& tree, tools::Random& random);

}  // namespace trees
