#include "make_assets/rider/clip.h"

#include <cmath>
#include <numbers>

#include "make_assets/rider/skeleton.h"
#include "pv/math/quaternion.h"
#include "pv/rider/two_bone.h"

namespace rider {
namespace {

constexpr int steps = 48;

// The leg's turns from its rest, so that the foot stays level on its pedal.
struct Leg {
  pv::float4 thigh, calf, foot;
};

Leg legAt(bool left, float angle) {
  const int thigh = left ? thighL : thighR, calf = left ? calfL : calfR, foot = left ? footL : footR;
  const float arm = pv::length(placeOf(pedalR) - placeOf(crank) - pv::float3{0, 0, placeOf(pedalR).z});
  const float way = left ? -arm : arm;
  pv::float3 ankle =
      placeOf(crank) + pv::float3{way * std::cos(angle), -way * std::sin(angle), 0} + ankleFromPedal;
  ankle.z = left ? -footZ : footZ;

  const pv::float3 hip = placeOf(thigh), restThigh = placeOf(calf) - hip,
                   restShin = placeOf(foot) - placeOf(calf);
  const pv::float3 knee =
      pv::solveTwoBone(hip, ankle, pv::length(restThigh), pv::length(restShin), {1, 0.6f, 0});
  const auto turn = [](pv::float3 from, pv::float3 to) {
    return pv::quatFromTo(pv::normalize(toFile(from)), pv::normalize(toFile(to)));
  };
  const pv::float4 upper = turn(restThigh, knee - hip), lower = turn(restShin, ankle - knee);
  return {upper, pv::quatMul(pv::conjugate(upper), lower), pv::conjugate(lower)};
}

}  // namespace

tools::GlbAnimation pedallingClip() {
  tools::GlbAnimation clip;
  clip.name = "pedalling";
  constexpr int moving[] = {rearWheel, frontWheel, crank, pedalL, pedalR, fork,
                            thighL,    calfL,      footL, thighR, calfR,  footR};
  for (const int joint : moving) clip.channels.push_back({joint, {}});
  for (int i = 0; i <= steps; ++i) {
    const float turn = static_cast<float>(i) / steps, angle = turn * 2 * std::numbers::pi_v<float>;
    clip.times.push_back(2 + turn);
    const pv::float4 forward = pv::quatFromAxisAngle({1, 0, 0}, angle), backward = pv::conjugate(forward);
    const Leg left = legAt(true, angle), right = legAt(false, angle);
    const pv::float4 turns[] = {forward,    forward,   forward,   backward,    backward,   pv::identityQuat,
                                left.thigh, left.calf, left.foot, right.thigh, right.calf, right.foot};
    for (std::size_t k = 0; k < clip.channels.size(); ++k) clip.channels[k].rotations.push_back(turns[k]);
  }
  return clip;
}

}  // namespace rider
