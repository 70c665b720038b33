#include <algorithm>

#include "make_assets/rider/piece.h"

namespace rider {

std::vector<Hold> holdAll(const Surface& surface, int joint) {
  return std::vector<Hold>(surface.positions.size(), {joint, joint});
}

std::vector<Hold> holdsAlong(const Surface& surface, const std::vector<int>& joints) {
  constexpr float reach = 0.06f;
  std::vector<Hold> holds;
  for (const Surface::Row& row : surface.rows) {
    Hold hold = {joints[0], joints[0]};
    for (std::size_t i = 1; i < joints.size(); ++i) {
      const pv::float3 here = placeOf(joints[i]), before = placeOf(joints[i - 1]);
      pv::float3 way = pv::normalize(here - before);
      if (i + 1 < joints.size()) way = pv::normalize(way + pv::normalize(placeOf(joints[i + 1]) - here));
      pv::float3 centre = row.centre;
      if (surface.mirrored != (here.z < 0)) centre.z = -centre.z;
      const float share = pv::smoothstep01((pv::dot(centre - here, way) + reach) / (2 * reach));
      if (share <= 0) break;
      hold = {.first = joints[i - 1], .second = joints[i], .share = share};
    }
    holds.insert(holds.end(), surface.columns(), hold);
  }
  return holds;
}

void yieldToThighs(const Surface& surface, std::vector<Hold>& holds) {
  for (std::size_t i = 0; i < holds.size(); ++i) {
    const pv::float3 p = surface.positions[i];
    const int thigh = p.z < 0 ? thighL : thighR, calf = p.z < 0 ? calfL : calfR;
    const pv::float3 hip = placeOf(thigh), down = pv::normalize(placeOf(calf) - hip);
    const float along = pv::dot(p - hip, down), aside = std::fabs(p.z);
    const float above = pv::dot(p - hip, pv::float3{.77f, .64f, 0}) - .5f * std::max(along, 0.0f);
    const float share =
        pv::smoothstep01((along + .07f) / .19f) * (1 - pv::smoothstep01((above - .03f) / .12f)) *
        pv::mix(pv::smoothstep01((aside - .01f) / .07f), 1.0f, pv::smoothstep01((along - .05f) / .1f));
    Hold& hold = holds[i];
    if (hold.first == thigh) {
      hold.third = pelvis, hold.thirdShare = 1 - share;
    } else {
      hold.third = thigh, hold.thirdShare = share;
    }
  }
}

}  // namespace rider
