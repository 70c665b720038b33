#include "social/screens/schedule_ride.h"

#include <algorithm>
#include <ctime>

#include "platform/clock.h"
#include "pv/base/dates.h"
#include "pv/base/text.h"
#include "social/screens/social_screens.h"
#include "ui/kit/sheets.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

struct ScheduleForm {
  std::string title;
  RideAudience audience = RideAudience::Chosen;
  std::string group;  // "": everyone
  std::size_t world = 0;
  StartChoice start{.day = 1, .slot = 36};
};

}  // namespace

// The calendar takes care of months, years and the change of clocks.
double StartChoice::ms() const {
  const std::time_t now = platform::nowMs() / 1000;
  const int minutes = slot * 24 * 60 / slots;
  std::tm local = {};
  localtime_r(&now, &local);
  local.tm_mday += day;
  local.tm_hour = minutes / 60;
  local.tm_min = minutes % 60;
  local.tm_sec = 0;
  local.tm_isdst = -1;
  return static_cast<double>(std::mktime(&local)) * 1000;
}

bool StartChoice::past() const {
  return ms() <= platform::wallMs();
}

// Late in the evening nothing is left of today: then the time stays as it was.
void StartChoice::skipPast() {
  StartChoice later = *this;
  while (later.past() && later.slot < slots) ++later.slot;
  if (later.slot < slots) slot = later.slot;
}

std::string StartChoice::text() const {
  const std::string whole = pv::eventTimeText(ms());
  const std::size_t dot = whole.find(" · ");
  const std::string date = day == 0 ? "Today" : day == 1 ? "Tomorrow" : whole.substr(0, dot);
  return date + "  ·  " + whole.substr(std::min(whole.size(), dot + std::string_view(" · ").size()));
}

void chooseOne(Ui::Impl& impl, const UiRect& row, std::string_view value, std::size_t& index,
               std::size_t count) {
  const float s = impl.scale, w = 56 * s;
  const bool back = impl.button("‹", {row.x, row.y, w, row.h}, ButtonStyle::Secondary);
  const bool on = impl.button("›", {row.x + row.w - w, row.y, w, row.h}, ButtonStyle::Secondary);
  const UiRect box{row.x + w + 8 * s, row.y, row.w - 2 * (w + 8 * s), row.h};
  impl.fillRoundRect(box, 10 * s, fieldColour);
  impl.drawMiddle(impl.text(value, {.size = 19 * s, .weight = 600, .maxWidth = box.w - 24 * s}),
                  box.x + box.w / 2, box.y + box.h / 2, ink, Align::Centre);
  if (count == 0) return;
  if (back) index = (index + count - 1) % count;
  if (on) index = (index + 1) % count;
}

void chooseStart(Ui::Impl& impl, StartChoice& start, const UiRect& row) {
  const float s = impl.scale, w = (row.w - 12 * s) / 4 - 4 * s;
  const auto button = [&](std::string_view label, float x) {
    return impl.button(label, {x, row.y, w, row.h}, ButtonStyle::Secondary);
  };
  const float second = row.x + row.w - 2 * w - 8 * s;
  if (button("‹  Day", row.x) && start.day > 0 && --start.day == 0) start.skipPast();
  if (button("Day  ›", row.x + w + 8 * s)) start.day = std::min(start.day + 1, start.latestDay);
  if (button("‹  Time", second)) start.slot = (start.slot + start.slots - 1) % start.slots;
  if (button("Time  ›", second + w + 8 * s)) start.slot = (start.slot + 1) % start.slots;
}

void openScheduleRide(Ui& ui, RideAudience audience) {
  ScheduleForm& form = ui.impl->state<ScheduleForm>();
  form = {};
  form.audience = audience;
  ui.openSheet(Sheet::ScheduleRide);
}

void drawScheduleRide(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  const SocialState& state = communityOf(frame);
  ScheduleForm& form = impl.state<ScheduleForm>();
  const std::vector<SocialChoice>& worlds = state.worldChoices;
  if (form.world >= worlds.size()) form.world = 0;

  const bool choosesGroup = form.audience == RideAudience::Chosen;
  const Dialog dialog =
      dialogFrame(impl, "Schedule a ride", 660, choosesGroup ? 660 : 560, {.titleSize = 32});
  const float x = dialog.content.x, w = dialog.content.w;
  float y = dialog.panel.y + 100 * s;
  const auto section = [&](std::string_view title) {
    impl.sectionLabel(title, x, y, faded(ink, 0.62f));
    y += 12 * s;
  };
  if (choosesGroup) {
    section("WHO CAN JOIN");
    chooseGroup(impl, {x, y, w, 50 * s}, state.scheduleGroups, form.group);
    y += 88 * s;
  }
  impl.textField("RIDE TITLE", &form.title, {x, y + 10 * s, w, 54 * s},
                 {.limit = 4 * pv::social::longestGivenName, .characters = pv::social::longestGivenName});
  y += 96 * s;
  section("WORLD");
  chooseOne(impl, {x, y, w, 50 * s}, worlds.empty() ? "No worlds" : worlds[form.world].name, form.world,
            worlds.size());
  y += 80 * s;
  section("STARTS");
  chooseStart(impl, form.start, {x, y, w, 50 * s});
  const bool past = form.start.ms() <= serviceClock(state);
  impl.label(form.start.text(), x + w / 2, y + 62 * s, {.size = 20 * s, .weight = 600, .maxWidth = w},
             past ? accent : secondaryText, Align::Centre);
  if (past)
    impl.label("That time has passed: pick a later one.", x + w / 2, y + 90 * s,
               {.size = 15 * s, .maxWidth = w}, accent, Align::Centre);

  const std::string title = pv::trimText(form.title);
  const ButtonOptions ready{.enabled = title.size() > 2 && !worlds.empty() && !past};
  if (!socialFooter(ui, impl, dialog.panel, state, {"Schedule", "Scheduling…", ButtonStyle::Primary, ready}))
    return;
  askAndClose(ui, {.kind = Action::ScheduleRide,
                   .text = title,
                   .text2 = worlds[form.world].id,
                   .text3 = form.group,
                   .index = choosesGroup && form.group.empty() ? -2 : -1,
                   .value = form.start.ms()});
}

}  // namespace pvw
