#pragma once
#include <array>
#include <cstdint>

#include "pv/rider/posture.h"

namespace pv {

// What tells one rider from the next where nobody chose it: people differ in body, skin and habits. A seed gives
// the same rider on every machine.
struct Individual {
  float height = 1, girth = 1;      // of the model's; girth is across the bicycle
  std::int32_t skin = 0, hair = 0;  // colours, 0xRRGGBB
  std::int32_t hairStyle = 0;       // as in a look
  std::int32_t helmet = 0;          // 0: the model's own, else one of othersHelmets
  double crankAngle = 0;            // where the legs begin
  double cadence = 1;               // a share of what others would pedal at that speed
  float bend = 0;                   // how low the back usually is, as in a posture
  std::uint32_t seed = 0;
};
Individual individualOf(std::uint32_t seed);
inline constexpr std::array<std::int32_t, 3> othersHairStyles = {1, 5, 6};      // that need hair of their own
inline constexpr std::array<const char*, 2> othersHelmets = {"aero", "round"};  // files beside the model

// What the posture depends on in a moment of a ride.
struct RidingMoment {
  double seconds = 0;  // of the ride
  double speed = 0;    // m/s
  double grade = 0;    // rise over run
  bool pedalling = true;
};
// The posture that the rider goes into now: low in fast parts, out of the saddle now and then on a climb.
Posture postureOf(const Individual& rider, const RidingMoment& moment);
// On the way from one posture into another after so many seconds: nobody sits up at once.
Posture moveInto(const Posture& from, const Posture& wanted, double seconds);
// How far the head is turned aside, in radians: now and then somebody looks round. Positive to the left.
double glanceOf(const Individual& rider, double seconds);

}  // namespace pv
