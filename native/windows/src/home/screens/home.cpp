// What a rider sees first: the next ride, and all worlds.
#include "home/home_view.h"

#include <algorithm>

#include "home/screens/home_pieces.h"
#include "home/screens/world_cards.h"
#include "sensors/sensor_view.h"
#include "ui/header.h"
#include "ui/kit/figures.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "worlds/route_profile.h"

namespace pvw {
namespace {

struct HeroProfile {
  ProfileCache cache;
};

const HomeView& homeOf(const UiFrame& frame) {
  static const HomeView none;
  return frame.home && frame.home->present ? *frame.home : none;
}

std::string_view bannerText(const UiFrame& frame) {
  const HomeView& home = homeOf(frame);
  if (!frame.catalog->statusLine.empty()) return frame.catalog->statusLine;
  if (!home.offline) return {};
  return "No connection: the roads on this PC ride as usual. Rides are kept here and sent to your account "
         "when the network is back.";
}

void drawBanner(PageColumn& column) {
  const std::string_view text = bannerText(column.frame);
  if (text.empty()) return;
  const float s = column.impl.scale;
  column.impl.fillRoundRect({column.x, column.y, column.width, 48 * s}, 14 * s, faded(secondaryText, 0.14f));
  column.impl.label(text, column.x + 18 * s, column.y + 13 * s,
                    {.size = 16 * s, .maxWidth = column.width - 36 * s}, ink);
  column.y += 62 * s;
}

// --- the large card ---

void drawNoRoads(PageColumn& column, const UiRect& card) {
  const float s = column.impl.scale;
  const std::string& status = column.frame.catalog->statusLine;
  column.impl.fillRoundRect(card, 18 * s, faded(listRowColour, 0.6f));
  column.impl.paragraph(
      status.empty() ? "No roads to show yet. Check the connection and start Pelvantir again." : status,
      card.x + 28 * s, card.y + 28 * s, card.w - 56 * s, 19 * s, faded(ink, 0.75f));
}

// What is ahead, between the texts and the button. Left out where the card is too low for it.
void drawHeroProfile(Ui::Impl& impl, const HomeView& home, float x, float width, float top, float bottom) {
  const float s = impl.scale, height = std::min(bottom - top, 96 * s);
  if (!home.profile || home.profile->ele.size() < 2 || height < 36 * s) return;
  const double length = home.profile->totalDistance;
  profileChart(impl, impl.state<HeroProfile>().cache, home.profile->ele, length,
               {x, bottom - height, width, height},
               home.resumeM > 0 && length > 0 ? home.resumeM / length : -1);
}

void drawHeroTexts(PageColumn& column, const HomeView& home, const UiRect& card) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale, x = card.x + card.w / 2 + 26 * s, y = card.y + 24 * s;
  const float width = card.x + card.w - x - 24 * s;
  impl.sectionLabel(home.headline, x, y + 12 * s, accent);
  const TextEntry& title = impl.text(home.title, {.size = 28 * s, .weight = 600, .maxWidth = width});
  impl.drawText(title, x, y + 24 * s, ink);
  const float detailTop = y + 32 * s + title.height;
  const float textsEnd =
      detailTop + impl.paragraph(home.detail, x, detailTop, width, 16 * s, faded(ink, 0.8f));
  const float fitnessTop = card.y + card.h - 116 * s;
  drawHeroProfile(impl, home, x, width, textsEnd + 14 * s,
                  home.fitnessLine.empty() ? fitnessTop + 14 * s : fitnessTop - 10 * s);
  impl.label(home.fitnessLine, x, fitnessTop, {.size = 15.5f * s, .weight = 600, .maxWidth = width},
             secondaryText);
}

void drawHero(PageColumn& column, const HomeView& home, const UiRect& card) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  const UiRect picture{card.x, card.y, card.w / 2, card.h};
  impl.fillRoundRect(card, 18 * s, listRowColour);
  // First in the order of the keys: Enter goes on with what is proposed.
  const float left = card.x + card.w / 2 + 26 * s;
  if (impl.button(home.action, {left, card.y + card.h - 82 * s, card.x + card.w - left - 24 * s, 58 * s},
                  ButtonStyle::Primary))
    column.ui.post({.kind = Action::Choice, .text = "hero", .value = 0});
  if (impl.listRow(picture, 18 * s))
    column.ui.post({.kind = Action::Choice, .text = "hero-open", .value = 0});
  cardImage(impl, home.picture, picture, 18 * s);
  if (home.picture < 0 && home.kind == pv::HomeCardKind::workout)
    impl.label("WORKOUT", picture.x + picture.w / 2, picture.y + picture.h / 2 - 14 * s,
               {.size = 22 * s, .weight = 600}, faded(accent, 0.6f), Align::Centre);
  drawHeroTexts(column, home, card);
}

void drawHeroRow(PageColumn& column) {
  const float s = column.impl.scale;
  const HomeView& home = homeOf(column.frame);
  const bool proposal = home.kind != pv::HomeCardKind::none;
  const float rider = riderCardWidth(column);
  const float height = std::clamp(0.3f * column.impl.height, 260 * s, 330 * s);
  const UiRect card{column.x, column.y, column.width - (rider > 0 ? rider + 20 * s : 0), height};
  if (proposal)
    drawHero(column, home, card);
  else if (column.frame.catalog->list->worlds.empty())
    drawNoRoads(column, card);
  else if (rider <= 0)
    return;
  if (rider > 0) drawRiderCard(column, {column.x + column.width - rider, column.y, rider, height});
  column.y += height + 18 * s;
}

