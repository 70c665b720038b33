#pragma once
#include <cstdint>

namespace pvw {

// The blocks of the ride's figures that a rider may switch off. These numbers are stored.
enum HudBlock : std::uint32_t {
  HudMap = 1,
  HudProfile = 2,
  HudSpeed = 4,
  HudDistance = 8,
  HudCadenceHeart = 16,
  HudCalories = 32,
  HudRoadName = 64,
  HudReadout = 128,
  HudPaceCoach = 256,
  HudClimbed = 512,
  HudRideTime = 1024,
};

// Which blocks of the ride's figures are shown: one bit each.
struct RideScreenView {
  std::uint32_t hud = 1919;
  bool commentary = false;
};

}  // namespace pvw
