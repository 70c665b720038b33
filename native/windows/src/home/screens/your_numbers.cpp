#include <algorithm>
#include <cmath>

#include "history/history.h"
#include "pv/base/text.h"
#include "rider/rider_view.h"
#include "ui/kit/choices.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "workouts/pace_plan_state.h"

// Body, bicycle and drag: what every ride, every pace plan and the coach use.
namespace pvw {
namespace {

constexpr double poundsPerKilogram = 2.20462;

std::string massText(double kilograms, bool imperial) {
  return imperial ? pv::formatString("%.0f lb", kilograms * poundsPerKilogram)
                  : pv::formatString("%.1f kg", kilograms);
}
std::string bicycleText(double kilograms, bool imperial) {
  return imperial ? pv::formatString("%.1f lb", kilograms * poundsPerKilogram) : massText(kilograms, false);
}
std::string heightText(double centimetres, bool imperial) {
  constexpr double cmPerInch = 2.54;
  return imperial ? pv::formatString("%.0f in", centimetres / cmPerInch)
                  : pv::formatString("%.0f cm", centimetres);
}

std::string sourceText(const pv::Pacing& kept) {
  if (kept.fitted) return "Measured from " + kept.fitName;
  const pv::Pacing standard;
  const bool same = std::abs(kept.cda - standard.cda) < 1e-6 && std::abs(kept.crr - standard.crr) < 1e-7;
  return same ? "Standard values" : "Set by hand";
}

// A race chooses its category by them: what stands here when he says "Done" is his answer.
bool isAskedByRace(const Ui& ui) {
  const Sheet below = ui.sheets.size() > 1 ? ui.sheets[ui.sheets.size() - 2] : Sheet::None;
  return below == Sheet::RaceDetail || below == Sheet::ScheduleRace;
}

void drawYourNumbers(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  constexpr float pitch = 62, others = 392, width = 760, inset = 32, ftpNote = 32;  // units
  constexpr float rows = 6;
  const float s = impl.scale;
  const PacePlanState& pace = *frame.pace;
  const RiderView& rider = *frame.rider;
  const bool imperial = frame.imperial;
  const float room = std::min(width * s, impl.width - 24 * s) - 2 * inset * s;
  const TextEntry& status = impl.text(pace.status, {.size = 15 * s, .maxWidth = room, .wrap = true});
  const float told = pace.status.empty() ? 0 : status.height / s + 14;
  const float extra = told + (rider.ftpKnown ? 0 : ftpNote);
  const Dialog dialog = dialogFrame(impl, "Your numbers", width, others + rows * pitch + extra,
                                    {.inset = inset, .titleSize = 32});
  const UiRect& panel = dialog.panel;
  const float x = dialog.content.x, w = dialog.content.w;
  float y = panel.y + 78 * s;
  const auto line = [&](const std::string& text, float size, float alpha, float height) {
    impl.paragraph(text, x, y, w, size * s, faded(ink, alpha));
    y += height * s;
  };
  line("Used by every ride, every pace plan and the coach.", 16, 0.6f, 36);

  const float step = sheetRowPitch(impl, panel, pitch, others + extra, rows) * s;
  const auto number = [&](std::string_view label, const std::string& value, const char* command, double by) {
    const int clicked = stepper(impl, {x, y, w, step * 52 / pitch}, label, value);
    if (clicked) ui.post({.kind = Action::Pace, .text = command, .value = clicked * by});
    y += step;
  };
  number("Your weight", massText(rider.kg, imperial), "rider-kg", 1);
  number("Your height", heightText(rider.heightCm, imperial), "rider-cm", 1);
  number("Bike weight", bicycleText(rider.bicycleKg, imperial), "bike-kg", 1);
  number(rider.ftpKnown ? "FTP" : "FTP (not set yet: 200 W)", pv::formatString("%.0f W", rider.ftpW), "ftp",
         1);
  if (!rider.ftpKnown)
    line(
        "The power you could hold for an hour. Not sure? Leave it, or ride the FTP test. Only races need it.",
        15, 0.6f, ftpNote);
  line("Together " + massText(rider.systemKg, imperial) + "." +
           (rider.signedIn ? " Your weight is saved to your account." : ""),
       15, 0.6f, 36);
  number("Air resistance (CdA, m²)", pv::formatString("%.3f", pace.kept.cda), "cda", 0.005);
  number("Rolling resistance (Crr)", pv::formatString("%.4f", pace.kept.crr), "crr", 0.0002);
  impl.label(sourceText(pace.kept), x, y, {.size = 15 * s, .maxWidth = w}, faded(ink, 0.55f));
  y += 32 * s;

  const auto act = [&](const char* command) { ui.post({.kind = Action::Pace, .text = command}); };
  const UiRect left{x, y, (w - 10 * s) / 2, 52 * s}, right{x + left.w + 10 * s, y, left.w, left.h};
  if (impl.button("Measure from an outdoor ride (.fit)", left, ButtonStyle::Secondary)) act("fit");
  if (impl.button("Use the standard values", right, ButtonStyle::Secondary)) act("standard");
  y += 66 * s;
  if (told > 0) impl.drawText(status, x, y, faded(ink, 0.75f));
  y += told * s;
  line("A ride with a power meter, on a calm day, with a slow climb and a fast flat, measures both best.", 14,
       0.5f, 0);
  const bool taken = !rider.ftpKnown && isAskedByRace(ui);
  if (closeButton(impl, panel, "Done", 180, 52, 78) && taken) ui.post({.kind = Action::Pace, .text = "ftp"});
}

void leaveYourNumbers(Ui& ui, Ui::Impl&) {
  ui.popSheet();
  ui.post({.kind = Action::Pace, .text = "chosen"});
}

}  // namespace

ScreenFamily yourNumbersSheet() {
  return {.sheets = {{.number = Sheet::YourNumbers,
                      .draw = drawYourNumbers,
                      .shownWhen = [](const UiFrame& frame) { return frame.pace && frame.history; },
                      .otherwise = Otherwise::Leave,
                      .leave = leaveYourNumbers}}};
}

}  // namespace pvw
