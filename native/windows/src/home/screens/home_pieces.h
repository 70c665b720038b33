#pragma once
#include "ui/kit/page_column.h"

// Pieces of the home page that show what other areas know. One that has nothing to show takes no room.
namespace pvw {

struct CatalogView;

Piece drawEvents(PageColumn& column);
Piece drawSeries(PageColumn& column);
Piece drawYourRoads(PageColumn& column);
Piece drawTours(PageColumn& column);
float riderCardWidth(const PageColumn& column);  // beside the large card; 0 when it is not shown
void drawRiderCard(PageColumn& column, const UiRect& card);
void drawUpdateNotice(PageColumn& column);
UiRect updateNoticePlace(Ui::Impl& impl, const CatalogView& view);  // over the page, when there is one

}  // namespace pvw
