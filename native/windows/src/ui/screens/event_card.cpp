/*
 * Draws scheduled rides as cards and races as single rows, and moves the column down past each. A
 * card shows title, details and one way in, which depends on whether the rider is a member, has
 * the road and finds the room open. Clicks post actions or open other screens; Piece::leftPage
 * passes up to the caller when the page was left.
 */
#include "ui/screens/event_card.h"

#include "ui/kit/texts.h"
#include "ui/screens/report.h"
#include "ui/social_ui.h"

namespace pvw {
namespace {

constexpr Colour openRoomColour{0.16f, 0.13f, 0.12f, 1};
constexpr float height = 92, actionWidth = 250;

// What the rider can do about it, at the card's right.
Piece drawWayIn(PageColumn& column, const SocialEvent& event, const UiRect& area) {
  Ui& ui = column.ui;
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  const auto note = [&](std::string_view text) {
    impl.label(text, area.x + area.w, area.y + 15 * s, {.size = 16 * s, .maxWidth = area.w}, faded(ink, 0.55f),
               Align::Right);
    return Piece::drawn;
  };
  // Asked first: whoever isn't in the event's group is sent there, even if the road is on this PC.
  if (!event.member && !event.groupId.empty()) {
    if (!impl.button("See the group", area, ButtonStyle::Secondary)) return Piece::drawn;
    ui.openSocialAt(event.groupId);
    ui.post({.kind = Action::OpenGroup, .text = event.groupId});
    return Piece::leftPage;
  }
  if (!event.inCatalogue) return note(event.member ? "This road is not on this PC" : "Sign in to join");
  // A member whose room isn't open yet gets "Open the road", and the action then carries an empty
  // text2 instead of the instance.
  const bool joins = event.member && event.roomOpen;
  if (impl.button(joins ? "Join" : "Open the road", area, joins ? ButtonStyle::Primary : ButtonStyle::Secondary))
    ui.post({.kind = Action::JoinEvent, .text = event.world, .text2 = joins ? event.instance : ""});
  return Piece::drawn;
}

}  // namespace

Piece drawEventCard(PageColumn& column, const SocialEvent& event) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  const UiRect card{column.x, column.y, column.width, height * s};
  // Moved on before anything is drawn, so the early return below leaves the column past the card
  // too.
  column.y += height * s;
  impl.fillRoundRect(card, 16 * s, event.roomOpen ? openRoomColour : listRowColour);
  // The texts end 376 units from the card's right edge. The "…" button begins at 20 + 250 + 66 =
  // 336, which leaves a gap of 40.
  const float x = card.x + 24 * s, room = card.w - 400 * s;
  impl.label(event.title, x, card.y + 16 * s, {.size = 22 * s, .weight = 600, .maxWidth = room}, ink);
  impl.label(joinDots({event.when, event.worldName, event.groupName}, "  ·  "), x, card.y + 52 * s,
             {.size = 16 * s, .maxWidth = room}, event.roomOpen ? accent : faded(secondaryText, 0.9f));

  const UiRect area{card.x + card.w - (20 + actionWidth) * s, card.y + 20 * s, actionWidth * s, 52 * s};
  // Nothing more may be drawn here once the click has opened another page.
  if (drawWayIn(column, event, area) == Piece::leftPage) return Piece::leftPage;
  // Only for the events of others, and only with an id that the report can name.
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
