/*
 * Draws the sheet of one ride: title, three tabs, a status line and a row of buttons.
 * drawRideDetail asks for the ride's data with a Workout action and hands the tabs a null detail
 * until the log holds that ride, so a tab can't show the figures of another one. The chosen tab,
 * the pending file request and the flag for a fresh choice live in TrainUi and so last from frame
 * to frame. The buttons either ask through that shared request, whose answer the status line
 * shows, or open the removal sheet.
 */
#include <array>
#include <utility>

#include "history/history.h"
#include "history/screens/training_log.h"
#include "rider/rider_view.h"
#include "rider/sign_in.h"
#include "ui/kit/choices.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "workouts/train_ui.h"

namespace pvw {
namespace {

// The source is tested before the place, so an imported ride is named as such wherever it is kept.
// For a recorded ride on this PC alone, a refusal by the account goes before the sign-in state,
// because it tells the user more than “not synced yet”.
std::string storageText(const RideRow& ride, const UiFrame& frame) {
  if (ride.fromTrainingLog) return "From " + std::string(trainingLogName);
  const bool onThisPc = ride.places.onThisPc;
  const std::string place =
      ride.imported
          ? "Imported " + ride.importOrigin + (onThisPc ? ". Kept on this PC." : ". In your account.")
      : !onThisPc               ? "Saved to your account"
      : ride.places.inAccount() ? "Saved to your account and on this PC"
      : !ride.refusal.empty()   ? "On this PC. Your account did not take it: " + ride.refusal
      : frame.account.signedIn
          ? "On this PC, not synced yet"
          : std::string(signInText(frame, "On this PC. Sign in to keep it in your account.", "On this PC"));
  return joinDots({place, ride.trainingLogStatus}, "  ·  ");
}

void drawTitle(Ui::Impl& impl, const RideRow& ride, const UiFrame& frame, const UiRect& panel, float x,
               float width) {
  const float s = impl.scale, right = x + width;
  const std::string storage = storageText(ride, frame);
  // The state is read from the wording: a status text without the lower-case word “failed” is not
  // shown in the accent colour.
  const bool failed = ride.trainingLogStatus.find("failed") != std::string::npos;
  // Name and date share a line, so their limits of 0.6 and 0.38 of the width add up to less than
  // the whole and can't overlap.
  impl.label(ride.name, x, panel.y + 24 * s, {.size = 30 * s, .weight = 600, .maxWidth = 0.6f * width}, ink);
  impl.label(ride.longDate, right, panel.y + 28 * s, {.size = 17 * s, .maxWidth = 0.38f * width},
             secondaryText, Align::Right);
  impl.label(storage, right, panel.y + 54 * s, {.size = 15 * s, .maxWidth = 0.5f * width},
             failed ? accent : faded(secondaryText, 0.8f), Align::Right);
}

// The answer to the last request goes first; the note on the estimated load has the line when
// there is no answer text.
void drawStatus(Ui::Impl& impl, const Outcome& answer, const RideRow& ride, float x, float y, float width) {
  const TextStyle style{.size = 15 * impl.scale, .maxWidth = width};
  if (!answer.text.empty())
    impl.label(answer.text, x, y, style, answer.state == Outcome::Refused ? accent : secondaryText);
  else if (ride.metricsEstimated)
    impl.label("The load of this ride is estimated from its average power.", x, y, style, faded(ink, 0.5f));
}

// Side by side from the left; each moves on by its width.
class ButtonRow {
 public:
  ButtonRow(Ui::Impl& impl, float x, float y) : impl_(impl), x_(x), y_(y) {}
  bool button(std::string_view label, float width, ButtonStyle style = ButtonStyle::Secondary) {
    const float s = impl_.scale;
    const UiRect rect{x_, y_, width * s, 52 * s};
    // Moved on before the button is drawn, whether or not it is clicked. A button 230 wide puts
    // the next one 242 units further right.
    x_ += (width + 12) * s;
    return impl_.button(label, rect, style);
  }

