#pragma once
#include "joint_zone.h"

namespace pv::stage {

// What of a stage is drawn beside the other one: what lies in the zone, and what the other has no land for.
KeepSets buildKeepSets(const Zone& zone, const JointSide& stage, const JointSide& other);
Json keepSummary(const KeepSets& keep);

// Lets the later road begin with the very points in which the earlier one ends, where they are the same but for
// rounding: else the ground shines through between them.
void weldRoads(const SceneData& earlier, SceneData& later);

// The gap on the outer side of a corner between the two roads.
struct Corner {
  std::optional<double> degrees;  // none without the roads' meshes
  std::optional<JointMesh> wedge;
  double areaM2 = 0;
};
Corner buildWedge(const SceneData& earlier, const SceneData& later, const StageLink& link);

// Upright strips where the ground that is seen changes from one stage to the other at another height.
enum class Ridden { earlier, later };
struct Curtain {
  std::optional<JointMesh> mesh;
  int edges = 0;
  float tallestM = 0;
};
Curtain buildCurtain(const ZoneMap& map, float3 origin, Ridden ridden);

}  // namespace pv::stage
