// The tours on the home page, and the screens that they lead to.
#include <algorithm>

#include "social/screens/social_page.h"
#include "social/screens/tour_pieces.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// In units before scaling. The texts in drawCard hang from the upper edge, while the last line is
// placed 36 above the lower one, so a change here moves it against the chips.
constexpr float cardHeight = 170;

// Shared by the button in the header and the row for an empty list, so both post "new" before the
// sheet opens.
void openNewTour(Ui& ui) {
  postTour(ui, "new");
  ui.openSheet(Sheet::NewTour);
}

// A kind without a letter of its own gets a dot, so a chip is never blank. The results are
// literals, which keeps the returned view valid.
std::string_view chipLetter(const pv::social::TourStage& stage) {
  const std::string_view kind = stageKindOf(stage);
  return kind == "mountain" ? "M" : kind == "hilly" ? "H" : kind == "tt" ? "T" : kind == "flat" ? "F" : "·";
}

// Shows as many stages as fit, 26 units apiece, from the first on: a room of 300 holds 11, and a
// tour of 21 stages stops at 14 however wide the card is. At least one is allowed, which also
// keeps a negative room from becoming a huge unsigned number.
void drawChips(Ui::Impl& impl, const SocialTour& tour, float x, float y, float room) {
  const float s = impl.scale;
  const std::size_t most =
      std::min(std::size_t{14}, static_cast<std::size_t>(std::max(room / (26 * s), 1.0f)));
  for (std::size_t i = 0; i < std::min(tour.stages.size(), most); ++i, x += 26 * s) {
    // Goes by the count alone, so the ridden stages are taken to be the first ones: with 3 done,
    // the chips at 0, 1 and 2 are coloured.
    const bool ridden = static_cast<int>(i) < tour.stagesDone;
    impl.fillRoundRect({x, y, 22 * s, 22 * s}, 11 * s, ridden ? faded(accent, 0.55f) : faded(ink, 0.12f));
    impl.drawMiddle(impl.text(chipLetter(tour.stages[i]), {.size = 12 * s, .weight = 600}), x + 11 * s,
                    y + 11 * s, ink, Align::Centre);
  }
}

// Once a stage is ridden, the rider's own progress replaces the owner and the number of riders.
// Without riders that second part is left empty.
std::string lastLine(const SocialTour& tour) {
  if (tour.stagesDone > 0)
    return "You: " + std::to_string(tour.stagesDone) + " of " + std::to_string(tour.stages.size()) +
           " ridden";
  return joinDots({"By " + (tour.mine ? std::string("you") : tour.ownerName),
                   tour.riders > 0 ? plural(tour.riders, "rider") : ""},
                  "  ·  ");
}

// The click is taken at the top, where the row is drawn under the texts, but acted on at the end,
// so the card is complete in that frame too.
void drawCard(PageColumn& column, const SocialTour& tour, const UiRect& card) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale, x = card.x + 20 * s, room = card.w - 40 * s;
  const bool clicked = impl.listRow(card, 16 * s);
  // An official tour is named as such even when it has a group; the group shows only for the
  // others.
  impl.sectionLabel(tour.official            ? "PELVANTIR TOUR"
                    : tour.groupName.empty() ? "TOUR"
                                             : "TOUR · " + tour.groupName,
                    x, card.y + 28 * s, accent);
  impl.label(tour.title, x, card.y + 38 * s, {.size = 21 * s, .weight = 600, .maxWidth = room}, ink);
  impl.label(joinDots({plural(static_cast<std::int64_t>(tour.stages.size()), "stage"),
                       tourSize(tour.stages, column.frame.imperial)},
                      "  ·  "),
             x, card.y + 72 * s, {.size = 15 * s, .maxWidth = room}, faded(ink, 0.8f));
  drawChips(impl, tour, x, card.y + 102 * s, room);
  impl.label(lastLine(tour), x, card.y + card.h - 36 * s, {.size = 13.5f * s, .maxWidth = room},
             faded(ink, 0.6f));
  if (!clicked) return;
  postTour(column.ui, "open", -1, tour.id);
  column.ui.openSheet(Sheet::TourDetail);
}

// The offer comes first and stands even when the fetch failed; the error then goes below it, and
// the column moves down further only in that case.
void drawNone(PageColumn& column, const SocialTours& tours) {
  const float s = column.impl.scale;
  if (column.impl.button(
          "Make a tour: pick any roads as stages (Pelvantir's, yours, your groups') and ride them against "
          "one peloton.",
          {column.x, column.y, column.width, 58 * s}, ButtonStyle::Row, {.detail = "New tour  ›"}))
    openNewTour(column.ui);
  column.y += 70 * s;
  if (tours.fetch.error.empty()) return;
  column.impl.label(tours.fetch.error, column.x, column.y, {.size = 14.5f * s, .maxWidth = column.width},
                    accent);
  column.y += 28 * s;
}

}  // namespace

// There are three outcomes: nothing at all where the community is missing or no account is
// possible, an explanation for riders who could sign in, and the tours for those who have.
Piece drawTours(PageColumn& column) {
  const SocialState& state = communityOf(column.frame);
  const bool canRide = state.signedIn || column.frame.account.offered;
  if (!state.available || !canRide) return Piece::drawn;
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  // Moved only after the test above, so a piece that isn't shown leaves no gap.
  column.y += 18 * s;
  column.header("Tours", "Stage races over any roads, against the same peloton, any time.");
  if (!state.signedIn) {
    column.y += impl.paragraph(
        "Pick any roads as stages, ride them when you like for the yellow, green, polka-dot and red jerseys. "
        "Sign in to make or ride one.",
        column.x, column.y, column.width, 15.5f * s, faded(ink, 0.7f));
    column.y += 24 * s;
    return Piece::drawn;
  }
  if (impl.button("+  New tour", {column.x + column.width - 190 * s, column.y - 54 * s, 190 * s, 40 * s},
                  ButtonStyle::Quiet))
    openNewTour(column.ui);
  const std::vector<SocialTour>& tours = state.tours.list;
  if (tours.empty()) {
    drawNone(column, state.tours);
    return Piece::drawn;
  }
  const CardGrid& grid = column.grid;
  const auto columns = static_cast<std::size_t>(grid.columns);
  const float pitch = cardHeight * s + grid.gap;
  for (std::size_t i = 0; i < tours.size(); ++i) {
    // Places run along the row first: with three columns, the tour at index 4 stands in the second
    // column of the second row.
    const UiRect card{column.x + static_cast<float>(i % columns) * (grid.cardWidth + grid.gap),
                      column.y + static_cast<float>(i / columns) * pitch, grid.cardWidth, cardHeight * s};
    // A card out of view is only reported to skipFocus, which spares the layout of its texts and
    // chips in a long list.
    if (column.page.shows(card))
      drawCard(column, tours[i], card);
    else
      impl.skipFocus(card);
  }
  // Rounded up to whole rows: 7 tours in three columns make (7 + 2) / 3 = 3 rows.
  column.y += static_cast<float>((tours.size() + columns - 1) / columns) * pitch;
  return Piece::drawn;
}

// Ties the sheets to the functions that draw them. NewTour and TourDetail are the ones opened from
// this page, by openNewTour and drawCard, so they must stay listed here.
ScreenFamily tourScreens() {
  return {.sheets = {{.number = Sheet::TourDetail, .draw = drawTourDetail},
                     {.number = Sheet::NewTour, .draw = drawNewTour},
                     {.number = Sheet::AddTourStage, .draw = drawAddTourStage}},
          .steps = {followNewTour},
          .ofCommunity = true};
}

}  // namespace pvw
