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

constexpr float radius = 16;

std::string statusLine(const CollectionView& collection, bool imperial) {
  const auto stages = static_cast<int>(collection.stages.size());
  const std::string ridden =
      pv::formatString("%d of %d stages ridden  ·  ", collection.completedCount, stages);
  const std::string length = pv::distanceText(collection.distanceM, imperial, 1);
  if (collection.ridableCount < stages)
    return ridden + std::to_string(collection.ridableCount) + " published  ·  " + length;
  return ridden + length + "  ↑ " + pv::heightText(collection.ascentM, imperial);
}

void drawPictureTexts(Ui::Impl& impl, const CollectionView& collection, const UiRect& card,
                      float pictureHeight) {
  const float s = impl.scale;
  pill(impl,
       std::string(collectionKindLabel(collection)) + " · " + std::to_string(collection.stages.size()) +
           " STAGES",
       card.x + 12 * s, card.y + 12 * s, overPicture(secondaryText));
  if (collection.completedCount > 0 || collection.riddenM > 0)
    progressBar(impl, {card.x + 12 * s, card.y + pictureHeight - 8 * s, card.w - 24 * s, 4 * s},
                collection.ridableM > 0 ? collection.riddenM / collection.ridableM : 0);
  if (collection.resumeStage < 0) return;
  const PillLook look = overPicture(accent);
  pill(impl, "Resume", card.x + card.w - 12 * s - pillWidth(impl, "Resume", look), card.y + 12 * s, look);
}

// True when the card was clicked.
bool seriesCard(const PageColumn& column, const CollectionView& collection, const UiRect& card) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale, pictureHeight = column.grid.pictureHeight;
  const Interaction state = impl.interact(card, true);
  if (!column.page.shows(card)) return state.clicked;
  // Another card behind it: there is more than one road here.
  impl.strokeInside({card.x + 6 * s, card.y - 6 * s, card.w - 12 * s, 12 * s}, 8 * s, faded(ink, 0.25f),
                    std::max(s, 1.0f));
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

Piece drawSeries(PageColumn& column) {
  if (!column.frame.collections || column.frame.collections->list.empty()) return Piece::drawn;
  const std::vector<CollectionView>& list = column.frame.collections->list;
  column.header("Series", "Stages in order. Each one ends where the next begins.");
  for (std::size_t i = 0; i < list.size(); ++i) {
    if (!seriesCard(column, list[i], column.grid.card(column.x, column.y, i))) continue;
    column.ui.open(Page::Journey, list[i].id);
    return Piece::leftPage;
  }
  column.y += column.grid.height(list.size()) + column.units(10);
  return Piece::drawn;
}

}  // namespace pvw
