// The panel at the ride screen's upper left: the rider's own watts, or a sensor that is gone or has not come yet.
// And the sheet that asks what to do without it.
#include <algorithm>
#include <cmath>
#include <utility>

#include "ride/screens/ride_screen.h"
#include "ui/kit/figures.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// The slider runs from 0 to most in these steps; the keys may take the power beyond its end.
constexpr float most = 600, step = 5;  // watts

UiRect panelAt(Ui::Impl& impl, float margin, float height, float alpha, Colour edge) {
  const float s = impl.scale;
  // On a narrow window the panel shrinks to 34 % of the width: at scale 1 that begins below about
  // 1147 pixels.
  const UiRect panel{margin, margin, std::min(390 * s, 0.34f * impl.width), height * s};
  impl.fillRoundRect(panel, 14 * s, faded(panelColour, alpha));
  impl.strokeInside(panel, 14 * s, edge, std::max(s, 1.0f));
  return panel;
}

struct PowerSlider {
  double sentW = -1;  // in this drag; -1: nothing yet
};

// Posts each new value once. Outside a drag the knob follows the ride, so that the keys move it too.
double draggedWatts(Ui::Impl& impl, const UiRect& track, const UiRect& reach, double current) {
  // Only where the press began decides whether it is a drag, so the pointer may leave the track
  // while the button is down, and a press elsewhere never grabs the knob.
  if (impl.pointerPressed)  // a click may be over
    impl.sliderDrag = impl.interactive && contains(reach, impl.pressX, impl.pressY);
  else if (!impl.pointerDown)
    impl.sliderDrag = false;
  if (!impl.sliderDrag || !impl.interactive) {
    // Forgetting the last value lets the next drag post its first one, even if it is the same.
    impl.state<PowerSlider>().sentW = -1;
    return current;
  }
  // A pointer beyond either end counts as that end, so the result stays between 0 and 600.
  const float along = std::clamp((impl.pointerX - track.x) / track.w, 0.0f, 1.0f);
  // At 0.42 of the track: 252 W, 50.4 steps, rounded to 50, so 250 W.
  const double watts = std::round(most * along / step) * step;
  // exchange stores the new value and hands back the one before, so a pointer resting on one step
  // posts nothing more. The -1 equals no value of the track, so the first always goes out.
  if (std::exchange(impl.state<PowerSlider>().sentW, watts) != watts)
    impl.ui.post(Action::SetPower, -1, watts);
  // The knob shows the dragged value at once, without waiting for the ride to take it over.
  return watts;
}

float simulatedPower(Ui::Impl& impl, const RideHud& hud, float margin) {
  const float s = impl.scale;
  const UiRect panel = panelAt(impl, margin, 98, 0.66f, faded(ink, 0.10f));
  const float left = panel.x + 18 * s, right = panel.x + panel.w - 18 * s;
  impl.sectionLabel("SIMULATED POWER", left, margin + 30 * s, faded(accent, 0.95f));
  impl.baselineLabel("Up / Down ± 10 W", right, margin + 30 * s, {.size = 14 * s}, faded(ink, 0.55f),
                     Align::Right);

  // Of the 122 left out, 18 are the left inset; the rest is for the number at the right.
  const UiRect track{left, margin + 64 * s, panel.w - 122 * s, 8 * s};
  // The track is only 8 high, so a press also counts up to 18 above or below it and 10 beyond its
  // ends.
  const UiRect reach{track.x - 10 * s, track.y - 18 * s, track.w + 20 * s, 44 * s};
  const double watts = draggedWatts(impl, track, reach, shownNumber(hud.power.simulated));
  // Above 600 W the knob stops at the end while the number beside it goes on.
  const double share = std::clamp(watts / most, 0.0, 1.0);
  progressBar(impl, track, share);
  const bool taken = impl.sliderDrag || impl.hovers(reach);
  impl.circle(track.x + static_cast<float>(share) * track.w, track.y + track.h / 2, (taken ? 12 : 10) * s,
              ink);
  impl.drawMiddle(impl.text(wholeText(watts) + " W", {.size = 21 * s, .weight = 600}), right,
                  track.y + track.h / 2, ink, Align::Right);
  // The panel's bottom and a gap: drawFigures puts the next block of the left side here.
  return panel.y + panel.h + 12 * s;
}

