#pragma once
#include <cstdint>

namespace pvw {

// A wish for a picture of the rider.
struct KitPreviewRequest {
  bool shown = false;
  std::int32_t width = 0, height = 0;  // at least 64 each when shown
  float turn = 2.25f, tilt = 0.1f, distance = 5.2f, lookHeight = 0.92f;
};

}  // namespace pvw
