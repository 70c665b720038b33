#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "pv/apparel/garment_map.h"

namespace pv::apparel {

// The texts of a kit, drawn one below the other, as coverage: what is printed on the cloth.
struct TextAtlas {
  static constexpr int width = 1024, lineHeight = 128, height = lineHeight * ResolvedKit::mostMarks;

  int count = 0;                     // of the lines that hold a text
  std::vector<std::uint8_t> pixels;  // each text in the middle of its line
  std::array<float, ResolvedKit::mostMarks> capHeight = {}, textWidth = {};  // in pixels
};

struct ComposeOptions {
  int size = 1024;                     // texels a side
  float3 skin = {0.8f, 0.62f, 0.53f};  // as stored, where a garment is left out
  float shade = 0;                     // how much of the shade of folds is painted in, 0 to 1
  enum class Alpha { opaque, print } alpha = Alpha::opaque;  // print: the texts' coverage
};

// Paints a kit on the garments' atlas: rows from the top, four bytes a texel, sRGB. About 0.1 s of work, on
// all processors; any thread.
std::vector<std::uint8_t> composeApparel(const GarmentMap& map, const ResolvedKit& kit,
                                         const TextAtlas& texts, const ComposeOptions& options);

}  // namespace pv::apparel
