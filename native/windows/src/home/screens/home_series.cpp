// The journeys on the home page.
#include <algorithm>

#include "home/screens/home_pieces.h"
#include "pv/base/format.h"
#include "pv/base/text.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "worlds/collections_view.h"

namespace pvw {
namespace {

// In units before scaling. The focus rings add 3 to it, as their rectangle is grown by 3, so their
// corners run parallel to those of the card.
constexpr float radius = 16;

// While some stages can't be ridden yet, the number of published ones takes the place of the
// climb. With 2 ridden and 3 published of 5 it reads "2 of 5 stages ridden  ·  3 published  ·  "
// and the distance.
std::string statusLine(const CollectionView& collection, bool imperial) {
  // An int, because the format below takes %d and the count of ridable stages is compared with it.
  const auto stages = static_cast<int>(collection.stages.size());
  const std::string ridden =
      pv::formatString("%d of %d stages ridden  ·  ", collection.completedCount, stages);
  const std::string length = pv::distanceText(collection.distanceM, imperial, 1);
  if (collection.ridableCount < stages)
    return ridden + std::to_string(collection.ridableCount) + " published  ·  " + length;
  return ridden + length + "  ↑ " + pv::heightText(collection.ascentM, imperial);
}

// The height of the picture comes apart from the card because the two callers differ: seriesCard
// passes the whole card with the picture in its upper part, wideSeriesCard the rectangle of the
// picture alone.
void drawPictureTexts(Ui::Impl& impl, const CollectionView& collection, const UiRect& card,
                      float pictureHeight) {
  const float s = impl.scale;
  pill(impl,
       std::string(collectionKindLabel(collection)) + " · " + std::to_string(collection.stages.size()) +
           " STAGES",
       card.x + 12 * s, card.y + 12 * s, overPicture(secondaryText));
  // The bar measures against what can be ridden now, not the whole journey: 30 km ridden of 60
  // ridable is half, even if 100 km are planned. With nothing ridable it stays at 0 instead of
  // dividing by zero.
  if (collection.completedCount > 0 || collection.riddenM > 0)
    progressBar(impl, {card.x + 12 * s, card.y + pictureHeight - 8 * s, card.w - 24 * s, 4 * s},
                collection.ridableM > 0 ? collection.riddenM / collection.ridableM : 0);
  if (!collection.isToGoOn()) return;
  // The same look serves to measure the pill and to draw it, since its left edge is found from its
  // width to end 12 from the right edge.
  const PillLook look = overPicture(accent);
  pill(impl, "Resume", card.x + card.w - 12 * s - pillWidth(impl, "Resume", look), card.y + 12 * s, look);
}

// The place counts from 0 and is shown from 1; a stage that is done has a tick instead of its
// number.
void drawStage(const PageColumn& column, const StageView& stage, std::size_t place, const UiRect& row) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale, middle = row.y + row.h / 2;
  const bool imperial = column.frame.imperial;
  impl.fillRoundRect(row, 12 * s, faded(ink, 0.05f));
  const UiRect mark = {row.x + 12 * s, middle - 14 * s, 28 * s, 28 * s};
  impl.fillRoundRect(mark, 14 * s, stage.done ? accent : faded(ink, 0.12f));
  impl.drawMiddle(impl.text(stage.done ? "✓" : std::to_string(place + 1), {.size = 15 * s, .weight = 600}),
                  mark.x + mark.w / 2, middle, stage.done ? cardColour : ink, Align::Centre);
  const std::string size =
      pv::distanceText(stage.distanceM, imperial, 1) + "  ↑ " + pv::heightText(stage.ascentM, imperial);
  // The figures are laid out first because the title gets what they leave. At scale 1, in a row of
  // 600 with figures of 120, the title may be 388 wide: it ends at 442, and the figures start at
  // 464.
  const TextEntry& figures = impl.text(size, {.size = 15.5f * s});
  impl.drawMiddle(figures, row.x + row.w - 16 * s, middle, faded(ink, 0.7f), Align::Right);
  impl.drawMiddle(
      impl.text(stage.title, {.size = 17 * s, .weight = 600, .maxWidth = row.w - figures.width - 92 * s}),
      row.x + 54 * s, middle, ink);
}

// A single journey has the whole row, with its stages. True when it was clicked.
bool wideSeriesCard(const PageColumn& column, const CollectionView& collection, const UiRect& card) {
  Ui::Impl& impl = column.impl;
  // The picture is as wide as a card of the grid plus a quarter of the remaining width: with cards
  // of 400 in a row of 1200 it is 600.
  const float s = impl.scale, picture = column.grid.cardWidth + 0.25f * (card.w - column.grid.cardWidth);
  // Asked before the test whether the card is in view, so a card that isn't drawn still takes part
  // in the input and its click is still returned.
  const Interaction state = impl.interact(card, true);
  if (!column.page.shows(card)) return state.clicked;
  impl.fillRoundRect(card, radius * s, state.highlighted ? cardColour : listRowColour);
  cardImage(impl, collection.picture, {card.x, card.y, picture, card.h}, radius * s);
  drawPictureTexts(impl, collection, {card.x, card.y, picture, card.h}, card.h);

  const float x = card.x + picture + 28 * s, room = card.x + card.w - 28 * s - x;
  impl.label(collection.title, x, card.y + 22 * s, {.size = 26 * s, .weight = 600, .maxWidth = room}, ink);
  impl.label(collection.location, x, card.y + 60 * s, {.size = 16 * s, .maxWidth = room}, secondaryText);
  fittedLabel(impl, statusLine(collection, column.frame.imperial), x, card.y + 86 * s,
              {.size = 16.5f * s, .maxWidth = room}, faded(ink, 0.78f));
  constexpr float row = 46;
  // Only whole rows are drawn. A height of 250 gives (250 - 130) / 54 = 2.2, so two rows, the last
  // ending at 222. The lower limit of 0 matters: a negative float must not be turned into an
  // unsigned number.
  const auto fitting = static_cast<std::size_t>(std::max((card.h / s - 130) / (row + 8), 0.0f));
  for (std::size_t i = 0; i < std::min(fitting, collection.stages.size()); ++i)
    drawStage(column, collection.stages[i], i,
              {x, card.y + (122 + static_cast<float>(i) * (row + 8)) * s, room, row * s});
  if (state.focused) impl.strokeInside(grown(card, 3 * s), (radius + 3) * s, accent, 3 * s);
  return state.clicked;
}

// True when the card was clicked.
bool seriesCard(const PageColumn& column, const CollectionView& collection, const UiRect& card) {
  // Lays out the same parts as wideSeriesCard, but with the picture on top and no stages, and
  // leaves opening the journey to drawSeries.
  Ui::Impl& impl = column.impl;
  const float s = impl.scale, pictureHeight = column.grid.pictureHeight;
  const Interaction state = impl.interact(card, true);
  if (!column.page.shows(card)) return state.clicked;
  // Another card behind it: there is more than one road here.
  impl.strokeInside({card.x + 6 * s, card.y - 6 * s, card.w - 12 * s, 12 * s}, 8 * s, faded(ink, 0.25f),
                    std::max(s, 1.0f));
  // Drawn after the outline, whose lower half it covers; only the 6 units above the card stay
  // visible as the edge of the one behind.
  impl.fillRoundRect(card, radius * s, state.highlighted ? cardColour : listRowColour);
  cardImage(impl, collection.picture, {card.x, card.y, card.w, pictureHeight}, radius * s);
  drawPictureTexts(impl, collection, card, pictureHeight);

  const float x = card.x + 18 * s, y = card.y + pictureHeight, room = card.w - 36 * s;
  impl.label(collection.title, x, y + 13 * s, {.size = 21 * s, .weight = 600, .maxWidth = room}, ink);
  impl.label(collection.location, x, y + 44 * s, {.size = 15.5f * s, .maxWidth = room}, secondaryText);
  fittedLabel(impl, statusLine(collection, column.frame.imperial), x, y + 70 * s,
              {.size = 16.5f * s, .maxWidth = room}, faded(ink, 0.78f));
  if (state.focused) impl.strokeInside(grown(card, 3 * s), (radius + 3) * s, accent, 3 * s);
  return state.clicked;
}

}  // namespace

