#pragma once
#include <array>

#include "worldgen/land.h"

namespace worldgen {

// What grows or lies on the ground: the shares of grass, rock, dirt and scree, and the colour (linear) that
// the place should have when it is seen from far away.
struct Cover {
  std::array<float, 4> shares = {};
  pv::float3 colour;
};

// steepness is the rise a metre; wood as Land::wood answers it.
Cover coverAt(const Land& land, double x, double z, const Ground& ground, float steepness, float wood);

// What a vertex must hold so that the ground's shader shows that colour.
pv::float3 vertexColour(const Cover& cover);

}  // namespace worldgen
