#pragma once
#include <vector>

#include "pv/stage/gates.h"

namespace pv {

struct SceneData;

// Lets birds circle above the long climbs and flocks cross the road. The same road always has the same birds.
void buildBirds(SceneData& scene, const std::vector<RoadClimb>& climbs);

// Where the birds' vertices are at a time in seconds: 24 floats a bird, in package coordinates, for the mesh
// that buildBirds made. positions is kept between frames.
void birdPositions(const SceneData& scene, double time, std::vector<float>& positions);

}  // namespace pv
