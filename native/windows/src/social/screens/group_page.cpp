// One group, as its members, its leaders and visitors see it: what it is and what it rides. The column at the right is
// in group_side.cpp.
#include <algorithm>

#include "pv/base/dates.h"
#include "pv/base/text.h"
#include "pv/route/road_share.h"
#include "pv/social/ride_room.h"
#include "rider/sign_in.h"
#include "social/screens/event_card.h"
#include "social/screens/group_side.h"
#include "social/screens/report.h"
#include "social/screens/social_screens.h"
#include "ui/kit/figures.h"
#include "ui/kit/forms.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

using pv::social::GroupRide;
using pv::social::GroupSummary;

constexpr Colour rideColour{0.16f, 0.13f, 0.12f, 1}, leaderColour{0.11f, 0.14f, 0.19f, 1};

// Whether the reader belongs to the group. An administrator counts even when no role is given. The
// buttons, the note in place of missing rides and the note under the next ride depend on it.
bool inside(const GroupSummary& group) {
  return !group.role.empty() || group.admin;
}

// --- buttons beside the name ---

void report(PageColumn& column, const SocialState& state) {
  const GroupSummary& group = state.open.group;
  std::string owner = "the group's owner";
  // The report names the owner if the member list has one who is not the reader; otherwise the
  // general words above stay.
  for (const pv::social::GroupMember& member : state.open.members)
    if (member.role == "owner" && !member.you) owner = member.name;
  // Blocking is left out for an official group.
  openReport(column.ui,
             {"group", group.id, "Group: " + group.name, owner,
              group.official ? ReportTarget::Blocking::NotOffered : ReportTarget::Blocking::Offered});
}

// Answers the left edge of the leftmost one.
float drawHeaderButtons(PageColumn& column, const SocialState& state) {
  Ui& ui = column.ui;
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  const GroupSummary& group = state.open.group;
  // Starts one gap beyond the right edge, because each button takes its width and a gap of 12 off
  // `left`. With the edge at 1000 and scale 1, `left` is 1012; a button of 64 then stands from 936
  // to 1000, and one of 160 after it from 764 to 924.
  float left = column.x + column.width + 12 * s;
  // Moves `left` as well as drawing. Call it last in a condition: when an earlier test fails, the
  // button is not drawn and takes no room either.
  const auto button = [&](std::string_view label, float width, ButtonStyle style) {
    left -= (width + 12) * s;
    return impl.button(label, {left, column.y, width * s, 50 * s}, style);
  };
  // The owner gets no button to report the own group, and without an id there is nothing a report
  // could name.
  if (group.role != "owner" && !group.id.empty() && button("…", 64, ButtonStyle::Quiet))
    report(column, state);
  if (!inside(group)) {
    const std::string label = "Join " + group.name;
    // The measured width is in pixels, so it is divided by the scale before the margin of 60 is
    // added; it is multiplied again where the button is placed. A name of 200 units gives a button
    // of 260, one of 500 is held at 420.
    const float width = std::min(impl.text(label, {.size = 21 * s, .weight = 600}).width / s + 60, 420.0f);
    left -= (width + 12) * s;
    // Joining needs an account, so the request is handed over as a callback. It holds a copy of
    // the id, because `group` is a reference into the state and must not be needed if the callback
    // runs later.
    if (busyButton(impl, pv::truncateBytes(label, 299), "Joining…", state.busy ? Busy::Yes : Busy::No,
                   {left, column.y, width * s, 50 * s}))
      requireSignIn(ui, column.frame,
                    [id = group.id](Ui& then) { then.post({.kind = Action::JoinGroup, .text = id}); });
    return left;
  }
  if (ui.hasSheet(Sheet::ScheduleRace) && button("Race", 130, ButtonStyle::Primary))
    openScheduleRace(ui, group.id);
  // Administrators get Manage and return here, so Leave and Send feedback are for members without
  // that right.
  if (group.admin) {
    if (button("Manage", 160, ButtonStyle::Secondary)) openGroupTools(ui);
    return left;
  }
  // The two kinds send the same request, but a member of a private group is told that coming back
  // takes a new invitation.
  if (button("Leave group", 210, ButtonStyle::Secondary))
    openConfirmation(ui, group.isPrivate ? ConfirmKind::LeavePrivate : ConfirmKind::Leave, group.id,
                     group.name);
  if (button("Send feedback", 190, ButtonStyle::Secondary)) openGroupFeedback(ui);
  return left;
}

