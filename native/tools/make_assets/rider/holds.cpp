#include "make_assets/rider/piece.h"

namespace rider {

std::vector<Hold> holdAll(const Surface& surface, int joint) {
  return std::vector<Hold>(surface.rows.size(), {joint, joint, 0});
}

std::vector<Hold> holdsAlong(const Surface& surface, const std::vector<int>& joints) {
  constexpr float reach = 0.06f;
  std::vector<Hold> holds;
  for (const Surface::Row& row : surface.rows) {
    Hold hold = {joints[0], joints[0], 0};
    for (std::size_t i = 1; i < joints.size(); ++i) {
      const pv::float3 here = placeOf(joints[i]), before = placeOf(joints[i - 1]);
      pv::float3 way = pv::normalize(here - before);
      if (i + 1 < joints.size()) way = pv::normalize(way + pv::normalize(placeOf(joints[i + 1]) - here));
      pv::float3 centre = row.centre;
      if (surface.mirrored != (here.z < 0)) centre.z = -centre.z;
      const float share = pv::smoothstep01((pv::dot(centre - here, way) + reach) / (2 * reach));
      if (share <= 0) break;
      hold = {joints[i - 1], joints[i], share};
    }
    holds.push_back(hold);
  }
  return holds;
}

}  // namespace rider
