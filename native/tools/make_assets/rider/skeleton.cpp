#include "make_assets/rider/skeleton.h"

namespace rider {
namespace {

// Together these numbers keep the knees between 30 and 110 degrees and no limb nearly straight.
constexpr JointPlace joints[jointCount] = {
    {"root", -1, {0, 0, 0}},
    {"bicycle_root", root, {0, 0, 0}},
    {"body", root, {0, 0, 0}},
    {"bicycle_frame", bicycleRoot, {-0.103f, 0.294f, 0}},
    {"bicycle_wheel_rear", frame, {-0.553f, 0.372f, 0}},
    {"bicycle_fork", frame, {0.3723f, 0.7544f, 0}},
    {"bicycle_wheel_front", fork, {0.553f, 0.372f, 0}},
    {"bicycle_crank", frame, {-0.103f, 0.294f, 0}},
    {"bicycle_pedal_l", crank, {-0.295f, 0.294f, -0.145f}},
    {"bicycle_pedal_r", crank, {0.089f, 0.294f, 0.145f}},
    {"pelvis", body, {-0.335f, 1.150f, 0}},
    {"spine0", pelvis, {-0.315f, 1.200f, 0}},
    {"spine1", spine0, {-0.200f, 1.330f, 0}},
    {"spine2", spine1, {-0.060f, 1.455f, 0}},
    {"neck", spine2, {0.115f, 1.600f, 0}},
    {"head", neck, {0.200f, 1.665f, 0}},
    {"thigh_l", pelvis, {-0.320f, 1.170f, -0.100f}},
    {"thigh_r", pelvis, {-0.320f, 1.170f, 0.100f}},
    {"calf_l", thighL, {-0.0686f, 0.7499f, -0.1208f}},
    {"calf_r", thighR, {0.0830f, 0.8916f, 0.1142f}},
    {"foot_l", calfL, {-0.430f, 0.419f, -0.125f}},
    {"foot_r", calfR, {-0.046f, 0.419f, 0.125f}},
    {"toe_l", footL, {-0.260f, 0.329f, -0.125f}},
    {"toe_r", footR, {0.124f, 0.329f, 0.125f}},
    {"upperarm_l", spine2, {0.105f, 1.545f, -0.205f}},
    {"upperarm_r", spine2, {0.105f, 1.545f, 0.205f}},
    {"forearm_l", upperarmL, {0.2155f, 1.2180f, -0.2560f}},
    {"forearm_r", upperarmR, {0.2155f, 1.2180f, 0.2560f}},
    {"hand_l", forearmL, {0.490f, 1.050f, -0.213f}},
    {"hand_r", forearmR, {0.490f, 1.050f, 0.213f}},
};

}  // namespace

std::span<const JointPlace> skeleton() {
  return joints;
}

}  // namespace rider