// Draws from the top down and moves the column past each part. `nameWidth` is what the buttons at
// the right leave free, so a long name does not run under them.
void drawHead(PageColumn& column, const SocialState& state, float nameWidth) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  const GroupSummary& group = state.open.group;
  impl.label(group.name, column.x, column.y - 4 * s, {.size = 40 * s, .weight = 600, .maxWidth = nameWidth},
             ink);
  column.y += 56 * s;
  impl.label((group.official ? "Official  ·  " : "") + std::string(group.isPrivate ? "Private" : "Open") +
                 "  ·  " + plural(group.members, "rider"),
             column.x, column.y, {.size = 18 * s}, secondaryText);
  column.y += 36 * s;
  if (!group.about.empty()) wrapped(column, group.about, 18, faded(ink, 0.85f), 14);
  if (!group.notice.empty()) {
    const float inset = 16 * s;
    // Measured before the box is drawn, because the box lies under the text and takes its height
    // from it. The box is 24 higher than the text and the column moves by 40, which leaves a gap
    // of 16.
    const TextEntry& notice =
        impl.text(group.notice, {.size = 16 * s, .maxWidth = column.width - 2 * inset, .wrap = true});
    impl.fillRoundRect({column.x, column.y, column.width, notice.height + 24 * s}, 12 * s,
                       faded(secondaryText, 0.12f));
    impl.drawText(notice, column.x + inset, column.y + 12 * s, ink);
    column.y += notice.height + 40 * s;
  }
  // An error can stand here above a group that is already known. If the group wanted is not the
  // one held, drawGroupPage shows the error alone.
  if (!state.groupFetch.error.empty()) wrapped(column, state.groupFetch.error, 17, accent, 12);
}

void drawLeaderBox(PageColumn& column) {
  Ui::Impl& impl = column.impl;
  // Half of what is left after 24 at each side and 12 between the buttons. A column of 660 gives
  // two buttons of 300.
  const float s = impl.scale, w = (column.width - 60 * s) / 2;
  const UiRect box{column.x, column.y + 6 * s, column.width, 124 * s};
  impl.fillRoundRect(box, 18 * s, leaderColour);
  impl.sectionLabel("YOU LEAD THIS GROUP", box.x + 24 * s, box.y + 32 * s, faded(ink, 0.62f));
  const float y = box.y + 54 * s;
  // Both buttons open the same panel. The second is joined with |=, which evaluates its right side
  // in any case; with || it would not be drawn in the frame in which the first is clicked.
  bool opens = impl.button("Post an announcement", {box.x + 24 * s, y, w, 50 * s}, ButtonStyle::Secondary);
  opens |= impl.button("Schedule a group ride", {box.x + 36 * s + w, y, w, 50 * s}, ButtonStyle::Secondary);
  if (opens) openGroupTools(column.ui);
  column.y += 150 * s;
}

// --- rides ---

std::string rideLine(const GroupRide& ride) {
  return pv::social::joinWithDots(ride.worldName, ride.time, ride.riding);
}
// A ride can be joined if this PC lists its world, or if its road was shared and can be fetched.
bool canJoin(const GroupRide& ride) {
  return ride.inCatalogue || !ride.sharedId.empty();
}

// `place` is the ride's position in state.open.rides and goes along as the index, next to the id.
// Callers must pass the place in that list, counted from 0 with the next ride.
void joinRide(Ui& ui, const GroupRide& ride, std::size_t place) {
  ui.post({.kind = Action::Room,
           .text = "group-ride",
           .text2 = ride.id,
           .index = static_cast<std::int32_t>(place)});
}

