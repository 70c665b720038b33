// The Groups tab: the rider's groups, those to join, and what is coming up.
#include <algorithm>
#include <map>

#include "pv/base/dates.h"
#include "rider/sign_in.h"
#include "rooms/screens/riding.h"
#include "social/screens/event_card.h"
#include "social/screens/schedule_ride.h"
#include "social/screens/social_screens.h"
#include "ui/kit/figures.h"
#include "ui/kit/texts.h"
#include "ui/navigation.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

using pv::social::GroupSummary;

constexpr Colour foundersColour{0.16f, 0.13f, 0.12f, 1}, suspendedColour{0.22f, 0.12f, 0.10f, 1};

// Places both buttons back from the right edge, so they stay put however wide the column is. The
// second begins 512 units from the edge and is 270 wide, so it ends at 242 and leaves 12 units
// before the first, which begins at 230. Ends by moving column.y down for the next piece.
void drawTitle(PageColumn& column, const SocialState& state) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale, right = column.x + column.width;
  const float title = impl.label("Groups", column.x, column.y, {.size = 46 * s, .weight = 600}, ink);
  // label() hands back the width of the drawn text, so the mark follows the title at a fixed
  // distance at every scale.
  if (state.sampleData) sampleMark(impl, column.x + title + 24 * s, column.y + 26 * s);
  if (impl.button("Create a group", {right - 230 * s, column.y + 6 * s, 230 * s, 52 * s},
                  ButtonStyle::Primary))
    requireSignIn(column.ui, column.frame, openNewGroup);
  if (impl.button("I have an invitation", {right - 512 * s, column.y + 6 * s, 270 * s, 52 * s},
                  ButtonStyle::Secondary))
    requireSignIn(column.ui, column.frame, openJoinByInvitation);
  column.y += 84 * s;
}

// Shows one line at most, the first that applies. An error comes before the loading text, and a
// reload of groups that are already there shows no loading text, because loaded is still true
// then.
void drawStatus(PageColumn& column, const SocialState& state) {
  const SocialFetch& fetch = state.groupsFetch;
  const Colour quiet = faded(secondaryText, 0.95f);
  if (!state.available)
    wrapped(column, "Groups need the network session of the app (not available in this mode).", 18, quiet,
            16);
  else if (!fetch.error.empty())
    wrapped(column, fetch.error, 18, accent, 16);
  else if (fetch.loading && !fetch.loaded)
    wrapped(column, "Loading groups…", 18, quiet, 16);
  else if (!state.signedIn)
    wrapped(column,
            signInText(column.frame, "Sign in to see the groups you are in. Open ones are listed below.",
                       "Open groups are listed below."),
            18, quiet, 16);
}

// Leaves column.y alone, so the caller must make room for the 42 units of a button. With the
// support button drawn, the guidelines move right by 222, its width of 210 and a gap of 12;
// without it they start at x itself.
void linkButtons(PageColumn& column, const SocialState& state, float x, float y, const char* first) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  // The string_view makes this a comparison of characters; == on two plain char pointers would
  // compare addresses.
  const bool support = std::string_view(first) == "support" && !state.supportUrl.empty();
  if (support && impl.button("Contact support", {x, y, 210 * s, 42 * s}, ButtonStyle::Quiet))
    column.ui.post({.kind = Action::Moderation, .text = "support"});
  if (!state.guidelinesUrl.empty() &&
      impl.button("Community guidelines", {x + (support ? 222 * s : 0), y, 260 * s, 42 * s},
                  ButtonStyle::Quiet))
    column.ui.post({.kind = Action::Moderation, .text = "guidelines"});
}

// Without a text it takes no space at all.
void drawStanding(PageColumn& column, const SocialState& state) {
  if (state.standing.text.empty()) return;
  Ui::Impl& impl = column.impl;
  const float s = impl.scale, width = std::min(1000 * s, column.width);
  // The text is laid out before the box is drawn because its wrapped height decides the height of
  // the box. The other 86 units are 14 above the text, 14 below it, 42 for the buttons and 16
  // under them.
  const TextEntry& text =
      impl.text(state.standing.text, {.size = 16 * s, .maxWidth = width - 48 * s, .wrap = true});
  const UiRect box{column.x, column.y, width, text.height + 86 * s};
  impl.fillRoundRect(box, 14 * s, state.standing.suspended ? suspendedColour : faded(accent, 0.12f));
  impl.drawText(text, box.x + 24 * s, box.y + 14 * s, ink);
  linkButtons(column, state, box.x + 24 * s, box.y + 28 * s + text.height, "support");
  column.y += box.h + 24 * s;
}

