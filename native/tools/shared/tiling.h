#pragma once
#include "pv/math/vector.h"
#include "shared/painter.h"

// Photographs that repeat without a seam: painted on a Painter that wraps, then brought to the mean that the
// shaders count on.
namespace tools {

// Lays a height field over the whole picture and saves its normals beside it: red to the right, green down.
// height(x, y) is asked for pixels from 0 to the size and may be any scale; slope makes it steeper.
template <typename Height>
void saveNormals(const std::string& path, int size, float slope, Height height);

// Moves the picture's mean colour (sRGB bytes) to the given one and keeps its detail. Blots wider than a
// quarter of the tile would show as a grid: evens them out first.
void evenOut(Painter& picture);
void setMean(Painter& picture, pv::float3 bytes);

// --- implementation ---

template <typename Height>
void saveNormals(const std::string& path, int size, float slope, Height height) {
  Painter picture(size, size, Painter::Edges::Wrap);
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      const float right = height((x + 1) % size, y) - height((x + size - 1) % size, y);
      const float down = height(x, (y + 1) % size) - height(x, (y + size - 1) % size);
      const pv::float3 n = pv::normalize({-right * slope, -down * slope, 1});
      picture.blend(x, y, n * 0.5f + pv::float3{0.5f, 0.5f, 0.5f}, 1);
    }
  }
  if (path.ends_with(".png")) {
    picture.savePng(path);
  } else {
    picture.saveJpeg(path, 92);
  }
}

}  // namespace tools
