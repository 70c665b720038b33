/*
 * Draws the sheet that switches the blocks of the ride's figures on and off. Nothing is changed
 * here: a pressed row posts an action with its bit, and the row's word follows once the frame's
 * view brings the new value. The sheet reads that view without a test of its own, so it is shown
 * only while the frame has one.
 */
#include "ride/screens/ride_screen_settings.h"

#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

struct Block {
  HudBlock bit;
  const char* label;
};
constexpr Block blocks[] = {{HudRoadName, "Road or climb name, distance and climbing to go"},
                            {HudSpeed, "Speed"},
                            {HudDistance, "Distance ridden"},
                            {HudClimbed, "Height climbed"},
                            {HudRideTime, "Ride time"},
                            {HudCadenceHeart, "Cadence and heart rate"},
                            {HudCalories, "Calories"},
                            {HudMap, "Map"},
                            {HudProfile, "Gradient and the profile"},
                            {HudPaceCoach, "Pace coach panel"},
                            {HudReadout, "Graphics readout (frame rate, GPU)"}};

// The choices are the application's: a row posts its bit and shows what comes back.
void drawSettings(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const float s = impl.scale;
  const RideScreenView& view = *frame.rideScreen;
  // Twelve rows of 54, each 48 high with a gap of 6: the eleven blocks and the commentary. One
  // more block needs a larger number here.
  const Dialog dialog = dialogFrame(impl, "What the ride screen shows", 640, 12 * 54 + 190, {.inset = 32});
  impl.label("Power is always shown.", dialog.content.x, dialog.panel.y + 68 * s, {.size = 15 * s},
             faded(ink, 0.55f));
  RowList rows(impl, dialog.content.x, dialog.panel.y + 98 * s, dialog.content.w, 48, 6);
  // Each bit is tested by itself: with hud at 1919, which is 2047 less 128, all but the graphics
  // readout say On.
  for (const Block& block : blocks)
    if (rows.row(block.label, view.hud & block.bit ? "On" : "Off"))
      ui.post(Action::HudItem, static_cast<std::int32_t>(block.bit));
  if (rows.row("Race commentary (races and tour stages)", view.commentary ? "On" : "Off"))
    ui.post(Action::Commentary, 0);
  closeButton(impl, dialog.panel, "Done", 180, 52, 72);
}

bool hasSettings(const UiFrame& frame) {
  return frame.rideScreen != nullptr;
}

}  // namespace

ScreenFamily rideScreenSettings() {
  return {.sheets = {{.number = Sheet::RideScreenSettings,
                      .draw = drawSettings,
                      .shownWhen = hasSettings,
                      .otherwise = Otherwise::Leave}}};
}

}  // namespace pvw