float missingPower(Ui::Impl& impl, const UiFrame& frame, float margin) {
  const RideHud& hud = *frame.ride;
  const float s = impl.scale;
  // The panel is drawn for a source that is lost or still awaited; whatever is not lost counts as
  // awaited here.
  const bool lost = hud.power.from == pv::PowerFrom::lost;
  const Colour colour = lost ? warning : accent;
  const UiRect panel = panelAt(impl, margin, 112, 0.72f, faded(colour, 0.5f));
  const std::string text = !lost                       ? "Waiting for " + hud.power.awaited
                           : hud.power.awaited.empty() ? "No power source is connected"
                                                       : "The power source was lost";
  impl.label(text, panel.x + 18 * s, panel.y + 15 * s,
             {.size = 18 * s, .weight = 600, .maxWidth = panel.w - 36 * s}, colour);
  const UiRect button{panel.x + 14 * s, panel.y + 54 * s, panel.w - 28 * s, 44 * s};
  if (!impl.button("Use simulated power", button, ButtonStyle::Quiet, {.focusable = false}))
    return panel.y + panel.h + 12 * s;
  // It costs a ride that could be saved: the sheet says so.
  if (frame.rideSummary && frame.rideSummary->canSave)
    impl.ui.openSheet(Sheet::PowerLost);
  else {
    // With nothing to save the switch is made at once, without the sheet.
    impl.ui.post(Action::SimulatedPower);
    impl.resetFocus();  // a second click is none on the slider that takes its place
  }
  return panel.y + panel.h + 12 * s;
}

}  // namespace

// Answers the height at which the next block may begin; with a working sensor nothing is drawn and
// that is the margin itself. Needs frame.ride, which the sheet below checks for itself.
float powerPanel(Ui::Impl& impl, const UiFrame& frame, float margin) {
  const RideHud& hud = *frame.ride;
  if (hud.power.from == pv::PowerFrom::simulated) return simulatedPower(impl, hud, margin);
  return pv::isMissing(hud.power.from) ? missingPower(impl, frame, margin) : margin;
}

void missingPowerSheet(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const bool awaited = frame.ride && frame.ride->power.from == pv::PowerFrom::awaited;
  const std::string title = awaited ? "Waiting for " + frame.ride->power.awaited : "Power sensor lost";
  // The rider has forgotten it: nobody looks for it any more.
  const bool gone = frame.ride && !awaited && frame.ride->power.awaited.empty();
  std::string body = gone      ? "Connect a trainer or power meter, and the ride goes on."
                     : awaited ? "You ride as soon as it answers. Turn the pedals to wake it up."
                               : "Pelvantir is trying to reconnect it.";
  // A known problem says more than the general text and replaces it; the warning about saving is
  // added in either case.
  if (frame.ride && !frame.ride->power.problem.empty()) body = frame.ride->power.problem;
  body += " If you carry on with simulated power, this ride will not be saved or added to your training log.";
  // Yes is the way back to a sensor, No the one that goes on with simulated power, and None means
  // that nothing was chosen yet.
  const Answer answer = confirm(impl, {.title = gone ? "No power source" : title,
                                       .body = body,
                                       .action = gone ? "Trainer and sensors" : "Wait for the sensor",
                                       .cancel = "Use simulated power",
                                       .focused = Answer::Yes,
                                       .cancelLeft = false,
                                       .width = 640});
  if (answer == Answer::None) return;
  if (answer == Answer::No) ui.post(Action::SimulatedPower);
  // Before the sensors are opened, so that their sheet takes the place of this one and does not
  // lie on it.
  ui.popSheet();
  // Waiting needs nothing more than closing the sheet; only a forgotten source leads on to the
  // search.
  if (!gone || answer != Answer::Yes) return;
  ui.post(Action::FindSensors);
  ui.openSheet(Sheet::Sensors);
}

}  // namespace pvw
