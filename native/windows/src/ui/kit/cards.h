#pragma once
#include <cstddef>
#include <cstdint>

#include "ui/kit/figures.h"

// Pictures as cards. Lengths are pixels.
namespace pvw {

struct CardGrid {
  int columns = 3;
  float gap = 0, cardWidth = 0, pictureHeight = 0, cardHeight = 0;

  static CardGrid forWidth(float width, float scale);
  UiRect card(float x, float y, std::size_t place) const;
  float height(std::size_t count) const;  // with the gap below the last row
};

PillLook overPicture(Colour textColour);  // a pill that is read on any picture

// A picture, or hills for one that is not there.
void cardImage(Ui::Impl& impl, std::int32_t picture, const UiRect& rect, float radius);

}  // namespace pvw
