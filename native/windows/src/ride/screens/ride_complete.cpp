/*
 * Draws the sheet at the end of a ride and the prompt that asks how the first one is to be ridden.
 * rideEnd sorts the summary into one of five ends, and that end decides the sheet's height, its
 * words and its buttons. Offsets are counted from the top of the panel; a finished race shifts
 * them down as a whole, so the lower half is written once for both. Buttons post actions or stack
 * a further sheet, and a request to save is kept between draws until its answer can be shown.
 */
#include "ride/screens/ride_complete.h"

#include <algorithm>
#include <cmath>
#include <sstream>

#include "pv/base/format.h"
#include "ride/screens/pause_menu.h"
#include "ui/kit/figures.h"
#include "ui/kit/forms.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

constexpr DialogLook look{.inset = 32, .titleSize = 36, .centred = true};

// Used by the buttons and also when the sheet is left in another way, so that the KeepRiding
// action is posted in both cases.
void keepRiding(Ui& ui) {
  ui.closeSheets();
  ui.post(Action::KeepRiding);
}

// A type of its own, by which impl.state finds this sheet's request again on the next draw.
struct RideSaving {
  FormRequest request;
};

std::string subtitle(const RideSummary& ride, bool imperial) {
  constexpr double worthTellingM = 50;
  // Watts times seconds are joules. The kilojoules are shown as kilocalories because a body turns
  // roughly a quarter of its energy into work and a kilocalorie is about 4.2 kJ, which nearly
  // cancel out: 200 W for an hour are 720 kJ, "about 720 kcal".
  const double kilojoules = shownNumber(ride.averagePower * ride.movingTime / 1000);
  return joinDots({ride.title, kilojoules >= 1 ? "about " + wholeText(kilojoules) + " kcal" : "",
                   ride.savedFrom < worthTellingM
                       ? ""
                       : "saved from " + pv::distanceText(ride.savedFrom, imperial, 1) + " on"},
                  "  ·  ");
}

void drawFigures(Ui::Impl& impl, const RideFigures& ride, const UiRect& area, bool imperial) {
  const std::pair<std::string, std::string_view> figures[] = {
      {pv::distanceText(shownNumber(ride.distance), imperial, 2), "DISTANCE"},
      {pv::clockTextRounded(shownNumber(ride.movingTime)), "TIME"},
      {wholeText(ride.averagePower) + " W", "AVG POWER"},
      {pv::heightText(shownNumber(ride.climbing), imperial), "CLIMBING"}};
  const float gap = 12 * impl.scale, count = static_cast<float>(std::size(figures));
  // Four equal tiles with three gaps between them: an area of 656 units gives (656 - 36) / 4 = 155
  // each.
  UiRect tile{area.x, area.y, (area.w - (count - 1) * gap) / count, area.h};
  for (const auto& [value, caption] : figures) {
    figure(impl, value, caption, tile, {.size = 27});
    tile.x += tile.w + gap;
  }
}

// Heights in units for a ride without a race. They have to fit the offsets used in
// rideCompleteSheet, which adds the room for a race and for the extra save button.
float panelHeight(RideEnd end) {
  switch (end) {
    case RideEnd::Save:
      return 446;
    case RideEnd::NotLogged:
      return 480;
    case RideEnd::RollOut:
      return 378;
    case RideEnd::TooShort:
    case RideEnd::NeverSaved:
      return 378;
  }
  return 0;
}

// The race that this ride has brought to its end, from its result to whether it is saved.
void drawRace(Ui::Impl& impl, const FinishedRace& race, const UiRect& area, bool imperial) {
  const float s = impl.scale;
  const auto line = [&](std::string_view text, float y, float size, int weight, Colour colour) {
    fittedLabel(impl, text, area.x + area.w / 2, area.y + y * s,
                {.size = size * s, .weight = weight, .maxWidth = area.w}, colour, Align::Centre);
  };
  std::istringstream lines(race.result);
  std::string text;
  // The first line of the result is its headline; the others follow in smaller type, 26 units
  // apart.
  std::getline(lines, text);
  line(text, 0, 21, 600, accent);
  float y = 32;
  for (; std::getline(lines, text); y += 26) line(text, y, 16, 400, ink);
  // Everything below hangs from y, where the result's lines stopped. With two further lines y is
  // 84, the figures start at 94 and the line about saving at 202.
  drawFigures(impl, race.figures, {area.x, area.y + (y + 10) * s, area.w, 96 * s}, imperial);
  line(race.saved, y + 118, 16, 600, ink);
}