// Without collections, or with an empty list, not even the header is drawn. A click opens the
// journey and ends the piece at once, with the column left where it was.
Piece drawSeries(PageColumn& column) {
  if (!column.frame.collections || column.frame.collections->list.empty()) return Piece::drawn;
  const std::vector<CollectionView>& list = column.frame.collections->list;
  column.header("Series", "Stages in order. Each one ends where the next begins.");
  if (list.size() == 1) {
    // At least 250 units high, so that two rows of stages fit even where the pictures of the grid
    // are low.
    const UiRect card = {column.x, column.y, column.width,
                         std::max(column.grid.pictureHeight, column.units(250))};
    if (wideSeriesCard(column, list[0], card)) {
      column.ui.open(Page::Journey, list[0].id);
      return Piece::leftPage;
    }
    column.y += card.h + column.units(32);
    return Piece::drawn;
  }
  for (std::size_t i = 0; i < list.size(); ++i) {
    // The first card clicked ends the loop, so the cards after it are not drawn in that frame.
    if (!seriesCard(column, list[i], column.grid.card(column.x, column.y, i))) continue;
    column.ui.open(Page::Journey, list[i].id);
    return Piece::leftPage;
  }
  column.y += column.grid.height(list.size()) + column.units(10);
  return Piece::drawn;
}

}  // namespace pvw
