#pragma once
#include <vector>

namespace pv {

struct SceneData;

// Where a climb lies on the built road, in line distances.
struct RoadClimb {
  float start = 0;
  float summit = 0;
};

struct GateOptions {
  float startDistance = 0;
  bool withStart = false;   // the start house with its ramp, at startDistance
  bool withFinish = false;  // the gate at the end; a world with a finish venue has none
  std::vector<RoadClimb> climbs;
};

// Puts up what stands along the road when a ride begins, in place of what stood there before: at most three
// meshes of the stage's gateMeshes.
void buildGates(SceneData& scene, const GateOptions& options);

}  // namespace pv