float raceHeight(const FinishedRace& race) {  // units, with the room below it
  // Follows the steps of drawRace: 32 for the headline and 118 down to the line about saving, with
  // 36 for that line and the room below. Each line break adds one step of 26.
  return 186 + 26 * static_cast<float>(std::ranges::count(race.result, '\n'));
}

void rideCompleteSheet(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  const RideSummary ride = frame.rideSummary ? *frame.rideSummary : RideSummary{};
  const RideEnd end = rideEnd(ride);
  // Below a race one line says what was ridden since, in place of the figures.
  constexpr float figuresHeight = 120;
  // What a race adds to the height: its own block, less the figures that it replaces. A result
  // with one line break adds 212 - 120 = 92 units.
  const float raced = ride.race ? raceHeight(*ride.race) - figuresHeight : 0;
  // A button of 56 and a gap of 12.
  const float saveRow = end == RideEnd::RollOut && ride.canSave ? 68 : 0;
  const Dialog dialog = dialogFrame(impl, ride.completed ? "Ride complete" : "Finish ride", 720,
                                    panelHeight(end) + raced + saveRow, look);
  // A copy, because its top is moved below when there is a race.
  UiRect panel = dialog.panel;
  const float x = dialog.content.x, w = dialog.content.w, middle = panel.x + panel.w / 2;
  const auto line = [&](std::string_view text, float y, float size, int weight, Colour colour) {
    fittedLabel(impl, text, middle, y, {.size = size * s, .weight = weight, .maxWidth = w}, colour,
                Align::Centre);
  };
  if (ride.race) {
    drawRace(impl, *ride.race, {x, panel.y + 82 * s, w, 0}, frame.imperial);
    // Moved down by the whole race for the line about the time since, then up again by the figures
    // that are left out. What remains is the same shift that was added to the dialog's height.
    panel.y += raceHeight(*ride.race) * s;
    line("Since the finish  ·  " + pv::distanceText(shownNumber(ride.distance), frame.imperial, 2) + "  ·  " +
             pv::clockText(shownNumber(ride.movingTime)),
         panel.y + 82 * s, 17, 400, secondaryText);
    panel.y -= figuresHeight * s;
  } else {
    line(subtitle(ride, frame.imperial), panel.y + 82 * s, 19, 400, secondaryText);
    // In whole seconds that have passed, as during the ride and in the log; a race's result is rounded.
    drawFigures(impl, {ride.distance, std::floor(ride.movingTime), ride.averagePower, ride.climbing},
                {x, panel.y + 132 * s, w, 96 * s}, frame.imperial);
  }

  // 252 units leave 24 below the figures, which end at 132 + 96 = 228. With the 92 units of the
  // race above, the buttons start at 344.
  const float actions = panel.y + 252 * s, half = (w - 12 * s) / 2;
  const auto left = [&](float y) { return UiRect{x, y, half, 56 * s}; };
  const auto right = [&](float y) { return UiRect{x + half + 12 * s, y, half, 56 * s}; };

  if (end == RideEnd::NotLogged) {
    line(ride.notLoggedReason, actions, 19, 600, accent);
    line("Only rides with a power meter or smart trainer for the whole ride go into your training log.",
         actions + 34 * s, 15, 400, faded(ink, 0.65f));
    // Both buttons are drawn before either answer is acted on, so a click doesn't leave the other
    // one out of this draw.
    const bool ends = impl.button("End ride", left(actions + 86 * s), ButtonStyle::Primary);
    const bool goesOn = impl.button("Keep riding", right(actions + 86 * s), ButtonStyle::Secondary);
    if (ends) ui.post(Action::EndRide);
    if (goesOn) keepRiding(ui);
    return;
  }
  FormRequest& saving = impl.state<RideSaving>().request;
  // Read before the buttons, so an answer to an earlier request shows in this draw.
  const Outcome& outcome = saving.answer(impl);
  if (end == RideEnd::RollOut) {
    const bool ends = impl.button("End ride", left(actions), ButtonStyle::Primary);
    const bool goesOn = impl.button("Keep riding", right(actions), ButtonStyle::Secondary);
    // "Save ride" sounded as if the race were not.
    if (ride.canSave && impl.button("Save the way since the finish too", {x, actions + 68 * s, w, 56 * s},
                                    ButtonStyle::Secondary))
      saving.ask(ui, {.kind = Action::SaveRide});
    if (outcome.state == Outcome::Refused)
      line("The ride is not saved. " + outcome.text, actions + 136 * s, 17, 600, accent);
    if (ends) ui.post(Action::EndRide);
    if (goesOn) keepRiding(ui);
    return;
  }
  if (end == RideEnd::Save) {
    const float second = actions + 68 * s;
    // A refusal takes the place of the note, and the buttons stay, so saving can be tried again.
    if (outcome.state == Outcome::Refused)
      line("The ride is not saved. " + outcome.text, second + 68 * s, 17, 600, accent);
    else
      line(ride.race || ride.finishNote.empty() ? ride.footerNote
                                                : ride.finishNote + " This is what came since.",
           second + 70 * s, 15, 400, faded(ink, 0.55f));
    const bool saves = impl.button("Save ride", {x, actions, w, 56 * s}, ButtonStyle::Primary);
    const bool goesOn = impl.button("Keep riding", left(second), ButtonStyle::Secondary);
    const bool discards = impl.button("Discard ride", right(second), ButtonStyle::Secondary);
    if (saves) saving.ask(ui, {.kind = Action::SaveRide});
    if (goesOn) keepRiding(ui);
    if (discards) ui.stackSheet(Sheet::DiscardRide);
    return;
  }
  // The summary's own note goes first; a reason is put together here only if there is none.
  std::string note = ride.footerNote;
  if (note.empty())
    note = end == RideEnd::TooShort ? tooShortText(frame.imperial) : "Rides are not saved in this build yet.";
  line(note, actions + 70 * s, 15, 400, faded(ink, 0.55f));
  const bool goesOn = impl.button("Keep riding", left(actions), ButtonStyle::Primary);
  const bool ends = impl.button("End ride", right(actions), ButtonStyle::Secondary);
  if (ends) ui.post(Action::EndRide);
  if (goesOn) keepRiding(ui);
}