// Needs at least one ride, since front() of an empty list is undefined; drawRides sees to that.
void drawNextRide(PageColumn& column, const SocialState& state) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  const GroupRide& ride = state.open.rides.front();
  const UiRect box{column.x, column.y, column.width, 214 * s};
  // The picture takes two fifths at the right, and `room` is what the words may fill. In a box of
  // 1000 the picture has 400 and the words 552, with 24 free on either side of them.
  const float picture = 0.4f * box.w, x = box.x + 24 * s, room = box.w - picture - 48 * s;
  // Moved on before anything is drawn, so the early return for a ride that cannot be joined leaves
  // the column in the right place too.
  column.y += box.h + 18 * s;
  impl.fillRoundRect(box, 18 * s, rideColour);
  roadPicture(column, ride.world, {box.x + box.w - picture, box.y, picture, box.h}, 18 * s);
  impl.sectionLabel("NEXT RIDE", x, box.y + 34 * s, accent);
  impl.label(ride.title, x, box.y + 46 * s, {.size = 28 * s, .weight = 600, .maxWidth = room}, ink);
  impl.label(rideLine(ride), x, box.y + 90 * s, {.size = 17 * s, .maxWidth = room},
             ride.riding > 0 ? accent : faded(ink, 0.8f));
  if (!canJoin(ride)) {
    impl.label("This ride's world is not on this PC.", x, box.y + 136 * s, {.size = 16 * s, .maxWidth = room},
               faded(ink, 0.6f));
    return;
  }
  if (impl.button(state.busy ? "Joining…" : "Join the ride",
                  {x, box.y + 122 * s, std::min(room, 380 * s), 52 * s}, ButtonStyle::Primary))
    joinRide(column.ui, ride, 0);
  // The first case that fits is told: the group's own room, for those inside when the ride has an
  // instance; then a world this PC lists; and last a road that has to be fetched.
  impl.label(inside(state.open.group) && !ride.instance.empty()
                 ? "You ride in this ride's own room: only its group is in it."
             : ride.inCatalogue ? "Opens the world: ride it with whoever is on it."
                                : "The road is fetched from the group first.",
             x, box.y + 184 * s, {.size = 14 * s, .maxWidth = room}, faded(ink, 0.5f));
}

// The column moves first, for both ways out. A ride that cannot be joined keeps its row, fainter
// and without a button, so it can still be read.
void drawLaterRide(PageColumn& column, const GroupRide& ride, std::size_t place) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  const UiRect row{column.x, column.y, column.width, 52 * s};
  column.y += 60 * s;
  const std::string line = rideLine(ride);
  if (canJoin(ride)) {
    if (impl.button(ride.title, row, ButtonStyle::Row, {.detail = line})) joinRide(column.ui, ride, place);
    return;
  }
  impl.fillRoundRect(row, 12 * s, faded(listRowColour, 0.6f));
  impl.drawMiddle(impl.text(ride.title, {.size = 18 * s, .maxWidth = 0.5f * row.w}), row.x + 20 * s,
                  row.y + row.h / 2, ink);
  impl.drawMiddle(impl.text(line, {.size = 16 * s, .maxWidth = 0.45f * row.w}), row.x + row.w - 20 * s,
                  row.y + row.h / 2, faded(secondaryText, 0.9f), Align::Right);
}

// Takes the rides in the order of the list: the first gets the large card, the others a row each.
// Without rides a visitor sees nothing, while those inside get a note, which points administrators
// to Manage.
void drawRides(PageColumn& column, const SocialState& state) {
  const std::vector<GroupRide>& rides = state.open.rides;
  const float s = column.impl.scale;
  if (rides.empty()) {
    if (!inside(state.open.group)) return;
    column.impl.fillRoundRect({column.x, column.y, column.width, 76 * s}, 18 * s, faded(listRowColour, 0.7f));
    column.impl.label(
        state.open.group.admin ? "No ride scheduled. Schedule one from Manage." : "No ride scheduled.",
        column.x + 24 * s, column.y + 26 * s, {.size = 18 * s, .maxWidth = column.width - 48 * s},
        secondaryText);
    column.y += 94 * s;
    return;
  }
  drawNextRide(column, state);
  if (rides.size() > 1) sectionTitle(column, "LATER", 26);
  // Starts at 1, as the first ride is on the card above. `i` stays the place in the whole list,
  // which is what joinRide sends.
  for (std::size_t i = 1; i < rides.size(); ++i) drawLaterRide(column, rides[i], i);
  column.y += 10 * s;
}

