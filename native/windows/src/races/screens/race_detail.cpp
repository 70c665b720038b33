#include <algorithm>

#include "pv/base/dates.h"
#include "pv/base/format.h"
#include "pv/base/ordinal.h"
#include "races/screens/race_screens.h"
#include "rider/sign_in.h"
#include "social/screens/report.h"
#include "ui/kit/figures.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

struct RaceDetail {
  std::string race, category;  // whose riders are on show
  bool awaited = false;        // until the list has the race
  std::string missing = {};    // the race that the list didn't have
  ScrollState scroll;
};

// What the dialog is drawn with, from the top down.
struct Column {
  Ui& ui;
  Ui::Impl& impl;
  const SocialState& state;
  const ListedRace& race;
  const UiFrame& frame;
  double now;
  float x, y, width;

  float units(float count) const { return count * impl.scale; }
  const SocialRaces& races() const { return state.races; }
  bool allowed(const std::string& category) const {
    return races().anyCategory || category == races().riderCategory;
  }
};

// --- who, where and when ---

void drawHost(Column& column) {
  const ListedRace& race = column.race;
  if (!race.onDemand) return;
  const std::string host = race.host.empty() ? "a rider" : race.host;
  std::string text = race.mine ? "You scheduled this race" : "Scheduled by " + host;
  if (race.mine)
    text += race.groupName.empty() ? "  ·  open to everyone" : "  ·  " + race.groupName + " only";
  else if (!race.groupName.empty())
    text += "  ·  " + race.groupName;
  column.impl.label(text, column.x, column.y + column.units(50),
                    {.size = column.units(15), .weight = 600, .maxWidth = column.width - column.units(270)},
                    accent);
}

// Beside the host's name, but drawn last: the focus begins elsewhere, or Enter, pressed twice, would cancel the race for
// everybody. aboutY: of the lines about the race.
void drawCancel(const Column& column, float aboutY) {
  const ListedRace& race = column.race;
  if (!race.mine || race.startsAt <= column.now) return;
  constexpr std::string_view label = "Cancel race";
  const float wide = column.units(column.impl.asked == label ? 260 : 190);
  const UiRect cancel{column.x + column.width - wide, aboutY + column.units(45), wide, column.units(36)};
  if (askTwice(column.impl, label, "Cancel for everybody?", cancel, {.enabled = !column.state.busy}))
    askAndClose(column.ui, {.kind = Action::Race, .text = "cancel", .text2 = race.id});
}

// False when a click has opened another sheet.
bool drawReportButton(const Column& column) {
  const ListedRace& race = column.race;
  const UiRect rect{column.x + column.width - column.units(54), column.y - column.units(4), column.units(54),
                    column.units(44)};
  if (!race.onDemand || race.mine || !column.impl.button("…", rect, ButtonStyle::Quiet)) return true;
  openReport(column.ui, {"race", race.id, "Race: " + race.title, race.host.empty() ? "its host" : race.host});
  return false;
}

void drawAbout(Column& column) {
  const ListedRace& race = column.race;
  const std::string about = joinDots(
      {pv::eventTimeText(race.startsAt), raceRoadText(column.state, race, column.frame.imperial)}, "  ·  ");
  fittedLabel(column.impl, about, column.x, column.y + column.units(16),
              {.size = column.units(16), .maxWidth = column.width}, secondaryText);
  drawHost(column);
  column.y += column.units(84);
}

// --- the start groups ---

void drawCategories(Column& column) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  impl.sectionLabel("CATEGORY", column.x, column.y + 12 * s, faded(ink, 0.62f));
  column.y += 24 * s;
  const std::size_t count = std::min<std::size_t>(column.race.categories.size(), 4);
  UiRect rect{column.x, column.y, (column.width - 24 * s) / 4, 60 * s};
  for (std::size_t i = 0; i < count; ++i, rect.x += rect.w + 8 * s) {
    const pv::social::RaceCategory& category = column.race.categories[i];
    const std::string label =
        category.id + "   " + std::to_string(category.entrants) + " + " + std::to_string(category.bots);
    const bool chosen = category.id == column.races().category;
    if (impl.button(label, rect, chosen ? ButtonStyle::Primary : ButtonStyle::Secondary))
      postRace(column.ui, "category", column.race.id, static_cast<std::int32_t>(i));
    if (!column.allowed(category.id)) impl.fillRoundRect(rect, 12 * s, {0.06f, 0.08f, 0.1f, 0.45f});
    if (category.id == column.race.entered)
      impl.fillRoundRect({rect.x, rect.y + rect.h - 4 * s, rect.w, 4 * s}, 2 * s, accent);
  }
  column.y += 72 * s;
}