void drawJoinByCode(PageColumn& column) {
  if (!column.frame.room) return;
  const float s = column.impl.scale;
  const UiRect row{column.x, column.y, std::min(760 * s, column.width), 60 * s};
  // The row has its place already, so column.y can move on before the button is asked: 60 for the
  // row and 22 below it.
  column.y += 82 * s;
  if (column.impl.button("Join with a code", row, ButtonStyle::Row,
                         {.detail = "From whoever started the ride  ›"}))
    requireSignIn(column.ui, column.frame, [](Ui& ui) { openJoinDialog(ui, Sheet::JoinRide); });
}

// --- groups as cards ---

Piece openGroupCard(PageColumn& column, const std::string& id) {
  // Switches the page and then posts the request for the same id. Callers must hand leftPage
  // upwards without drawing more, so that nothing is added to the page just left.
  column.ui.open(Page::Group, id);
  column.ui.post({.kind = Action::OpenGroup, .text = id});
  return Piece::leftPage;
}

Piece drawFounders(PageColumn& column, const SocialState& state) {
  if (!state.showFoundersCard || state.foundersGroupId.empty()) return Piece::drawn;
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  const UiRect card{column.x, column.y, column.width, 84 * s};
  // Moves on before the buttons are asked: 84 for the card and 28 below it.
  column.y += 112 * s;
  impl.fillRoundRect(card, 16 * s, foundersColour);
  impl.label("Pelvantir Founders", card.x + 24 * s, card.y + 16 * s, {.size = 21 * s, .weight = 600}, ink);
  impl.label("Meet the first riders. An invitation, never a membership made for you.", card.x + 24 * s,
             card.y + 48 * s, {.size = 16 * s, .maxWidth = 0.6f * card.w}, secondaryText);
  const float right = card.x + card.w - 20 * s, y = card.y + 19 * s;
  if (impl.button("Have a look", {right - 312 * s, y, 170 * s, 46 * s}, ButtonStyle::Secondary))
    return openGroupCard(column, state.foundersGroupId);
  // This only posts the action; the card stays until state.showFoundersCard is false.
  if (impl.button("Not now", {right - 130 * s, y, 130 * s, 46 * s}, ButtonStyle::Quiet))
    column.ui.post(Action::FoundersCard);
  return Piece::drawn;
}

// Picks the line by what is known: the next ride, then for a group with a role its description,
// else the size. A group with a role, no ride and no description reads "No ride scheduled"; one
// without a role and a count of 0 reads "Open to join" rather than naming a number.
std::string groupLine(const GroupSummary& group) {
  if (!group.nextRide.empty()) return group.nextRide;
  if (!group.role.empty()) return group.about.empty() ? "No ride scheduled" : group.about;
  return group.members <= 0 ? "Open to join" : plural(group.members, "rider");
}

// Where the group rides next; without a ride, one of all roads: neighbours have different ones.
std::string roadOf(const PageColumn& column, const SocialState& state, const GroupSummary& group,
                   std::size_t place) {
  // Takes the first event with this group's id, so which ride counts as next depends on the order
  // of state.events.
  const auto next = std::ranges::find(state.events, group.id, &SocialEvent::groupId);
  if (next != state.events.end()) return next->world;
  return someRoad(column, place + 1);
}

using ShownRoads = std::map<std::string, std::size_t, std::less<>>;  // how often the page has shown each

