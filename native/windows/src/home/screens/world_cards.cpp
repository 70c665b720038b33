#include "home/screens/world_cards.h"

#include <algorithm>
#include <cmath>

#include "pv/base/format.h"
#include "ui/navigation.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "worlds/catalog_view.h"

namespace pvw {
namespace {

constexpr float radius = 16;
constexpr float smallPictureWidth = 480;  // pixels

// How far the rider got, along the picture's lower edge.
void drawProgress(Ui::Impl& impl, const pv::WorldEntry& world, const UiRect& card, float pictureHeight) {
  if (world.resumeM <= 0 || world.distanceM <= 0) return;
  const float s = impl.scale;
  progressBar(impl, {card.x + 12 * s, card.y + pictureHeight - 10 * s, card.w - 24 * s, 4 * s},
              world.resumeM / world.distanceM);
  const float width = impl.text("Resume", {.size = 12.5f * s, .weight = 600}).width;
  pill(impl, "Resume", card.x + card.w - width - 32 * s, card.y + 12 * s, overPicture(accent));
}

// A long title gets smaller before it is cut.
TextStyle titleStyle(Ui::Impl& impl, std::string_view title, float room) {
  const float s = impl.scale, whole = impl.text(title, {.size = 21 * s, .weight = 600}).width;
  return {.size = std::clamp(std::floor(21 * room / std::max(whole, 1.0f)), 16.0f, 21.0f) * s,
          .weight = 600,
          .maxWidth = room};
}

void drawTexts(Ui::Impl& impl, const pv::WorldEntry& world, const UiRect& card, float pictureHeight,
               bool imperial) {
  const float s = impl.scale, x = card.x + 18 * s, y = card.y + pictureHeight, room = card.w - 36 * s;
  impl.baselineLabel(world.title, x, y + 36 * s, titleStyle(impl, world.title, room), ink);
  impl.label(world.location, x, y + 44 * s, {.size = 15.5f * s, .maxWidth = room}, secondaryText);
  if (world.distanceM <= 0) return;
  const std::string size =
      pv::distanceText(world.distanceM, imperial, 1) + "   ↑ " + pv::heightText(world.ascentM, imperial);
  impl.label(size, x, y + 70 * s, {.size = 16.5f * s, .maxWidth = room}, faded(ink, 0.78f));
}

// The card with the focus: its number changes when roads or events arrive.
struct FocusedRoad {
  std::string id;
  std::int32_t number = -1, now = -1;

  void see(const std::string& road, std::int32_t drawnAs, std::int32_t focus) {
    if (road == id) now = drawnAs;
    if (drawnAs == focus && focus != number) *this = {road, focus, focus};
  }
};

// True when the card was clicked.
bool roadCard(Ui::Impl& impl, const pv::WorldEntry& world, bool selected, const UiRect& card,
              float pictureHeight, bool imperial, bool visible) {
  const float s = impl.scale;
  if (selected && impl.interactive) {  // the page opens where the rider left it
    impl.focusId = impl.nextId;
    impl.focusVisible = impl.keyboardNav = true;
    impl.ui.at(Page::Home).id.clear();
  }
  const std::int32_t number = impl.nextId;
  const Interaction state = impl.interact(card, true);
  if (impl.interactive) impl.state<FocusedRoad>().see(world.id, number, impl.focusId);
  if (!visible) return state.clicked;
  impl.fillRoundRect(card, radius * s, state.highlighted ? cardColour : listRowColour);
  const bool large = world.smallPicture < 0 || (card.w > smallPictureWidth && world.largePicture >= 0);
  cardImage(impl, large ? world.largePicture : world.smallPicture, {card.x, card.y, card.w, pictureHeight},
            radius * s);
  if (world.cached)
    pill(impl, "On this PC", card.x + 12 * s, card.y + pictureHeight - 40 * s, overPicture(ink));
  drawTexts(impl, world, card, pictureHeight, imperial);
  drawProgress(impl, world, card, pictureHeight);
  if (state.focused) impl.strokeInside(grown(card, 3 * s), (radius + 3) * s, accent, 3 * s);
  return state.clicked;
}

}  // namespace

void keepFocusOnItsRoad(Ui::Impl& impl) {
  if (!impl.interactive) return;
  FocusedRoad& road = impl.state<FocusedRoad>();
  if (road.now < 0 || road.number != impl.focusId) {
    road = {};
  } else {
    impl.keyboardNav |= road.now != road.number;  // the page follows it
    impl.focusId = road.number = road.now;
  }
  road.now = -1;
}

bool roadGrid(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const PageScroll& page, const CardGrid& grid,
              std::span<const std::int32_t> indexes, float x, float y) {
  for (std::size_t place = 0; place < indexes.size(); ++place) {
    const std::int32_t index = indexes[place];
    const UiRect card = grid.card(x, y, place);
    const pv::WorldEntry& world = frame.catalog->list->worlds[static_cast<std::size_t>(index)];
    if (!roadCard(impl, world, world.id == ui.about(Page::Home), card, grid.pictureHeight, frame.imperial,
                  page.shows(card)))
      continue;
    ui.at(Page::Route).id = world.id;
    ui.post({.kind = Action::OpenWorld, .id = world.id});
    go(ui, Page::Route, Way::Road);
    return false;
  }
  return true;
}

}  // namespace pvw
