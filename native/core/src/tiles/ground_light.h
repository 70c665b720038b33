#pragma once
#include <array>
#include <cmath>

#include "pv/stage/mesh_builder.h"
#include "pv/tiles/land_cover.h"

namespace pv::tile {

// A colour as a screen shows it, as meshes hold it.
inline VertexColour linearColour(float3 shown) {
  constexpr int steps = 4096;
  static const auto table = [] {
    std::array<std::uint8_t, steps + 1> bytes;
    for (int i = 0; i <= steps; ++i) {
      bytes[static_cast<std::size_t>(i)] =
          static_cast<std::uint8_t>(std::pow(static_cast<float>(i) / steps, 2.2f) * 255);
    }
    return bytes;
  }();
  const auto linear = [](float c) { return table[static_cast<std::size_t>(clamp01(c) * steps)]; };
  return {linear(shown.x), linear(shown.y), linear(shown.z), 255};
}

// The ground as what grows on it makes it look. cell: of the cover, which may be empty. As a screen shows it.
float3 coverColour(float3 ground, const LandPreset& preset, const Cover& cover, std::size_t cell);

}  // namespace pv::tile
