#pragma once
#include <vector>

#include "joint_zone.h"

namespace pv::stage {

// The steps in the ground where one stage's land gives way to the other's, in metres, smallest first.
std::vector<float> seamHeights(const ZoneMap& map);

// Pulls both lands towards their mean near the seam, the heights of the map too. Answers how many vertices
// were moved.
int featherSeam(ZoneMap& map, JointSide& earlier, JointSide& later, StageLink& link);

// Marks the cells on both sides of the seam where the lands are about level. Both are drawn there, so that nobody
// looks through between them; a curtain closes higher steps.
void markSeam(ZoneMap& map);
inline constexpr float levelM = 0.05f;

}  // namespace pv::stage
