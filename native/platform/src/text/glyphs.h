#pragma once
#include <pango/pango.h>

#include <cstdint>
#include <vector>

namespace platform {

// The shipped text face runs wider than the one that texts were laid out for: all text is measured and drawn
// at this part of its width.
inline constexpr float textWidthFactor = 0.95f;

// For layouts: the program's fonts at one unit a pixel, glyph places with their fraction. Main thread only,
// like everything here.
PangoContext* textContext();

// A font file at one size, as TextLayout::Glyph names it.
std::uint32_t fontNumber(PangoFont* font, float size);

// Coverage of one glyph. left and top lead from the whole pixel of its origin to the picture's corner.
struct GlyphPicture {
  int left = 0, top = 0, width = 0, height = 0;
  std::vector<std::uint8_t> coverage;
};
// quarter: the origin lies this many quarters of a pixel to the right.
GlyphPicture drawGlyph(std::uint32_t font, std::uint32_t index, int quarter);

}  // namespace platform
