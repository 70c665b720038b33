#pragma once
#include <vector>

#include "road_sides.h"

namespace pv {

struct SceneData;

// What carries the road: verges and banks on both sides, and bridges where another road goes through below.
void addRoadWorks(SceneData& scene, const RoadRows& rows, const std::vector<RoadSection>& sections,
                  const RoadGround& ground, const RibbonLook& look);

// A place on the bank between a row's verge and the land below: share is 0 at its top and 1 at its foot. The bank is
// drawn in straight steps.
inline constexpr int bankSteps = 4;
struct OnBank {
  float3 point, normal;
};
OnBank onBank(const RoadPlace& place, const RoadSection& section, std::size_t side, float share,
              const RibbonLook& look);

}  // namespace pv