void drawRaces(PageColumn& column, const SocialState& state) {
  const double now = serviceClock(state);
  bool titled = false;
  for (const pv::social::Race& race : state.races.list) {
    // The list holds races of other groups as well. A race goes from here once its entries have
    // closed, which is measured by the service's clock.
    if (race.groupId != state.open.group.id || race.entriesCloseAt < now) continue;
    // exchange answers the old value and sets the new one, so the title is drawn by the first race
    // that passes the test above. If none passes, there is neither a title nor the gap at the end.
    if (!std::exchange(titled, true)) sectionTitle(column, "RACES", 26);
    const std::string entered = race.entered.empty() ? "" : "you are in " + race.entered;
    drawRaceRow(column, race, joinDots({pv::eventTimeText(race.startsAt), entered}, "  ·  "));
    column.y += column.units(8);
  }
  if (titled) column.y += column.units(10);
}

// --- worlds and what members shared ---

void drawWorlds(PageColumn& column, const SocialState& state) {
  const std::vector<pv::social::CollectionItem>& worlds = state.open.worlds;
  if (worlds.empty()) return;
  Ui::Impl& impl = column.impl;
  // Three tiles and two gaps fill the width, and the pictures are 16 to 9. With 632 units and gaps
  // of 16, a tile is 200 wide and its picture 112.5 high.
  const float s = impl.scale, gap = 16 * s, w = (column.width - 2 * gap) / 3, picture = w * 9 / 16;
  sectionTitle(column, "WORLDS", 26);
  for (std::size_t i = 0; i < worlds.size(); ++i) {
    const pv::social::CollectionItem& world = worlds[i];
    // The remainder gives the place in the row and the whole quotient the row: tile 4 is the
    // second one in the second row. The division must stay in integers, hence the cast after it.
    const UiRect tile{column.x + static_cast<float>(i % 3) * (w + gap),
                      column.y + static_cast<float>(i / 3) * (picture + 70 * s + gap), w, picture + 70 * s};
    // A world that this PC does not list gets a plain box that takes no click; the others open by
    // their world id.
    if (!world.inCatalogue)
      impl.fillRoundRect(tile, 14 * s, faded(listRowColour, 0.6f));
    else if (impl.listRow(tile, 14 * s))
      column.ui.post({.kind = Action::OpenWorldById, .text = world.world});
    cardImage(impl, world.picture, {tile.x, tile.y, tile.w, picture}, 14 * s);
    const TextStyle name{.size = 17 * s, .weight = 600, .maxWidth = w - 28 * s},
        small{.size = 14 * s, .maxWidth = w - 28 * s};
    impl.label(world.name, tile.x + 14 * s, tile.y + picture + 8 * s, name,
               world.inCatalogue ? ink : faded(ink, 0.6f));
    impl.label(world.inCatalogue ? world.subtitle : "Not on this PC yet", tile.x + 14 * s,
               tile.y + picture + 36 * s, small, faded(ink, 0.65f));
  }
  // Rounds the number of rows up, again in integers: three worlds give (3 + 2) / 3 = 1 row, four
  // give 2.
  column.y += static_cast<float>((worlds.size() + 2) / 3) * (picture + 70 * s + gap) + 14 * s;
}

