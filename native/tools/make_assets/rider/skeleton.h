#pragma once
#include <span>

#include "pv/math/vector.h"

namespace rider {

// The joints of rider and bicycle, in the order of the file; parents first.
enum Joint {
  root,
  bicycleRoot,
  body,
  frame,
  rearWheel,
  fork,
  frontWheel,
  crank,
  pedalL,
  pedalR,
  pelvis,
  spine0,
  spine1,
  spine2,
  neck,
  head,
  thighL,
  thighR,
  calfL,
  calfR,
  footL,
  footR,
  toeL,
  toeR,
  upperarmL,
  upperarmR,
  forearmL,
  forearmR,
  handL,
  handR,
  jointCount
};

struct JointPlace {
  const char* name;
  int parent;
  pv::float3 place;  // at rest, in model space
};
std::span<const JointPlace> skeleton();
inline pv::float3 placeOf(int joint) {
  return skeleton()[static_cast<std::size_t>(joint)].place;
}

// Model space has x ahead, y up and z to the rider's right; the file has z ahead.
constexpr pv::float3 toFile(pv::float3 p) {
  return {-p.z, p.y, p.x};
}

// Head, helmet, lenses and hair are drawn round this place of the head's joint, wherever the neck carries it.
constexpr pv::float3 headDrawn = {.200f, 1.665f, 0};
inline pv::float3 headShift() {
  return placeOf(head) - headDrawn;
}

// --- the bicycle's measures, in metres ---
constexpr float wheelRadius = 0.372f, tyreHalfWidth = 0.0135f;
constexpr float wheelbase = 1.106f;
constexpr pv::float3 saddleTop = {-0.337f, 1.085f, 0};
constexpr pv::float3 steeringAxis = {-0.31730f, 0.94832f, 0};
// Ankle and cleat from the pedal's spindle.
constexpr pv::float3 ankleFromPedal = {-0.135f, 0.125f, 0};
constexpr float footZ = 0.125f;

}  // namespace rider
