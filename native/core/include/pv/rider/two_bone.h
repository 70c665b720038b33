#pragma once
#include "pv/math/vector.h"

namespace pv {

// Where knee or elbow goes when a limb of two bones reaches from root to target; pole says to which side it
// bends. Out of reach, the limb stays bent by a hair and points at the target.
float3 solveTwoBone(float3 root, float3 target, float l1, float l2, float3 pole);

}  // namespace pv