// Draws one card and returns whether it was clicked; opening the group is left to the caller, so
// the card is still drawn whole in the frame of the click.
bool groupCard(PageColumn& column, const SocialState& state, const GroupSummary& group, std::size_t place,
               const UiRect& card, ShownRoads& shown) {
  Ui::Impl& impl = column.impl;
  // The picture is 21:9 at the full height of the card, but at most 42 % of its width. At a height
  // of 152 that is about 355: a card 900 wide gets all of it, one 700 wide is held to 294.
  const float s = impl.scale, picture = std::min(0.42f * card.w, card.h * 21 / 9);
  const float x = card.x + picture + 22 * s, room = card.w - picture - 44 * s;
  const bool clicked = impl.listRow(card, 16 * s);
  const std::string road = roadOf(column, state, group, place);
  // A road new to the map starts at 0, so the first picture of a road gets 0 and the second 1. The
  // event cards count in the same map, so the numbers go on from one section to the next.
  roadPicture(column, road, {card.x, card.y, picture, card.h}, 16 * s, shown[road]++);
  impl.badge(group.official    ? "OFFICIAL"
             : group.isPrivate ? "BY INVITATION"
                               : "OPEN",
             x, card.y + 22 * s, group.official ? accent : secondaryText);
  // Any other role gets no pill. The pill ends 22 units from the right edge, so its width has to
  // be known before it is drawn.
  if (group.role == "owner" || group.role == "admin") {
    const std::string_view role = group.role == "owner" ? "YOU RUN IT" : "ADMINISTRATOR";
    const PillLook look{.colour = ink};
    pill(impl, role, card.x + card.w - 22 * s - pillWidth(impl, role, look), card.y + 22 * s, look);
  }
  impl.label(group.name, x, card.y + 62 * s, {.size = 22 * s, .weight = 600, .maxWidth = room}, ink);
  const std::string text = groupLine(group);
  const std::size_t time = group.nextRide.find('\n');  // behind the ride's title it would be cut
  const TextStyle style{.size = 16 * s, .maxWidth = room};
  // When there is a ride, text is nextRide itself, so a position found in one fits the other:
  // "Hill ride\nSat 9:00" breaks at 9 and the second line starts at 10. Without a break, time is
  // npos and substr gives the whole text.
  impl.label(text.substr(0, time), x, card.y + 96 * s, style,
             group.nextRide.empty() ? secondaryText : accent);
  if (time != std::string::npos) impl.label(text.substr(time + 1), x, card.y + 118 * s, style, accent);
  return clicked;
}

// Few groups share the whole width.
Piece drawGroupGrid(PageColumn& column, const SocialState& state, const std::vector<GroupSummary>& groups,
                    ShownRoads& shown) {
  // Tells the lists apart by address, so groups has to be the vector inside state and not a copy.
  // The open groups are numbered on from the rider's own, which keeps the places given to roadOf
  // distinct across both lists.
  const std::size_t first = &groups == &state.myGroups ? 0 : state.myGroups.size();
  const float s = column.impl.scale, gap = 22 * s, height = 152 * s;
  // An empty list would give 0 columns and a division by zero further down; drawGroupList keeps it
  // out. A single group gets one column and so the full width.
  const std::size_t columns = std::min<std::size_t>(groups.size(), column.width > 1700 * s ? 3 : 2);
  const float width = (column.width - static_cast<float>(columns - 1) * gap) / static_cast<float>(columns);
  for (std::size_t i = 0; i < groups.size(); ++i) {
    const UiRect card{column.x + static_cast<float>(i % columns) * (width + gap),
                      column.y + static_cast<float>(i / columns) * (height + gap), width, height};
    if (groupCard(column, state, groups[i], first + i, card, shown))
      return openGroupCard(column, groups[i].id);
  }
  // Rounds the rows up: 5 groups in 3 columns give (5 + 2) / 3 = 2 rows. A click returns before
  // this line, which does no harm as nothing more is drawn below.
  column.y += static_cast<float>((groups.size() + columns - 1) / columns) * (height + gap) + 14 * s;
  return Piece::drawn;
}

Piece drawGroupList(PageColumn& column, const SocialState& state, std::string_view title,
                    const std::vector<GroupSummary>& groups, ShownRoads& shown) {
  // Leaves out the title as well, and guards the division in drawGroupGrid.
  if (groups.empty()) return Piece::drawn;
  sectionTitle(column, title);
  return drawGroupGrid(column, state, groups, shown);
}

// --- what is coming up ---

Piece drawUpcoming(PageColumn& column, const SocialState& state, ShownRoads& shown) {
  constexpr std::size_t most = 3;
  const std::vector<UpcomingItem> items = upcoming(state);
  if (items.empty()) {
    const SocialFetch &rides = state.eventsFetch, &races = state.races.fetch;
    // Loading counts only until a list has arrived once; a later reload does not bring the text
    // back.
    const bool loading = (rides.loading && !rides.loaded) || (races.loading && !races.loaded);
    // One failed list is enough to say that the schedule is unknown, since the missing half could
    // hold something. Only when both came through is an empty result called empty.
    const bool known = rides.error.empty() && races.error.empty();
    column.impl.label(
        loading ? "Loading events…"
        : !known
            ? "What is scheduled can’t be known now."
            : signInText(
                  column.frame,
                  "No rides or races scheduled yet. Start a race, or schedule a ride: everyone can join.",
                  "No rides or races scheduled yet."),
        column.x, column.y, {.size = column.units(17), .maxWidth = column.width}, faded(ink, 0.65f));
    column.y += column.units(44);
  }
  for (std::size_t i = 0; i < std::min(items.size(), most); ++i) {
    // An item without a race is taken as an event and dereferenced unchecked, so upcoming() has to
    // fill one of the two.
    const auto& [event, race] = items[i];
    if (race)
      drawRaceRow(column, *race,
                  joinDots({pv::eventTimeText(race->startsAt), raceHostLabel(*race)}, "  ·  "));
    else if (drawEventCard(column, *event, shown[event->world]++) == Piece::leftPage)
      return Piece::leftPage;
    column.y += column.units(10);
  }
  column.y += column.units(10);
  return Piece::drawn;
}

