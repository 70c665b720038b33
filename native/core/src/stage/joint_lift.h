#pragma once
#include <cstdint>
#include <map>
#include <utility>
#include <vector>

#include "joint_area.h"

namespace pv::stage {

// A road near the joint, a point each metre, found by place. Points are in the road frame.
struct JointSampleGrid {
  std::vector<float2> samples;
  std::vector<float> along;  // metres from the joint
  std::map<std::pair<std::int32_t, std::int32_t>, std::vector<std::int32_t>> cells;
};
enum class RoadEnd { start, end };
JointSampleGrid buildSampleGrid(const RouteLine& road, RoadEnd at, float span);

// How far the ground at a point is lifted: all of the amplitude on the road at the joint, less along the ramp
// and beside the road.
float jointLift(const JointSampleGrid& grid, float amplitude, float ramp, float x, float z);

struct LiftCounts {
  std::int32_t rowsEarlier = 0, rowsLater = 0;  // plants and models
  std::int32_t vertices = 0;
};
// Closes the link's step: the end of the earlier stage and the start of the later one meet halfway.
LiftCounts liftJoint(JointSide& earlier, JointSide& later, StageLink& link);

}  // namespace pv::stage
