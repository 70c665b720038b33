#pragma once
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "platform/text.h"

namespace platform {

// One large picture of the glyphs that were drawn lately. Knows no GPU: before drawing, its owner copies what
// has changed.
class GlyphAtlas {
 public:
  static constexpr int size = 2048;  // pixels each way
  static constexpr int tallest = 128;

  struct Place {
    std::int16_t x = 0, y = 0, width = 0, height = 0;  // in the atlas; no width: nothing to draw
    std::int16_t left = 0, top = 0;                    // from the whole pixel of the glyph's origin
    bool fits = true;  // false: too large for the atlas, or no room is left in this frame
  };
  // The place stays the same until clear.
  const Place& find(std::uint32_t font, std::uint32_t index, int quarter);

  struct Rows {
    int first = 0, end = 0;
  };
  Rows takeChanged();                                            // since the last call
  const std::uint8_t* pixels() const { return pixels_.data(); }  // of all rows that hold anything

  bool full() const { return full_; }
  void clear();  // between frames only

 private:
  std::unordered_map<std::uint64_t, Place> places_;
  std::vector<std::uint8_t> pixels_;
  Rows changed_;
  int x_ = 0, y_ = 0, row_ = 0;  // the shelf that is being filled
  bool full_ = false;
};

}  // namespace platform