Piece drawEventsSection(PageColumn& column, const SocialState& state, ShownRoads& shown) {
  if (!state.available) return Piece::drawn;
  Ui& ui = column.ui;
  Ui::Impl& impl = column.impl;
  // y is taken before column.y moves on, so the buttons stand level with the section label.
  const float s = impl.scale, right = column.x + column.width, y = column.y - 8 * s;
  impl.sectionLabel("EVENTS", column.x, column.y + 16 * s, faded(ink, 0.62f));
  column.y += 46 * s;
  // The others are placed from the right edge, so without this sheet the place of the button stays
  // empty and nothing shifts. The lambdas capture nothing and get their Ui as a parameter, so they
  // hold no reference to this frame's column.
  if (ui.hasSheet(Sheet::ScheduleRace) &&
      impl.button("Race", {right - 536 * s, y, 130 * s, 40 * s}, ButtonStyle::Primary))
    requireSignIn(ui, column.frame, [](Ui& then) { openScheduleRace(then, ""); });
  if (impl.button("Schedule a ride", {right - 382 * s, y, 220 * s, 40 * s}, ButtonStyle::Quiet))
    requireSignIn(ui, column.frame, [](Ui& then) { openScheduleRide(then, RideAudience::Chosen); });
  // Changing the page and posting TabShown belong together here; leftPage then stops the rest of
  // the old page.
  if (impl.button("See all  ›", {right - 150 * s, y, 150 * s, 40 * s}, ButtonStyle::Quiet)) {
    go(ui, Page::Events, Way::Tab);
    ui.post(Action::TabShown, 4);
    return Piece::leftPage;
  }
  return drawUpcoming(column, state, shown);
}

void drawFooter(PageColumn& column, const SocialState& state) {
  const float s = column.impl.scale;
  column.y += 6 * s;
  wrapped(column,
          "A group is a club, your athletes, your friends: private ones are joined with an invitation link.  "
          "·  Ctrl + 1 … 4 switch tabs  ·  F5 reloads",
          15, faded(ink, 0.45f), 16);
  // Without a guidelines address the row ends here, and "Blocked riders" is left out with it.
  if (!state.available || state.guidelinesUrl.empty()) return;
  linkButtons(column, state, column.x, column.y, "guidelines");
  if (state.signedIn && column.impl.button("Blocked riders", {column.x + 272 * s, column.y, 210 * s, 42 * s},
                                           ButtonStyle::Quiet)) {
    // Posts the request for the list before the sheet that shows it opens.
    column.ui.post({.kind = Action::Moderation, .text = "blocks"});
    column.ui.openSheet(Sheet::BlockedRiders);
  }
  column.y += 56 * s;
}

}  // namespace

// Draws from top to bottom, with column.y carrying the position from piece to piece. shown is new
// on each call and passes through the rider's groups, the events and the open groups in that
// order, so changing the order also changes which picture of a road each one gets. After leftPage
// nothing more may be drawn.
void drawGroupsPage(PageColumn& column, const SocialState& state) {
  ShownRoads shown;
  drawTitle(column, state);
  drawStatus(column, state);
  drawStanding(column, state);
  drawJoinByCode(column);
  if (drawFounders(column, state) == Piece::leftPage) return;
  if (drawGroupList(column, state, "YOUR GROUPS", state.myGroups, shown) == Piece::leftPage) return;
  if (drawEventsSection(column, state, shown) == Piece::leftPage) return;
  if (drawGroupList(column, state, state.myGroups.empty() ? "START HERE" : "OPEN TO JOIN",
                    state.discoverGroups, shown) == Piece::leftPage)
    return;
  // Waits for a load that ended without an error; before that, or after a failure, drawStatus has
  // its own text and this one would be a guess.
  if (state.groupsFetch.loaded && state.myGroups.empty() && state.discoverGroups.empty() &&
      state.groupsFetch.error.empty())
    wrapped(column, "No groups to show yet.", 18, secondaryText, 20);
  drawFooter(column, state);
}

}  // namespace pvw
