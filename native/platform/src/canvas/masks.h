#pragma once
#include <vector>

#include "canvas/path.h"

namespace platform {

// How much of each pixel a path covers, 0 to 255, for a part of the screen.
struct Mask {
  int left = 0, top = 0, width = 0, height = 0;
  std::vector<std::uint8_t> coverage;
};

// A rectangle of whole pixels, the rounded corners of the clip with it.
struct MaskArea {
  int left = 0, top = 0, right = 0, bottom = 0;
  Rect round;  // used when radius is above 0
  float radius = 0;
};

// Empty where the path doesn't touch the area. Lines have round joins and ends, and cover each point once.
Mask fillMask(const PathPoints& path, const Transform& transform, const MaskArea& area);
Mask strokeMask(const PathPoints& path, const Transform& transform, float width, const MaskArea& area);

}  // namespace platform