void drawCreation(PageColumn& column, const SocialState& state, const pv::social::GroupCreation& item) {
  Ui& ui = column.ui;
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  const std::string kind = item.kind == "route" ? "Road" : item.kind == "program" ? "Plan" : "Workout";
  // Someone else's item leaves 66 at the right for the "…" button, 54 wide after a gap of 12. The
  // reader's own has no such button and fills the width.
  const UiRect row{column.x, column.y, column.width - (item.mine ? 0 : 66 * s), 56 * s};
  column.y += 62 * s;
  // The row can be clicked only where the sheet for shared items exists. Elsewhere the line below
  // fills it plainly, and "Open" is left out further down.
  const bool opens = ui.hasSheet(Sheet::SharedItem) ? impl.listRow(row, 12 * s) : false;
  if (!ui.hasSheet(Sheet::SharedItem)) impl.fillRoundRect(row, 12 * s, listRowColour);
  const float room = row.w - 130 * s;
  impl.label(item.title, row.x + 20 * s, row.y + 7 * s, {.size = 17 * s, .weight = 600, .maxWidth = room},
             ink);
  const std::string from = "from " + (item.by.empty() ? "a rider" : item.by);
  // With a distance the item is described by its length and ascent, in the rider's units;
  // otherwise by its summary.
  const std::string about =
      item.distanceM > 0 ? pv::roadLine(item.distanceM, item.ascentM, column.frame.imperial) : item.summary;
  impl.label(joinDots({kind, about, from}, "  ·  "), row.x + 20 * s, row.y + 31 * s,
             {.size = 14 * s, .maxWidth = room}, faded(ink, 0.65f));
  if (ui.hasSheet(Sheet::SharedItem))
    impl.drawMiddle(impl.text("Open  ›", {.size = 15 * s, .weight = 600}), row.x + row.w - 20 * s,
                    row.y + row.h / 2, accent, Align::Right);
  // Stands beside the row and not on it, so a click here does not open the item as well.
  if (!item.mine &&
      impl.button("…", {row.x + row.w + 12 * s, row.y + 6 * s, 54 * s, 44 * s}, ButtonStyle::Quiet))
    openReport(ui, {"creation", item.id, kind + ": " + item.title, item.by.empty() ? "its author" : item.by});
  if (!opens) return;
  const bool mayRemove = state.open.group.admin || item.mine;
  // One action carries it all: text3 packs the group's id, the kind and the title, parted by line
  // breaks in this order, and the index says whether the reader may remove the item. Whoever
  // unpacks it depends on that order.
  ui.post({.kind = Action::Share,
           .text = "shared-open",
           .text2 = item.id,
           .text3 = state.open.group.id + "\n" + item.kind + "\n" + item.title,
           .index = mayRemove});
  ui.openSheet(Sheet::SharedItem);
}

void drawCreations(PageColumn& column, const SocialState& state) {
  const std::vector<pv::social::GroupCreation>& items = state.open.creations;
  if (items.empty()) return;
  sectionTitle(column, "SHARED BY MEMBERS", 26);
  for (const pv::social::GroupCreation& item : items) drawCreation(column, state, item);
  wrapped(column,
          "Open one to keep it: a road joins Your roads, a workout or plan your training (Train). Its author "
          "or an administrator can remove it from the group.",
          14, faded(ink, 0.45f), 12);
}

// The state may still hold the group that was seen before, so the page compares it with the one it
// is about, by id or by slug. An empty wish is refused first, since it would equal an empty id or
// slug.
bool isOpen(const PageColumn& column, const SocialState& state) {
  const std::string& wanted = column.ui.about(Page::Group);
  const GroupSummary& group = state.open.group;
  return !wanted.empty() && (wanted == group.id || wanted == group.slug);
}

}  // namespace

void drawGroupPage(PageColumn& column, const SocialState& state) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  // Returns at once, so nothing of the page is drawn after the reader has left it.
  if (impl.button("‹  Groups", {column.x, column.y, 210 * s, 44 * s}, ButtonStyle::Quiet))
    return column.ui.leavePage();
  if (state.sampleData) sampleMark(impl, column.x + column.width - 240 * s, column.y + 12 * s);
  column.y += 64 * s;
  if (!isOpen(column, state)) {
    const bool failed = !state.groupFetch.error.empty();
    wrapped(column, failed ? state.groupFetch.error : "Loading the group…", 20,
            failed ? accent : faded(ink, 0.7f));
    return;
  }
  // Two copies with a `y` of their own, so each side grows by itself. With 1028 units the main
  // part is 620 wide, the gap 28 and the side 380.
  PageColumn main = column, side = column;
  main.width = (column.width - 28 * s) * 0.62f;
  side.x = main.x + main.width + 28 * s;
  side.width = column.width - main.width - 28 * s;
  // Begins lower, to stay clear of the buttons, which are 50 high and end at the right edge.
  side.y += 74 * s;

  // Must come before the head: its answer is the left edge of the buttons, and the name may reach
  // to 24 short of it.
  const float buttons = drawHeaderButtons(column, state);
  drawHead(main, state, buttons - column.x - 24 * s);
  if (state.open.group.admin) drawLeaderBox(main);
  drawRides(main, state);
  drawRaces(main, state);
  drawWorlds(main, state);
  drawCreations(main, state);
  drawGroupSide(side, state);
  // The copies did not move `column`, so it is set below the longer of the two. Whatever follows
  // on the page, and its height, depends on this.
  column.y = std::max(main.y, side.y) + 20 * s;
}

}  // namespace pvw
