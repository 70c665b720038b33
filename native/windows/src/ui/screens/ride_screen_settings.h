#pragma once
#include <cstdint>

namespace pvw {

// Which blocks of the ride's figures are shown: one bit each, as they are stored.
struct RideScreenView {
  std::uint32_t hud = 1919;
  bool commentary = false;
};

}  // namespace pvw
