/*
 * Turns key presses on the ride screen into posted actions, sheets or changes to the RideScreen
 * state that the drawing code reads. Keys that may repeat are handled first, the others run once
 * per press. The answer is true for a key that belongs to this screen, even when the press changes
 * nothing.
 */
#include "platform/keys.h"
#include "ride/screens/ride_screen.h"
#include "ui/ui_numbers.h"

namespace pvw {

using namespace platform;

void hideFigures(Ui& ui, bool hidden) {
  ui.hudHidden = hidden;
  // drawHudHint counts its three seconds from here.
  ui.impl->state<RideScreen>().hiddenAt = ui.impl->time;
  ui.post(Action::HudHidden, hidden ? 1 : 0);
}

bool rideKeys(Ui& ui, Ui::Impl& impl, const KeyPress& press) {
  RideScreen& screen = impl.state<RideScreen>();
  switch (press.key) {  // these two go on while the key is held
    case keyUp:
    case keyPadPlus:
    case keyPlus:
      // rideScreen sets simulatedPower whenever it draws; with a real source the key is still
      // taken but does nothing.
      if (screen.simulatedPower) ui.post(Action::PowerUp);
      return true;
    case keyDown:
    case keyPadMinus:
    case keyMinus:
      if (screen.simulatedPower) ui.post(Action::PowerDown);
      return true;
    default:
      break;
  }
  // Repeats are taken but not acted on, or holding H would make the figures flicker.
  const auto once = [&](auto act) {
    if (!press.repeat) act();
    return true;
  };
  switch (press.key) {
    case keyEscape:
    case keySpace:
      return once([&] { ui.openSheet(Sheet::Pause); });
    case '1':
    case '2':
    case '3':
      // Keys 1 to 3 become cameras 0 to 2.
      return once([&] { ui.post(Action::Camera, press.key - '1'); });
    case 'B':
      return once([&] { screen.raceCompact = !screen.raceCompact; });
    case 'C':
      return once([&] { ui.post(Action::NextCamera); });
    case 'F':
      return once([&] { ui.post({.kind = Action::RideCommand, .text = "headlight"}); });
    case 'H':
      return once([&] { hideFigures(ui, !ui.hudHidden); });
    case 'L':
      return once([&] { ui.post(Action::StageEnd, 2); });
    case 'M':
      return once([&] { screen.mapWhole = !screen.mapWhole; });
    case 'N':
      return once([&] { ui.post(Action::StageEnd, 1); });
    case 'T':
      return once([&] { ui.post({.kind = Action::RideCommand, .text = "ride-light"}); });
    case 'U':
      return once([&] { ui.post(Action::Units); });
    default:
      return false;
  }
}

}  // namespace pvw
