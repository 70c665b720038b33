// What is about to start, on the home page.
#include <algorithm>
#include <array>
#include <map>

#include "home/home_view.h"
#include "pv/base/dates.h"
#include "races/screens/race_screens.h"
#include "rider/sign_in.h"
#include "social/screens/event_card.h"
#include "social/screens/social_page.h"
#include "ui/kit/texts.h"
#include "ui/navigation.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// In units before scaling: drawEvents multiplies it by the scale. buttonOf measures up from the
// lower edge, so at scale 1 the button takes 110 to 154 of the 170, and the texts of drawTexts
// have to end above that.
constexpr float cardHeight = 170;

// The three views own nothing, so what they point to must outlive the call of drawTexts. The parts
// of the line are strings of their own, because callers put them together on the spot.
struct Texts {
  std::string_view world, mark, title;
  std::array<std::string, 3> line;  // the first always fits, the last ones give way where the card is narrow
  bool open = false;                // it can be joined now
};

// Parts are added in order and the first one too wide ends the line, so a later short part never
// takes the place of an earlier one. The first part goes in unmeasured; the label that draws the
// line gets the maximum width for that case.
std::string fittingLine(Ui::Impl& impl, const std::array<std::string, 3>& parts, const TextStyle& style) {
  std::string line = parts[0];
  for (std::size_t i = 1; i < parts.size(); ++i) {
    std::string longer = joinDots({line, parts[i]}, "  ·  ");
    // Measured by size alone, without the maximum width in the style, so that the full width is
    // what gets compared with the limit.
    if (impl.text(longer, {.size = style.size}).width > style.maxWidth) break;
    line = std::move(longer);
  }
  return line;
}

// The picture takes the right 34 % of the card. At scale 1 a card 500 wide has its picture from
// 330 on, and room is 294, so texts run from 20 to 314 and stay 16 clear of the picture.
void drawTexts(const PageColumn& column, const UiRect& card, const Texts& texts, std::size_t shownBefore) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale, picture = 0.34f * card.w, x = card.x + 20 * s, room = card.w - picture - 36 * s;
  impl.fillRoundRect(card, 16 * s, texts.open ? openRoomColour : listRowColour);
  roadPicture(column, texts.world, {card.x + card.w - picture, card.y, picture, card.h}, 16 * s, shownBefore);
  impl.sectionLabel(texts.mark, x, card.y + 30 * s, texts.open ? accent : faded(ink, 0.6f));
  impl.label(texts.title, x, card.y + 38 * s, {.size = 20 * s, .weight = 600, .maxWidth = room}, ink);
  const TextStyle style = {.size = 15 * s, .maxWidth = room};
  impl.label(fittingLine(impl, texts.line, style), x, card.y + 70 * s, style,
             texts.open ? accent : faded(secondaryText, 0.9f));
}

// The 0.66 is the part of the card left of the picture, less a margin of 20 on both sides. At
// scale 1 a card 400 wide gets a button of 224, and one 500 wide would get 290 but is held at 260.
UiRect buttonOf(const UiRect& card, float s) {
  return {card.x + 20 * s, card.y + card.h - 60 * s, std::min(0.66f * card.w - 40 * s, 260 * s), 44 * s};
}

// The result of drawWayIn is passed on as it is: drawEvents must learn when the button has left
// the page, to stop drawing there.
Piece drawEvent(PageColumn& column, const SocialEvent& event, const UiRect& card, std::size_t shownBefore) {
  const bool begun = event.startsAt < serviceClock(communityOf(column.frame));
  drawTexts(column, card,
            {event.world,
             !event.roomOpen ? "RIDE"
             : begun         ? "RIDE  ·  ROOM OPEN"
                             : "STARTING NOW",
             event.title,
             {event.when, event.worldName, event.groupName},
             event.roomOpen},
            shownBefore);
  return drawWayIn(column, event, buttonOf(card, column.impl.scale), Align::Left);
}

// Who comes back from a race finds his result where the race stood. An earlier one makes room for what comes.
std::vector<UpcomingItem> shownItems(const SocialState& state) {
  std::vector<UpcomingItem> items = upcoming(state);
  // All races with a result go out first, so the one put back below can't stand in the list twice.
  std::erase_if(items, [](const UpcomingItem& item) { return item.race && item.race->result; });
  // Points into the list held by the state, so the items are good only as long as that list stays
  // unchanged. Of results that start at 100 and 200 the one at 200 is kept; of two with the same
  // start, the first in the list.
  const ListedRace* last = nullptr;
  for (const ListedRace& race : state.races.list)
    if (race.result && !isPast(race, serviceClock(state)) && (!last || race.startsAt > last->startsAt))
      last = &race;
  // At the front, because drawEvents shows no more than the first one or two items.
  if (last) items.insert(items.begin(), {.race = last});
  return items;
}

