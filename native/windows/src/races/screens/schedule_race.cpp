#include <algorithm>
#include <ctime>

#include "platform/clock.h"
#include "races/screens/race_screens.h"
#include "social/screens/schedule_ride.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

constexpr int quarterHours = 96;

struct RaceForm {
  bool now = true;
  StartChoice start;
  std::string group;   // "": everyone
  double askedMs = 0;  // of a race now: asked for again because its answer was lost, it is the same one

  double startMs(double nowMs) const {
    if (!now) return start.ms();
    const bool again = pv::social::checkRaceStart(askedMs, nowMs, 0).empty();
    return again ? askedMs : pv::social::defaultRaceStart(nowMs);
  }
};

// The first quarter hour that is at least an hour ahead.
int firstSlot() {
  const std::time_t now = platform::nowMs() / 1000;
  std::tm local = {};
  localtime_r(&now, &local);
  return std::min(quarterHours - 1, (local.tm_hour * 60 + local.tm_min + 74) / 15);
}

std::string_view problemWith(double start, double nowMs) {
  const std::string_view problem = pv::social::checkRaceStart(start, nowMs, 0);
  if (problem.empty()) return "";
  return problem == "past" || problem == "too-soon" ? "Pick a start at least two minutes from now."
                                                    : "A race can start up to seven days ahead.";
}

}  // namespace

void drawScheduleRace(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  const SocialState& state = communityOf(frame);
  RaceForm& form = impl.state<RaceForm>();
  if (const auto anew = std::exchange(impl.state<SocialUi>().raceFor, {}))
    form = {.start = {.day = 0, .slot = firstSlot(), .slots = quarterHours, .latestDay = 7}, .group = *anew};

  const Dialog dialog = dialogFrame(impl, "Race", 660, 742, {.titleSize = 32});
  const float x = dialog.content.x, w = dialog.content.w, half = (w - 12 * s) / 2, middle = x + w / 2;
  float y = dialog.panel.y + 82 * s;
  // The service has all of them on one road.
  const std::vector<ListedRace>& others = state.races.list;
  const std::string road = others.empty() ? "" : raceRoadText(state, others.front(), frame.imperial);
  y += impl.paragraph((road.empty() ? "" : "On " + road + ".\n") +
                          "Every category (A–D by W/kg) starts with its own field of simulated riders.",
                      x, y, w, 15 * s, faded(ink, 0.75f)) +
       20 * s;
  const auto style = [&](bool chosen) { return chosen ? ButtonStyle::Primary : ButtonStyle::Secondary; };
  if (impl.button("Start now", {x, y, half, 50 * s}, style(form.now))) form.now = true;
  if (impl.button("Pick a time", {x + half + 12 * s, y, half, 50 * s}, style(!form.now))) form.now = false;
  y += 62 * s;
  if (!form.now) {
    chooseStart(impl, form.start, {x, y, w, 50 * s});
    y += 62 * s;
  }
  const double now = serviceClock(state), start = form.startMs(now);
  const std::string_view problem = problemWith(start, now);
  impl.label(form.now ? "In five minutes: the room opens now" : form.start.text(), middle, y,
             {.size = 19 * s, .weight = 600, .maxWidth = w}, problem.empty() ? secondaryText : accent,
             Align::Centre);
  y += 30 * s;
  impl.label(problem, middle, y, {.size = 15 * s, .maxWidth = w}, accent, Align::Centre);
  y += 54 * s;

  impl.sectionLabel("WHO CAN JOIN", x, y - 10 * s, faded(ink, 0.62f));
  chooseGroup(impl, {x, y, w, 50 * s}, state.myGroups, form.group);
  y += 62 * s;
  const TextStyle note{.size = 14.5f * s, .maxWidth = w};
  impl.label(form.group.empty() ? "Any signed-in rider sees it in Events and can enter."
                                : "Only the group’s members see it and can enter.",
             x, y, note, faded(ink, 0.6f));
  const std::string& category = state.races.riderCategory;
  if (!category.empty())
    impl.label("You are entered in category " + category + ", from your FTP and weight.", x, y + 26 * s, note,
               faded(ink, 0.6f));
  // Or the race would start without its own host.
  else if (numbersRow(ui, impl, "Set your FTP and weight in Your numbers to be entered in your category.",
                      {x, y + 26 * s, w, 44 * s}))
    return;

  const DialogButton action{form.now ? "Start the race" : "Schedule the race",
                            "Scheduling…",
                            ButtonStyle::Primary,
                            {.enabled = problem.empty() && !category.empty()}};
  if (!socialFooter(ui, impl, dialog.panel, state, action)) return;
  if (form.now) form.askedMs = start;
  askAndClose(ui, {.kind = Action::Race, .text = "schedule", .text2 = form.group, .value = start},
              Sheet::RaceDetail);
}

}  // namespace pvw
