/*
 * Draws two pieces of the home page: the card with the rider, and the row that leads to the
 * rider's own roads or opens a GPX. The rider card comes in two steps: riderCardWidth tells how
 * much room it wants, with 0 for no card, and drawRiderCard then draws into the place it is given
 * without asking those conditions again. drawYourRoads places itself, moves the column down by
 * what it used, and reports when a click has left the page.
 */
#include "home/screens/home_pieces.h"

#include "home/home_view.h"
#include "kit/rider_picture.h"
#include "roads/roads_view.h"
#include "ui/navigation.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {

// Filled by the areas that these belong to.
float riderCardWidth(const PageColumn& column) {
  // At the narrowest width that passes, 1240 units, the card's 330 leave 910 for what stands
  // beside it. The kit sheet has to exist too, because the card's button opens it.
  const bool room = column.width >= column.units(1240);
  return room && trainingLoaded(column.frame) && column.ui.hasSheet(Sheet::KitStudio) ? column.units(330) : 0;
}

void drawRiderCard(PageColumn& column, const UiRect& card) {
  // The camera lives in the state kept under this type, so a turn of the rider lasts beyond one
  // frame; the values here are only where it starts.
  struct HomeRider {
    RiderCamera camera{.distance = 4.0f, .height = 0.95f};
  };
  Ui::Impl& impl = column.impl;
  const float s = impl.scale, capitals = 13.5f * s;
  impl.fillRoundRect(card, 16 * s, listRowColour);
  impl.baselineLabel("YOUR RIDER", card.x + 18 * s, card.y + 32 * s,
                     {.size = capitals, .weight = 600, .spacing = capitals * 0.09f}, faded(ink, 0.62f));
  // The preview ends 76 above the lower edge of the card and the button starts at 64, which leaves
  // 12 between them.
  drawRiderPreview(impl, {card.x + 10 * s, card.y + 46 * s, card.w - 20 * s, card.h - 122 * s}, 12 * s,
                   impl.state<HomeRider>().camera,
                   impl.interactive ? RiderViewInput::Turn : RiderViewInput::Off);
  if (impl.button("Edit kit", {card.x + 14 * s, card.y + card.h - 64 * s, card.w - 28 * s, 50 * s},
                  ButtonStyle::Secondary))
    column.ui.openSheet(Sheet::KitStudio);
}
Piece drawYourRoads(PageColumn& column) {
  Ui::Impl& impl = column.impl;
  if (!column.frame.roads) return Piece::drawn;
  column.header("Your roads", "GPX roads and roads shared with you.");
  // Without data for the home page the count is 0, and the row says "None yet".
  const std::int32_t saved = column.frame.home ? column.frame.home->savedRoads : 0;
  const std::string detail = saved >= 1 ? std::to_string(saved) + " saved  ·  See all" : "None yet";
  // Two buttons with 12 units between them: a width of 1012 units gives 500 to each.
  const float half = (column.width - column.units(12)) / 2, height = column.units(58);
  if (impl.button("Your roads", {column.x, column.y, half, height}, ButtonStyle::Row, {.detail = detail})) {
    column.ui.post(Action::YourRoads);
    go(column.ui, Page::YourRoads, Way::Road);
    return Piece::leftPage;
  }
  // This click only posts an action and stays on the page, so the rest of the piece is still
  // drawn, unlike after the button before it.
  if (impl.button("+  Ride a GPX", {column.x + half + column.units(12), column.y, half, height},
                  ButtonStyle::Primary))
    column.ui.post(Action::OpenGpx);
  column.y += height + column.units(12);
  impl.label(
      "A GPX opens as a road page: the pace plan, the coach and where to start. Ctrl + O, or drop the file "
      "on this window.",
      column.x, column.y, {.size = column.units(14.5f), .maxWidth = column.width}, faded(ink, 0.5f));
  column.y += column.units(34);
  return Piece::drawn;
}

}  // namespace pvw
