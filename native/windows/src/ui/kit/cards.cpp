/*
 * Places picture cards in a grid and fills a card's picture, with a drawn landscape where
 * impl.image answers false. forWidth works out the sizes from width and scale; card and height
 * only read them, so they need a grid that came from it. The landscape's paths lie in a field of
 * 16 by 9 and are stretched to the rectangle as they are drawn.
 */
#include "ui/kit/cards.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace pvw {
namespace {

constexpr Colour placeholder{0.12f, 0.15f, 0.20f, 1};

// Two ridges and a road, in a field of 16 by 9.
struct Hills {
  platform::Path far = ridge(4.6f, 0.9f, 0.55f, 0.4f), near = ridge(6.5f, 0.7f, 0.38f, 2.6f), road;
  Hills() {
    std::vector<Point> bends;
    // From (7, 9) at the lower edge towards (10, 6.7); the factor 1 - t takes the swing away with
    // the distance.
    for (float t = 0; t <= 1; t += 0.05f)  // it winds into the distance
      bends.push_back({7 + 3 * t + 1.3f * (1 - t) * std::sin(9 * t), 9 - 2.3f * std::sqrt(t)});
    road = platform::makePath(bends, platform::PathEnd::open);
  }
  static platform::Path ridge(float height, float rise, float pitch, float from) {
    // The lower corners come first, right before left, so that the crest can run left to right and
    // the closing edge drops at x = 16.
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

}  // namespace

// textColour needs an alpha above 0: otherwise pill writes in panelColour, the colour of the plate
// itself.
PillLook overPicture(Colour textColour) {
  return {.colour = panelColour, .fillAlpha = 0.78f, .textColour = textColour, .padding = 10, .spacing = 0};
}

void cardImage(Ui::Impl& impl, std::int32_t picture, const UiRect& rect, float cornerRadius) {
  if (!impl.image(picture, rect, cornerRadius)) drawHills(impl, rect, cornerRadius);
}

CardGrid CardGrid::forWidth(float width, float scale) {
  CardGrid grid;
  // A width of 1200 at scale 1 gives 3 columns: (1200 - 2 * 22) / 3 = 385.3 for a card, 216.8 for
  // its picture.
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
  // Rounds up: 7 cards in 3 columns are (7 + 2) / 3 = 3 rows, and no cards are 0.
  const auto n = static_cast<std::size_t>(columns);
  return static_cast<float>((count + n - 1) / n) * (cardHeight + gap);
}

}  // namespace pvw
