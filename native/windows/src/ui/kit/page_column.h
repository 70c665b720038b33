#pragma once
#include "ui/kit/cards.h"
#include "ui/kit/page_scroll.h"

namespace pvw {

// Where the next piece of the page stands. Pixels.
struct PageColumn {
  Ui& ui;
  Ui::Impl& impl;
  UiFrame& frame;
  const PageScroll& page;
  CardGrid grid;
  float x = 0, width = 0, y = 0;

  float units(float count) const { return count * impl.scale; }
  void header(std::string_view title, std::string_view subtitle = {});
  void smallCapitals(std::string_view text);
};

enum class Piece { drawn, leftPage };  // leftPage: a click opened another page; return at once

}  // namespace pvw