// False when a click has opened the rider's numbers.
bool drawCategoryText(Column& column) {
  const SocialRaces& races = column.races();
  const pv::social::RaceCategory* category = findCategory(column.race, races.category);
  std::string text = races.category + ": " + (category ? category->label : "") + ".  ";
  if (races.riderWkg > 0) {
    text += "Your FTP and weight: " + pv::formatNumber("%.2f", races.riderWkg) + " W/kg, category " +
            races.riderCategory + ".";
    if (races.anyCategory && races.category != races.riderCategory)
      text += "  Your account may race in any category for now.";
  }
  Ui::Impl& impl = column.impl;
  column.y += impl.paragraph(text, column.x, column.y, column.width, column.units(15), faded(ink, 0.75f));
  if (!(races.riderWkg > 0)) {
    const UiRect row{column.x, column.y + column.units(8), column.width, column.units(44)};
    focusFirst(impl);
    if (numbersRow(column.ui, impl, "Set your FTP and weight in Your numbers: they choose your category.",
                   row))
      return false;
    column.y = row.y + row.h;
  }
  if (!column.state.message.empty()) {
    column.y += column.units(12);
    column.y +=
        impl.paragraph(column.state.message, column.x, column.y, column.width, column.units(16), accent);
  }
  return true;
}

// --- its riders: everything below scrolls ---

void drawEntrants(Column& column) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  for (const RaceEntrant& rider : column.races().entrants) {
    if (rider.category != column.races().category) continue;
    impl.label(rider.name, column.x + 16 * s, column.y + 8 * s,
               {.size = 17 * s, .weight = rider.you ? 600 : 400, .maxWidth = column.width - 200 * s}, ink);
    impl.label(rider.you ? "You" : "Rider", column.x + column.width - 16 * s, column.y + 9 * s,
               {.size = 15 * s}, faded(ink, 0.6f), Align::Right);
    column.y += 40 * s;
  }
}

// False when a click has opened one of them.
bool drawSimulated(Column& column) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  const std::vector<pv::races::Persona>& riders = column.races().simulated;
  for (std::size_t i = 0; i < riders.size(); ++i, column.y += 46 * s) {
    const pv::races::Persona& rider = riders[i];
    const std::string detail = pv::formatNumber("%.1f W/kg", rider.wkg) + "  ·  " + rider.category;
    if (!impl.button(rider.country + "   " + rider.name, {column.x, column.y, column.width, 42 * s},
                     ButtonStyle::Row, {.detail = detail}))
      continue;
    postRace(column.ui, "persona", column.race.id, static_cast<std::int32_t>(i));
    column.ui.openSheet(Sheet::SimulatedRider);
    return false;
  }
  const pv::social::RaceCategory* category = findCategory(column.race, column.races().category);
  if (!riders.empty() || !category) return true;
  impl.label(std::to_string(category->bots) + " simulated riders start in this group.", column.x,
             column.y + 6 * s, {.size = 15 * s}, faded(ink, 0.65f));
  column.y += 36 * s;
  return true;
}

void drawResults(Column& column) {
  Ui::Impl& impl = column.impl;
  const float s = impl.scale;
  bool titled = false;
  for (const RaceFinisher& rider : column.races().finishers) {
    if (rider.category != column.races().category) continue;
    if (!std::exchange(titled, true)) {
      impl.sectionLabel("RESULTS", column.x, column.y + 24 * s, faded(ink, 0.62f));
      column.y += 36 * s;
    }
    const int place = rider.result.place.value_or(0);
    const std::string time = pv::clockTextRounded(rider.result.timeS);
    impl.label(std::to_string(rider.rank) + "   " + rider.name, column.x, column.y,
               {.size = 16 * s, .weight = rider.you ? 600 : 400, .maxWidth = column.width - 220 * s}, ink);
    impl.label(place > 0 ? pv::ordinalText(place) + "   " + time : time, column.x + column.width - 12 * s,
               column.y, {.size = 16 * s}, ink, Align::Right);
    column.y += 32 * s;
  }
}

float ridersHeight(const Column& column) {
  const auto ofCategory = [&](const RaceEntrant& rider) { return rider.category == column.races().category; };
  const auto entrants = std::ranges::count_if(column.races().entrants, ofCategory);
  const auto finishers = std::ranges::count_if(column.races().finishers, ofCategory);
  const std::size_t simulated = column.races().simulated.size();
  return column.units(40 * static_cast<float>(entrants) +
                      (simulated > 0 ? 46 * static_cast<float>(simulated) : 36) +
                      (finishers > 0 ? 36 + 32 * static_cast<float>(finishers) : 0));
}

bool drawRiders(Column& column, float bottom) {
  Ui::Impl& impl = column.impl;
  const SocialRaces& races = column.races();
  const pv::social::RaceCategory* category = findCategory(column.race, races.category);
  impl.sectionLabel(
      "START GROUP " + races.category + "  ·  " + std::to_string(category ? category->field : 0) + " RIDERS",
      column.x, column.y + column.units(24), faded(ink, 0.62f));
  column.y += column.units(38);
  RaceDetail& detail = impl.state<RaceDetail>();
  if (detail.race != column.race.id || detail.category != races.category)
    detail = {.race = column.race.id, .category = races.category, .awaited = false, .scroll = {}};
  const float beside = column.units(10);  // of the rows: the scroll bar's
  const UiRect view{column.x, column.y, column.width + beside, std::max(bottom - column.y, 0.0f)};
  const ScrollView scroll(impl, detail.scroll, ridersHeight(column), view);
  column.y = scroll.top();
  drawEntrants(column);
  if (!drawSimulated(column)) return false;
  drawResults(column);
  return true;
}

