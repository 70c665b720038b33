/*
 * Holds the rest pose of rider and bicycle as one table, with each place given in model space and
 * not from the parent. Rows are found by their Joint value, so table and enum must change
 * together. The places also have to fit the measures in the header: the hubs stand one wheelRadius
 * above the ground and 1.106 m apart, the wheelbase, and the left ankle is its pedal plus
 * ankleFromPedal, -.295 - .135 = -.430 ahead and .294 + .125 = .419 up.
 */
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
    {"spine1", spine0, {-.195f, 1.315f, 0}},
    {"spine2", spine1, {-.035f, 1.418f, 0}},
    {"neck", spine2, {.178f, 1.522f, 0}},
    {"head", neck, {.268f, 1.561f, 0}},
    {"thigh_l", pelvis, {-0.320f, 1.170f, -0.087f}},
    {"thigh_r", pelvis, {-0.320f, 1.170f, 0.087f}},
    {"calf_l", thighL, {-0.0686f, 0.7499f, -0.1208f}},
    {"calf_r", thighR, {0.0830f, 0.8916f, 0.1142f}},
    {"foot_l", calfL, {-0.430f, 0.419f, -0.125f}},
    {"foot_r", calfR, {-0.046f, 0.419f, 0.125f}},
    {"toe_l", footL, {-0.260f, 0.329f, -0.125f}},
    {"toe_r", footR, {0.124f, 0.329f, 0.125f}},
    {"upperarm_l", spine2, {.160f, 1.474f, -.180f}},
    {"upperarm_r", spine2, {.160f, 1.474f, .180f}},
    {"forearm_l", upperarmL, {.2965f, 1.1834f, -.269f}},
    {"forearm_r", upperarmR, {.2965f, 1.1834f, .269f}},
    {"hand_l", forearmL, {.535f, 1.058f, -.207f}},
    {"hand_r", forearmR, {.535f, 1.058f, .207f}},
};

}  // namespace

// The table lives as long as the program, so the span can be kept.
std::span<const JointPlace> skeleton() {
  return joints;
}

}  // namespace rider
