#pragma once
#include <cstdint>
#include <span>

#include "ui/kit/figures.h"
#include "ui/kit/page_scroll.h"

// Worlds as cards, and the small capitals over a group of them. Lengths are pixels.
namespace pvw {

struct CardGrid {
  int columns = 3;
  float gap = 0, cardWidth = 0, pictureHeight = 0, cardHeight = 0;

  static CardGrid forWidth(float width, float scale);
  UiRect card(float x, float y, std::size_t place) const;
  float height(std::size_t count) const;  // with the gap below the last row
};

// indexes are those of the catalogue's list. False when a click has left the page: return at once.
[[nodiscard]] bool roadGrid(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const PageScroll& page,
                            const CardGrid& grid, std::span<const std::int32_t> indexes, float x, float y);

PillLook overPicture(Colour textColour);  // a pill that is read on any picture

// A picture, or a quiet place for one that is not there.
void cardImage(Ui::Impl& impl, std::int32_t picture, const UiRect& rect, float radius);

}  // namespace pvw