 private:
  Ui::Impl& impl_;
  float x_, y_;
};

// True when another sheet was opened or this one closed.
bool drawButtons(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const RideRow& ride, const UiRect& panel,
                 float x) {
  const float s = impl.scale, y = panel.y + panel.h - 78 * s;
  const bool signedIn = frame.rider->signedIn;
  FormRequest& asked = impl.state<TrainUi>().asked;
  // While a request waits, the file button stays in place with another label and its clicks are
  // dropped, so a second export can't start.
  const bool busy = asked.answer(impl).state == Outcome::Waiting;
  ButtonRow row(impl, x, y);
  if (ride.fileOnThisPc || (ride.fileInAccount && signedIn)) {
    const char* label = busy ? "Getting the file…" : ride.fileOnThisPc ? "Export .fit" : "Get the .fit file";
    if (row.button(label, 230, ButtonStyle::Primary) && !busy)
      asked.ask(ui, {.kind = Action::ExportRide, .text = ride.id});
  }
  // The button call comes last in the condition: when the ride doesn't qualify nothing is drawn,
  // and the next button takes the place.
  if (ride.places.onThisPc && !ride.imported && row.button("Show in folder", 190))
    asked.ask(ui, {.kind = Action::ShowRide, .text = ride.id});
  const bool fromElsewhere = ride.fromTrainingLog || ride.imported;
  // A recorded ride that is just in the account can't be deleted while signed out, so it gets no
  // button then.
  if ((fromElsewhere || ride.places.onThisPc || signedIn) &&
      row.button(fromElsewhere ? "Remove…" : "Delete…", 150)) {
    ui.openSheet(Sheet::RemoveRide);
    return true;
  }
  return closeButton(impl, panel, "Close", 140, 52, 78);
}

}  // namespace

void drawRideDetail(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  constexpr std::array<std::string_view, 3> tabs = {"Overview", "Power", "Heart rate"};
  const float s = impl.scale;
  const History& history = *frame.history;
  const RideRow* ride = selectedRide(impl, frame);
  if (!ride) return ui.popSheet();
  TrainUi& state = impl.state<TrainUi>();
  // The exchange stands on the left of && so that the flag is cleared on every pass. A fresh
  // choice counts as not opened even when the log still holds this very ride, which makes it load
  // again.
  const bool opened = !std::exchange(state.justChosen, false) && history.log.detail.rideId == ride->id;
  // Posted again on each frame until the id in the log matches this ride.
  if (!opened) ui.post({.kind = Action::Workout, .text = "open", .text2 = ride->id});
  const RideDetail* detail = opened ? &history.log.detail : nullptr;

  const UiRect panel = impl.sheet(1640 * s, 980 * s);
  const float x = panel.x + 36 * s, width = panel.w - 72 * s, buttons = panel.y + panel.h - 78 * s;
  drawTitle(impl, *ride, frame, panel, x, width);
  const int clicked = choices(impl, {x, panel.y + 82 * s, 474 * s, 0}, tabs, state.rideTab,
                              {.gap = 12, .height = 42, .look = ChoiceLook::Pill});
  if (clicked >= 0) state.rideTab = clicked;
  const UiRect area{x, panel.y + 140 * s, width, buttons - 40 * s - (panel.y + 140 * s)};
  if (state.rideTab == 0) rideOverviewTab(impl, *ride, detail, area, frame.imperial);
  if (state.rideTab == 1) ridePowerTab(impl, detail, area);
  if (state.rideTab == 2) rideHeartRateTab(impl, detail, area);
  drawStatus(impl, state.asked.answer(impl), *ride, x, buttons - 30 * s, width);
  // The buttons are on the left of && because they must be drawn in either mode. The banner is
  // left out on the frame in which the sheet changes.
  if (!drawButtons(ui, impl, frame, *ride, panel, x) && history.sampleMode) impl.sampleBanner();
}

}  // namespace pvw
