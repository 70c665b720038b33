/*
 * Packs pictures of glyphs into one square of coverage, in rows from top to bottom. find draws a
 * glyph at its first use and remembers its place, takeChanged hands over the rows written since
 * the last call, and clear starts again.
 */
#include "text/glyph_atlas.h"

#include <algorithm>
#include <utility>

#include "text/glyphs.h"

namespace platform {

const GlyphAtlas::Place& GlyphAtlas::find(std::uint32_t font, std::uint32_t index, int quarter) {
  // The quarter fills the two lowest bits and must be 0 to 3; the index lies above it, then the
  // font, which must stay below 2^30.
  const std::uint64_t key = (std::uint64_t{font} << 32 | index) << 2 | static_cast<unsigned>(quarter);
  const auto [at, isNew] = places_.try_emplace(key);
  Place& place = at->second;
  if (!isNew) return place;

  GlyphPicture picture = drawGlyph(font, index, quarter);
  place.width = static_cast<std::int16_t>(picture.width);
  place.height = static_cast<std::int16_t>(picture.height);
  place.left = static_cast<std::int16_t>(picture.left);
  place.top = static_cast<std::int16_t>(picture.top);
  if (picture.width == 0 || picture.height == 0) return place;
  // Too big even for an empty atlas, so full_ stays as it is.
  if (picture.height > tallest || picture.width > 2 * tallest) {
    place.fits = false;
    return place;
  }
  if (x_ + picture.width > size) {
    x_ = 0;
    y_ += row_;
    row_ = 0;
  }
  if (y_ + picture.height > size) {
    place.fits = false;
    full_ = true;
    return place;
  }
  place.x = static_cast<std::int16_t>(x_);
  place.y = static_cast<std::int16_t>(y_);
  const std::size_t used = std::size_t{size} * static_cast<std::size_t>(y_ + picture.height);
  if (pixels_.size() < used) pixels_.resize(used);
  for (int row = 0; row < picture.height; ++row) {
    std::copy_n(picture.coverage.begin() + row * picture.width, picture.width,
                pixels_.begin() + (y_ + row) * size + x_);
  }
  // An end of 0 means no changes. Rows only move down until clear, so the first one written stays
  // the topmost.
  if (changed_.end == 0) changed_.first = y_;
  changed_.end = std::max(changed_.end, y_ + picture.height);
  x_ += picture.width;
  row_ = std::max(row_, picture.height);
  return place;
}

GlyphAtlas::Rows GlyphAtlas::takeChanged() {
  return std::exchange(changed_, {});
}

void GlyphAtlas::clear() {
  places_.clear();
  changed_ = {};
  x_ = y_ = row_ = 0;
  full_ = false;
}

}  // namespace platform
