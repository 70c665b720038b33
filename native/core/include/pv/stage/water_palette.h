#pragma once
#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "pv/base/json.h"
#include "pv/math/vector.h"

namespace pv::water {

// How the water of a stage looks. Colours are linear.
struct Palette {
  std::string style = "clear";
  double3 shallow, deep, foam;
  double extinction = 1;  // metres
  double bed = 0;         // share of the bed that shows through where there is no depth
  double roughness = 0.06;
  double normalScale = 0.4;
  double scatter = 0;
};

Palette paletteForStyle(std::string_view style, const std::optional<double3>& tint = {});
Palette readPalette(const Json& palette, std::string_view defaultStyle);
std::array<float4, 4> paletteUniforms(const Palette& palette);  // the draw block's a, b, tint, c

}  // namespace pv::water
