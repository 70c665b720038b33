#include "social/screens/event_card.h"

#include <algorithm>

#include "platform/clock.h"
#include "social/screens/report.h"
#include "social/social_ui.h"
#include "ui/kit/cards.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "worlds/catalog_view.h"

namespace pvw {

std::vector<UpcomingItem> upcoming(const SocialState& state) {
  const auto now = static_cast<double>(platform::nowMs());
  std::vector<UpcomingItem> items;
  for (const SocialEvent& event : state.events) items.push_back({.event = &event});
  for (const pv::social::Race& race : state.races.list)
    if (race.entriesCloseAt >= now) items.push_back({.race = &race});
  std::ranges::stable_sort(items, {}, [](const UpcomingItem& item) {
    return item.race ? item.race->startsAt : item.event->startsAt;
  });
  return items;
}

Piece drawWayIn(PageColumn& column, const SocialEvent& event, const UiRect& area, Align side) {
  Ui& ui = column.ui;
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  const auto note = [&](std::string_view text) {
    impl.label(text, side == Align::Right ? area.x + area.w : area.x, area.y + area.h / 2 - 11 * s,
               {.size = 16 * s, .maxWidth = area.w}, faded(ink, 0.55f), side);
    return Piece::drawn;
  };
  if (!event.member && !event.groupId.empty()) {
    if (!impl.button("See the group", area, ButtonStyle::Secondary)) return Piece::drawn;
    ui.open(Page::Group, event.groupId);
    ui.post({.kind = Action::OpenGroup, .text = event.groupId});
    return Piece::leftPage;
  }
  constexpr std::string_view noRoad = "This road is not on this PC";
  if (!event.inCatalogue)
    return note(event.member ? noRoad : Ui::signInText(column.frame, "Sign in to join", noRoad));
  const bool joins = event.member && event.roomOpen;
  if (impl.button(joins ? "Join" : "Open the road", area,
                  joins ? ButtonStyle::Primary : ButtonStyle::Secondary))
    ui.post({.kind = Action::JoinEvent, .text = event.world, .text2 = joins ? event.instance : ""});
  return Piece::drawn;
}

void roadPicture(const PageColumn& column, std::string_view world, const UiRect& rect, float radius) {
  std::int32_t picture = -1;
  if (const CatalogView* catalog = column.frame.catalog; catalog && catalog->worlds) {
    const auto found = std::ranges::find(*catalog->worlds, world, &pv::WorldEntry::id);
    if (found != catalog->worlds->end())
      picture = found->smallPicture >= 0 ? found->smallPicture : found->largePicture;
  }
  cardImage(column.impl, picture, rect, radius);
}

std::string someRoad(const PageColumn& column, std::size_t place) {
  const CatalogView* catalog = column.frame.catalog;
  if (!catalog || !catalog->worlds || catalog->worlds->empty()) return "";
  return (*catalog->worlds)[place % catalog->worlds->size()].id;
}

Piece drawEventCard(PageColumn& column, const SocialEvent& event) {
  constexpr float height = 108, pictureWidth = 192, actionWidth = 250;
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  const UiRect card{column.x, column.y, column.width, height * s};
  column.y += height * s;
  impl.fillRoundRect(card, 16 * s, event.roomOpen ? openRoomColour : listRowColour);
  roadPicture(column, event.world, {card.x, card.y, pictureWidth * s, card.h}, 16 * s);
  const float x = card.x + (pictureWidth + 24) * s, room = card.w - (pictureWidth + 400) * s;
  impl.label(event.title, x, card.y + 24 * s, {.size = 22 * s, .weight = 600, .maxWidth = room}, ink);
  impl.label(joinDots({event.when, event.worldName, event.groupName}, "  ·  "), x, card.y + 60 * s,
             {.size = 16 * s, .maxWidth = room}, event.roomOpen ? accent : faded(secondaryText, 0.9f));

  const UiRect area{card.x + card.w - (20 + actionWidth) * s, card.y + 28 * s, actionWidth * s, 52 * s};
  if (drawWayIn(column, event, area, Align::Right) == Piece::leftPage) return Piece::leftPage;
  if (!event.mine && !event.id.empty() &&
      impl.button("…", {area.x - 66 * s, area.y + 4 * s, 54 * s, 44 * s}, ButtonStyle::Quiet))
    openReport(column.ui, {"event", event.id, "Event: " + event.title, "the rider who scheduled it"});
  return Piece::drawn;
}

void drawRaceRow(PageColumn& column, const pv::social::Race& race, std::string_view detail) {
  if (column.impl.button(race.title, {column.x, column.y, column.width, column.units(56)}, ButtonStyle::Row,
                         {.detail = detail}))
    openRace(column.ui, race.id);
  column.y += column.units(56);
}

}  // namespace pvw