// Takes the prompt away before the choice is posted: 1 stands for a trainer, 2 for simulated
// power.
void chooseFirstRide(Ui& ui, std::int32_t choice) {
  ui.popSheet();
  ui.post({.kind = Action::Choice, .text = "first-ride", .index = choice});
}

void firstRidePrompt(Ui& ui, Ui::Impl& impl, UiFrame&) {
  const float s = impl.scale;
  const Dialog dialog = dialogFrame(impl, "Ride with a trainer?", 640, 360, {.titleSize = 30});
  const UiRect& content = dialog.content;
  impl.paragraph(
      "A smart trainer or a power meter measures your ride, and the ride is saved. On simulated power you "
      "set the watts yourself and the ride is not saved.",
      content.x, dialog.panel.y + 84 * s, content.w, 17 * s, faded(ink, 0.8f));
  const float y = dialog.panel.y + dialog.panel.h - 150 * s;
  const bool connects =
      impl.button("Connect a trainer", {content.x, y, content.w, 56 * s}, ButtonStyle::Primary);
  const bool simulates = impl.button("Ride on simulated power (not saved)",
                                     {content.x, y + 66 * s, content.w, 52 * s}, ButtonStyle::Secondary);
  if (connects) {
    // Has to come before the sensor sheet is opened: it pops the top sheet, which must still be
    // the prompt.
    chooseFirstRide(ui, 1);
    ui.post(Action::FindSensors);
    ui.openSheet(Sheet::Sensors);
  } else if (simulates) {
    chooseFirstRide(ui, 2);
  }
}

}  // namespace

// The order of the tests matters. A race that is rolling out or can't be saved wins over a reason
// for not logging, and such a reason wins over saving. What is left can't be saved, and only the
// session's setting tells too short from not saved at all.
RideEnd rideEnd(const RideSummary& summary) {
  if (summary.race && (summary.rollOut || !summary.canSave)) return RideEnd::RollOut;
  if (!summary.notLoggedReason.empty()) return RideEnd::NotLogged;
  if (summary.canSave) return RideEnd::Save;
  return summary.savingEnabled ? RideEnd::TooShort : RideEnd::NeverSaved;
}

ScreenFamily rideCompleteSheets() {
  return {.sheets = {{.number = Sheet::RideComplete,
                      .draw = rideCompleteSheet,
                      .leave = [](Ui& ui, Ui::Impl&) { keepRiding(ui); }},
                     {.number = Sheet::FirstRide, .draw = firstRidePrompt}}};
}

}  // namespace pvw