void drawTrainerStrip(PageColumn& column) {
  if (!column.frame.sensors || column.frame.sensors->hasTrainer) return;
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  impl.fillRoundRect({column.x, column.y, column.width, 54 * s}, 14 * s, faded(secondaryText, 0.10f));
  impl.label("No trainer  ·  rides on simulated power are not saved", column.x + 20 * s, column.y + 15 * s,
             {.size = 17 * s, .maxWidth = column.width - 230 * s}, ink);
  const UiRect button{column.x + column.width - 180 * s, column.y + 7 * s, 170 * s, 40 * s};
  column.y += 76 * s;
  if (!impl.button("Connect", button, ButtonStyle::Secondary)) return;
  column.ui.post(Action::FindSensors);
  column.ui.openSheet(Sheet::Sensors);
}

// --- roads ---

struct RoadLists {
  std::vector<std::int32_t> ours, riders;
};

// A stage of a series is reached through it.
RoadLists splitRoads(const UiFrame& frame) {
  RoadLists lists;
  const std::vector<pv::WorldEntry>& worlds = frame.catalog->list->worlds;
  for (std::size_t i = 0; i < worlds.size(); ++i) {
    const pv::WorldEntry& world = worlds[i];
    if (world.part || (world.collection >= 0 && frame.collections)) continue;
    (world.virtualWorld ? lists.riders : lists.ours).push_back(static_cast<std::int32_t>(i));
  }
  return lists;
}

// A row that is not full has larger cards instead of a hole.
CardGrid gridFor(const PageColumn& column, std::size_t roads) {
  CardGrid grid = column.grid;
  if (grid.columns != 4 || roads != 3) return grid;
  const float texts = grid.cardHeight - grid.pictureHeight;
  grid.columns = 3;
  grid.cardWidth = (column.width - 2 * grid.gap) / 3;
  grid.pictureHeight = grid.cardWidth * 9 / 16;
  grid.cardHeight = grid.pictureHeight + texts;
  return grid;
}

Piece drawRoads(PageColumn& column) {
  const RoadLists lists = splitRoads(column.frame);
  if (lists.ours.empty() && lists.riders.empty()) return Piece::drawn;
  column.header("Roads");
  const struct {
    const char* name;
    const std::vector<std::int32_t>& indexes;
  } groups[] = {{"PELVANTIR", lists.ours}, {"BUILT BY RIDERS", lists.riders}};
  for (const auto& group : groups) {
    if (group.indexes.empty()) continue;
    column.smallCapitals(group.name);
    const CardGrid grid = gridFor(column, group.indexes.size());
    if (!roadGrid(column.ui, column.impl, column.frame, column.page, grid, group.indexes, column.x, column.y))
      return Piece::leftPage;
    column.y += grid.height(group.indexes.size()) + column.units(6);
  }
  return Piece::drawn;
}

void drawFooter(PageColumn& column) {
  const float s = column.impl.scale;
  column.y += 10 * s;
  std::string keys = "Arrows / Tab move  ·  Enter opens  ·  F1 keys  ·  F11 fullscreen";
  if (column.impl.tabs.size() > 1) keys = "Ctrl + 1 … 4 switch tabs  ·  " + keys;
  column.impl.label(keys, column.x, column.y, {.size = 14.5f * s, .maxWidth = column.width},
                    faded(ink, 0.45f));
  column.y += 40 * s;
}

void drawHeader(PageColumn& column) {
  Ui::Impl& impl = column.impl;
  impl.fillRoundRect({0, 0, impl.width, pageHeaderHeight * impl.scale}, 0, panelColour);
  topBar(column.ui, impl, column.frame);
  accountChip(column.ui, impl, column.frame);
  drawUpdateNotice(column);
}

void drawHome(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  const UpdateState update = frame.catalog->updateState;
  if (update == UpdateState::restarting) impl.interactive = false;  // until the program is back
  PageScroll page(impl);
  if (update != UpdateState::none &&
      contains(updateNoticePlace(impl, *frame.catalog), impl.pointerX, impl.pointerY))
    impl.hitArea = UiRect();  // the notice's clicks are none on the roads below
  PageColumn column{ui, impl, frame, page, {}, 64 * s, impl.width - 128 * s, page.top()};
  column.grid = CardGrid::forWidth(column.width, s);

  if (homeOf(frame).sample) {
    sampleMark(impl, column.x, column.y - 6 * s);
    column.y += 14 * s;
  }
  drawBanner(column);
  drawHeroRow(column);
  drawTrainerStrip(column);
  for (const auto piece : {drawEvents, drawSeries, drawRoads, drawYourRoads, drawTours})
    if (piece(column) == Piece::leftPage) return;
  drawFooter(column);
  page.finish(column.y);
  if (!frame.catalog->list->worlds.empty()) impl.scrollJump = false;
  drawHeader(column);
  keepFocusOnItsRoad(impl);
}

bool hasCatalogue(const UiFrame& frame) {
  return frame.catalog && frame.catalog->list;
}

}  // namespace

ScreenFamily homeScreens() {
  return {.pages = {{.number = Page::Home,
                     .draw = drawHome,
                     .shownWhen = hasCatalogue,
                     .tab = Page::Home,
                     .tabText = "Ride",
                     .tabPlace = 1,
                     .scrolls = true,
                     .hasFirst = true,
                     .switchesUnits = true,
                     .opensFiles = true}}};
}

}  // namespace pvw