// --- the one thing to do ---

void drawAction(Column& column, const UiRect& rect) {
  Ui& ui = column.ui;
  Ui::Impl& impl = column.impl;
  const ListedRace& race = column.race;
  const std::string& category = column.races().category;
  const bool busy = column.state.busy;
  if (race.result) {
    fittedLabel(impl, resultText(*race.result), rect.x + rect.w / 2, rect.y + column.units(15),
                {.size = column.units(16), .weight = 600, .maxWidth = rect.w}, accent, Align::Centre);
    return;
  }
  if (race.entered != category) {
    if (column.now > race.entriesCloseAt || (!race.entered.empty() && column.now >= race.startsAt)) {
      impl.label("Entries have closed.", rect.x + rect.w / 2, rect.y + column.units(15),
                 {.size = column.units(16)}, faded(ink, 0.6f), Align::Centre);
      return;
    }
    if (column.allowed(category)) focusFirst(impl);
    const std::string label =
        busy ? "Entering…" : (race.entered.empty() ? "Enter category " : "Move to category ") + category;
    if (!impl.button(label, rect, ButtonStyle::Primary, {.enabled = column.allowed(category) && !busy}))
      return;
    if (column.frame.account.signedIn) return postRace(ui, "enter", race.id);
    // The account's numbers may put the rider into another category: he looks first.
    return requireSignIn(ui, column.frame, [id = race.id](Ui& back) { openRace(back, id); });
  }
  if (mayJoin(race, column.now) && race.installed) {
    focusFirst(impl);
    if (!impl.button("Join the race", rect, ButtonStyle::Primary)) return;
    ui.closeSheets();
    return postRace(ui, "join", race.id);
  }
  if (column.now < race.startsAt &&
      impl.button(busy ? "Withdrawing…" : "Withdraw", rect, ButtonStyle::Secondary) && !busy)
    postRace(ui, "withdraw", race.id);
}

// In place of its title. Somebody may have cancelled it while the rider looked at it.
std::string whyNoRace(const SocialRaces& races, std::string& missing) {
  const SocialFetch& list = races.fetch;
  if (!list.loaded || (list.loading && missing != races.openId)) return "Loading…";
  missing = races.openId;  // the list is fetched again and again: that is no news
  return list.error.empty() ? "This race is not there any more." : list.error;
}

}  // namespace

void drawRaceDetail(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  const SocialState& state = communityOf(frame);
  const ListedRace* race = state.races.open();
  if (std::exchange(impl.state<RaceDetail>().awaited, !race) && race) impl.resetFocus();
  const float height = std::min(900.0f, impl.height / s - 40);
  const std::string title = race ? race->title : whyNoRace(state.races, impl.state<RaceDetail>().missing);
  const Dialog dialog = dialogFrame(impl, title, 760, height, {.titleSize = race ? 26.0f : 22.0f});
  const UiRect& panel = dialog.panel;
  const float x = dialog.content.x, width = dialog.content.w, footerTop = panel.y + panel.h - 82 * s;
  if (!race) {
    if (impl.button("Close", {x, footerTop, width, 54 * s}, ButtonStyle::Secondary)) ui.leaveSheet();
    return;
  }
  Column column{ui, impl, state, *race, frame, serviceClock(state), x, panel.y + 28 * s, width};
  if (!drawReportButton(column)) return;
  column.y += 28 * s;
  const float aboutY = column.y;
  drawAbout(column);
  drawCategories(column);
  if (!drawCategoryText(column)) return;
  if (!drawRiders(column, footerTop - 18 * s)) return;
  const float half = (width - 12 * s) / 2;
  if (impl.button("Close", {x, footerTop, half, 54 * s}, ButtonStyle::Secondary)) return ui.leaveSheet();
  drawAction(column, {x + half + 12 * s, footerTop, half, 54 * s});
  drawCancel(column, aboutY);
}

ScreenFamily raceScreens() {
  const auto events = [](Ui& ui, Ui::Impl& impl, UiFrame& frame) {
    hubPage(ui, impl, frame, drawEventsPage);
  };
  return {.pages = {{.number = Page::Events,
                     .draw = events,
                     .keys = reloadKey,
                     .leave = leaveToGroups,
                     .tab = Page::Groups,
                     .scrolls = true,
                     .switchesUnits = true}},
          .sheets = {{.number = Sheet::RaceDetail, .draw = drawRaceDetail},
                     {.number = Sheet::SimulatedRider, .draw = drawSimulatedRider},
                     {.number = Sheet::ScheduleRace, .draw = drawScheduleRace}},
          .ofCommunity = true};
}

}  // namespace pvw
