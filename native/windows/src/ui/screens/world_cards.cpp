#include "ui/screens/world_cards.h"

#include <algorithm>
#include <cmath>

#include "home/home_view.h"
#include "pv/base/format.h"
#include "ui/navigation.h"
#include "ui/ui_frame.h"

namespace pvw {
namespace {

constexpr Colour placeholder{0.12f, 0.15f, 0.20f, 1};
constexpr float radius = 16;
constexpr float smallPictureWidth = 480;  // pixels

// Two ridges and a road, in a field of 16 by 9.
struct Hills {
  platform::Path far = ridge(4.6f, 0.9f, 0.55f, 0.4f), near = ridge(6.5f, 0.7f, 0.38f, 2.6f), road;
  Hills() {
    constexpr Point bends[] = {{6.2f, 9},     {7.9f, 8.3f},  {9.6f, 7.9f},  {9.9f, 7.55f},
                               {9.2f, 7.25f}, {9.3f, 6.95f}, {10.1f, 6.75f}};
    road = platform::makePath(bends, platform::PathEnd::open);
  }
  static platform::Path ridge(float height, float rise, float pitch, float from) {
    std::vector<Point> points{{16, 9}, {0, 9}};
    for (float x = 0; x <= 16; x += 0.25f)
      points.push_back({x, height - rise * (std::sin(pitch * x + from) + 0.3f * std::sin(2.7f * pitch * x))});
    return platform::makePath(points, platform::PathEnd::closed);
  }
};

// In place of a picture that isn't on this PC.
void drawHills(Ui::Impl& impl, const UiRect& rect, float cornerRadius) {
  const Hills& hills = impl.state<Hills>();
  const platform::Transform place{rect.w / 16, 0, 0, rect.h / 9, {rect.x, rect.y}};
  impl.fillRoundRect(rect, cornerRadius, placeholder);
  impl.canvas->pushClip(rect, cornerRadius);
  impl.canvas->fill(hills.far, place, Colour{0.15f, 0.20f, 0.25f, 1});
  impl.canvas->fill(hills.near, place, Colour{0.16f, 0.25f, 0.24f, 1});
  impl.canvas->stroke(hills.road, place, std::max(rect.h / 60, 1.0f), faded(ink, 0.35f));
  impl.canvas->popClip();
}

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

// True when the card was clicked.
bool roadCard(Ui::Impl& impl, const pv::WorldEntry& world, bool selected, const UiRect& card,
              float pictureHeight, bool imperial, bool visible) {
  const float s = impl.scale;
  if (selected && impl.interactive) {  // the page opens where the rider left it
    impl.focusId = impl.nextId;
    impl.focusVisible = impl.keyboardNav = true;
    impl.homeSelection.clear();
  }
  const Interaction state = impl.interact(card, true);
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

PillLook overPicture(Colour textColour) {
  return {.colour = panelColour, .fillAlpha = 0.78f, .textColour = textColour, .padding = 10, .spacing = 0};
}

void cardImage(Ui::Impl& impl, std::int32_t picture, const UiRect& rect, float cornerRadius) {
  if (!impl.image(picture, rect, cornerRadius)) drawHills(impl, rect, cornerRadius);
}

CardGrid CardGrid::forWidth(float width, float scale) {
  CardGrid grid;
  grid.columns = width > 1500 * scale ? 4 : width > 1000 * scale ? 3 : 2;
  grid.gap = 22 * scale;
  const auto columns = static_cast<float>(grid.columns);
  grid.cardWidth = (width - (columns - 1) * grid.gap) / columns;
  grid.pictureHeight = grid.cardWidth * 9 / 16;
  grid.cardHeight = grid.pictureHeight + 108 * scale;
  return grid;
}

UiRect CardGrid::card(float x, float y, std::size_t place) const {
  const auto row = static_cast<float>(place / static_cast<std::size_t>(columns));
  const auto column = static_cast<float>(place % static_cast<std::size_t>(columns));
  return {x + column * (cardWidth + gap), y + row * (cardHeight + gap), cardWidth, cardHeight};
}

float CardGrid::height(std::size_t count) const {
  const auto n = static_cast<std::size_t>(columns);
  return static_cast<float>((count + n - 1) / n) * (cardHeight + gap);
}

bool roadGrid(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const PageScroll& page, const CardGrid& grid,
              std::span<const std::int32_t> indexes, float x, float y) {
  for (std::size_t place = 0; place < indexes.size(); ++place) {
    const std::int32_t index = indexes[place];
    const UiRect card = grid.card(x, y, place);
    const pv::WorldEntry& world = (*frame.catalog->worlds)[static_cast<std::size_t>(index)];
    if (!roadCard(impl, world, world.id == impl.homeSelection, card, grid.pictureHeight, frame.imperial,
                  page.shows(card)))
      continue;
    ui.selectedWorld = world.id;
    ui.post({.kind = Action::OpenWorld, .id = world.id});
    go(ui, Page::Route, Way::Road);
    return false;
  }
  return true;
}

}  // namespace pvw
