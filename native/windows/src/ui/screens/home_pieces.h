#pragma once
#include "ui/screens/world_cards.h"

// Pieces of the home page that show what other areas know. One that has nothing to show takes no room.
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

Piece drawEvents(PageColumn& column);
Piece drawSeries(PageColumn& column);
Piece drawYourRoads(PageColumn& column);
Piece drawTours(PageColumn& column);
float riderCardWidth(const PageColumn& column);  // beside the large card; 0 when it is not shown
void drawRiderCard(PageColumn& column, const UiRect& card);
void drawUpdateNotice(PageColumn& column);

}  // namespace pvw
