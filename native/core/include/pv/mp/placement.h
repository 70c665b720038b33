#pragma once
#include <cstddef>
#include <cstdint>
#include <vector>

#include "pv/math/matrix.h"
#include "pv/mp/rider.h"

namespace pv {
struct RoadTraversals;
struct RouteLine;
}  // namespace pv

namespace pv::mp {

// Where one other rider stands in this frame, and how finely it is drawn.
struct RiderPlacement {
  float4x4 world;            // of a model that faces +x
  std::int32_t meshLod = 0;  // 0 finest, 2 coarsest
  std::int32_t poseLod = 0;  // 0 nearer than 20 m, 1 nearer than 70 m
  float phase = 0;
  bool synthetic = false;
  float gap = 0;  // metres ahead of the user
};

// The road as the users of this file need it; traversals only where the road is ridden more than once.
struct Course {
  const RouteLine& route;
  const RoadTraversals* traversals = nullptr;
};

// How far apart two places of the route are. Riders who pass each other on different laps are close.
float courseGap(const Course& course, float a, float b);

// Keeps the 40 nearest riders within 500 m and places them: one placement for each that stays in the list.
// fallbackHeading where the road has no direction of its own.
void placeRiders(const Course& course, float userDistance, std::vector<Rider>& riders,
                 std::vector<RiderPlacement>& placements, std::int32_t lodBias, float3 fallbackHeading);
inline constexpr std::size_t mostPlacedRiders = 40;

}  // namespace pv::mp