void drawRace(PageColumn& column, const pv::social::Race& race, const UiRect& card, std::size_t shownBefore) {
  const double now = serviceClock(communityOf(column.frame));
  // A result closes the race here even though the time when its room opened has passed.
  const bool open = !race.result && race.roomOpensAt <= now;
  const std::string when = pv::eventTimeText(race.startsAt), host = raceHostLabel(race);
  const std::string entered = race.entered.empty() ? "" : "you are in " + race.entered;
  drawTexts(column, card,
            {race.world, open ? "RACE  ·  ROOM OPEN" : "RACE", race.title,
             race.result ? std::array{resultText(*race.result), when, host} : std::array{when, entered, host},
             open},
            shownBefore);
  const UiRect button = buttonOf(card, column.impl.scale);
  // The race on the card may be missing from the list of the community, so the pointer is tested
  // before its installed flag is read.
  const ListedRace* own = communityOf(column.frame).races.find(race.id);
  // Joining takes all three: mayJoin agrees with the clock, the race is in the list, and it is
  // installed. In every other case the button leads to the page of the race, as "Enter" or, for
  // who has entered already, as "Details".
  if (mayJoin(race, now) && own && own->installed) {
    if (column.impl.button("Join the race", button, ButtonStyle::Primary))
      postRace(column.ui, "join", race.id);
  } else if (column.impl.button(race.entered.empty() ? "Enter" : "Details", button, ButtonStyle::Secondary)) {
    openRace(column.ui, race.id);
  }
}

// Only an answer tells that nothing is scheduled.
std::string_view whyAlone(const SocialState& state) {
  // An error in either fetch wins, even when the other has answered. With the races loaded and the
  // rides still on their way, neither sentence would be true, so the neutral title stands.
  const SocialFetch &races = state.races.fetch, &rides = state.eventsFetch;
  if (!races.error.empty() || !rides.error.empty()) return "WHAT IS SCHEDULED CAN’T BE KNOWN NOW";
  return races.loaded && rides.loaded ? "NOTHING SCHEDULED YET" : "RACE ANY TIME";
}

// Alone, the card has the whole width of the column, and the picture grows from 34 % to half of
// it. Next to other cards it keeps the measures that drawTexts uses, so that the row looks even.
void drawRaceAnyTime(PageColumn& column, const UiRect& card, bool alone) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  const float picture = (alone ? 0.5f : 0.34f) * card.w;
  impl.fillRoundRect(card, 16 * s, listRowColour);
  roadPicture(column, someRoad(column, 1), {card.x + card.w - picture, card.y, picture, card.h}, 16 * s);
  impl.sectionLabel(alone ? whyAlone(communityOf(column.frame)) : "RACE ANY TIME", card.x + 20 * s,
                    card.y + 30 * s, accent);
  impl.paragraph("Start a race now or at a time you pick. Anyone can join.", card.x + 20 * s, card.y + 44 * s,
                 card.w - picture - 40 * s, 15 * s, faded(ink, 0.8f));
  // The form opens from the function handed to requireSignIn, not from the click itself, because
  // this card is also shown to riders who are only offered an account.
  if (impl.button("Schedule a race", buttonOf(card, s), ButtonStyle::Primary))
    requireSignIn(column.ui, column.frame, [](Ui& ui) { openScheduleRace(ui, ""); });
}

}  // namespace

// The items point into the state of the community, and the return value tells the caller whether
// the page was left while drawing.
Piece drawEvents(PageColumn& column) {
  const SocialState& state = communityOf(column.frame);
  const std::vector<UpcomingItem> items = shownItems(state);
  const bool canEnter = state.signedIn || column.frame.account.offered;
  const bool races = canEnter && column.ui.hasSheet(Sheet::ScheduleRace);
  // Leaves before the header is drawn, so an empty piece takes no room. It also makes sure that
  // there is at least one card below, since the width is divided by their number.
  if (!state.available || (items.empty() && !races)) return Piece::drawn;

  column.header("Events", "Races and rides with a start time. Anyone can join.");
  const float s = column.impl.scale;
  if (column.impl.button("See all  ›",
                         {column.x + column.width - 170 * s, column.y - 54 * s, 170 * s, 40 * s},
                         ButtonStyle::Quiet)) {
    go(column.ui, Page::Events, Way::Tab);
    column.ui.post(Action::TabShown, 4);
    return Piece::leftPage;
  }
  // With fewer than three columns one event is shown, otherwise two; the card for a new race comes
  // on top of that.
  const std::size_t most = column.grid.columns < 3 ? 1 : 2, shown = std::min(items.size(), most);
  // The cards share the width evenly, whatever the grid says. Three places in a column of 1000
  // with gaps of 20 get (1000 - 40) / 3 = 320 each.
  const auto places = static_cast<float>(shown + (races ? 1 : 0));
  UiRect card{column.x, column.y, (column.width - (places - 1) * column.grid.gap) / places, cardHeight * s};
  // Counts per world how often its road was pictured already, so that roadPicture can tell a
  // repeat from the first. Two events on one road pass 0 and 1, or 2 and 3 when it is also the
  // road of the large card.
  std::map<std::string_view, std::size_t> shownBefore;
  // The large card above shows a road's picture and profile.
  if (column.frame.home) shownBefore[column.frame.home->world] = 2;
  // The card itself moves right with each turn, so after the loop it stands on the free place that
  // drawRaceAnyTime takes.
  for (std::size_t i = 0; i < shown; ++i, card.x += card.w + column.grid.gap) {
    // An item without a race is taken to hold an event, which is read without a test.
    if (items[i].race)
      drawRace(column, *items[i].race, card, shownBefore[items[i].race->world]++);
    else if (drawEvent(column, *items[i].event, card, shownBefore[items[i].event->world]++) ==
             Piece::leftPage)
      return Piece::leftPage;
  }
  if (races) drawRaceAnyTime(column, card, shown == 0);
  column.y += card.h + 32 * s;
  return Piece::drawn;
}

}  // namespace pvw
