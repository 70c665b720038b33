/*
 * Draws the list of places the rider can go from their name, and the question asked before signing
 * out. The rows are rebuilt on each draw and come and go with what the frame holds. A press is
 * noted while the list is drawn and followed once the sheet is complete. The chosen sheet takes
 * the hub's place, except the sign-out question, which lies on top so that cancelling leads back
 * here.
 */
#include <vector>

#include "history/history.h"
#include "home/screens/account_forms.h"
#include "links/link_view.h"
#include "pv/base/text.h"
#include "rider/rider_view.h"
#include "sensors/sensor_view.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "workouts/pace_plan_state.h"

// What the rider's name at the top of every page opens: the way to settings, sensors and the account.
namespace pvw {
namespace {

struct HubRow {
  std::string_view label;
  std::string detail;
  Sheet sheet = Sheet::None;  // none: the account's page
};

// Weight is held in kilograms and converted for show alone: 75 kg reads as 75 × 2.20462, "165 lb".
// FTP and CdA are the same in both systems.
std::string numbersText(const RiderView& rider, const PacePlanState& pace, bool imperial) {
  constexpr double poundsPerKilogram = 2.20462;
  const double weight = rider.kg * (imperial ? poundsPerKilogram : 1);
  return pv::formatString("%.0f %s  ·  FTP %.0f W  ·  CdA %.3f", weight, imperial ? "lb" : "kg", rider.ftpW,
                          pace.kept.cda);
}

// A sheet that nobody has registered has no row.
std::vector<HubRow> hubRows(const Ui& ui, const UiFrame& frame) {
  std::vector<HubRow> rows;
  const auto add = [&](bool there, Sheet sheet, std::string_view label, std::string detail) {
    if (there && ui.hasSheet(sheet)) rows.push_back({label, std::move(detail), sheet});
  };
  // rider may be null here, since the hub is also shown before the training data is loaded. Each
  // row below therefore names what it needs.
  const bool hub = trainingLoaded(frame), signedIn = frame.rider && frame.rider->signedIn;
  // The if stands outside add because the detail reads sensors before add could turn the row down.
  if (frame.sensors) add(true, Sheet::Sensors, "Trainer and sensors", std::string(frame.sensors->connected));
  const bool numbers = hub && frame.pace;
  // For the same reason the text is chosen here. The empty one is never seen, as the row is then
  // left out.
  add(numbers, Sheet::YourNumbers, "Your numbers",
      numbers ? numbersText(*frame.rider, *frame.pace, frame.imperial) : "");
  add(hub, Sheet::KitStudio, "Kit studio", "Your rider's kit");
  add(hub, Sheet::RideScreenSettings, "What the ride screen shows", "Choose");
  add(hub, Sheet::Settings, "Settings", "Units, camera, power, trainer, diagnostics");
  // A ride can't be left for a page.
  if (signedIn && hub && ui.page != Page::Ride) rows.push_back({"Your account", "Name, weight, FTP"});
  add(frame.rider && frame.rider->hasAccountService && !signedIn, Sheet::SignIn, "Sign in",
      "Your rides on every device");
  add(frame.link && frame.link->codesLookedUp && !signedIn, Sheet::RideCode, "Have a ride code?",
      "From a climb page: it opens that climb");
  add(true, Sheet::ReportProblem, "Report a problem", "A note, sent with this session");
  add(frame.developer, Sheet::Developer, "Developer settings", "Test builds");
  // A session that has ended can be signed out of too, so this row may stand in the same list as
  // "Sign in".
  add(signedIn || (frame.rider && frame.rider->sessionEnded), Sheet::SignOut, "Sign out", "Asked first");
  return rows;
}

// The hub has to be popped before the new sheet is opened, or the pop would take the new one. For
// the sensors a search is posted first.
void open(Ui& ui, const HubRow& row) {
  if (row.sheet == Sheet::None) return openAccountPage(ui);
  if (row.sheet == Sheet::Sensors) ui.post(Action::FindSensors);
  if (row.sheet != Sheet::SignOut) ui.popSheet();  // who stays signed in comes back to the hub
  ui.openSheet(row.sheet);
}

void drawSettingsHub(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  constexpr float head = 152, foot = 108, pitch = 64;  // units
  const float s = impl.scale;
  const RiderView* rider = frame.rider;
  const bool signedIn = rider && rider->signedIn;
  const std::vector<HubRow> rows = hubRows(ui, frame);
  const auto count = static_cast<float>(rows.size());
  const std::string title = signedIn ? rider->name : "You";
  const Dialog dialog =
      dialogFrame(impl, title, 620, head + foot + pitch * count, {.inset = 32, .titleSize = 30});
  // The cast makes the whole choice a string_view on the frame's own text. Without it the branches
  // would meet in a temporary std::string, and line would point at freed memory.
  const std::string_view line = signedIn                            ? std::string_view(rider->email)
                                : rider && rider->sessionEnded      ? "Your account asks you to sign in again"
                                : rider && rider->hasAccountService ? "Not signed in: rides stay on this PC"
                                                                    : "This PC";
  const UiRect& panel = dialog.panel;
  impl.label(line, dialog.content.x, panel.y + 74 * s, {.size = 15.5f * s, .maxWidth = dialog.content.w},
             faded(ink, 0.6f));

  const float step = sheetRowPitch(impl, panel, pitch, head + foot, count);
  // Row and gap together make one step: 56 + 8 = 64 units. A step of 48 gives 42 and 6.
  RowList list(impl, dialog.content.x, panel.y + (head - 32) * s, dialog.content.w, step * 56 / pitch,
               step * 8 / pitch);
  const HubRow* chosen = nullptr;
  for (const HubRow& row : rows)
    if (list.row(row.label, row.detail)) chosen = &row;
  // Done goes before a row pressed in the same frame.
  if (closeButton(impl, panel, "Done", 180, 52, 78)) return;
  if (chosen) open(ui, *chosen);
}

void drawSignOut(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const std::string body = signOutText(trainingLoaded(frame) ? frame.history->log.unsyncedCount : 0);
  // "Cancel" is the bright one and has the focus.
  const Answer answer = confirm(impl, {.title = "Sign out?",
                                       .body = body,
                                       .action = "Cancel",
                                       .cancel = "Sign out",
                                       .focused = Answer::Yes,
                                       .width = 600});
  // The labels are swapped against the answers: Yes is the button that reads "Cancel", No the one
  // that signs out. Any change to the labels has to be made here too.
  if (answer == Answer::Yes) return ui.popSheet();
  if (answer != Answer::No) return;
  ui.post(Action::SignOut);
  // During a ride only the question goes away and the ride's page stays. Elsewhere the rider is
  // taken home.
  ui.page == Page::Ride ? ui.popSheet() : ui.goHome();
}

}  // namespace

// Two examples: 1 gives "1 ride is not synced yet. It stays on this PC and syncs…", 3 gives "3
// rides are not synced yet. They stay on this PC and sync…". Zero and below give the plain
// sentence.
std::string signOutText(std::int32_t unsynced) {
  if (unsynced < 1) return "Your roads, workouts and downloads stay on this PC.";
  const bool one = unsynced == 1;
  return pv::formatString("%d ride%s not synced yet. %s on this PC and sync%s when you sign in again.",
                          unsynced, one ? " is" : "s are", one ? "It stays" : "They stay", one ? "s" : "");
}

// Neither record has a shownWhen, so both draws have to cope with a frame without a rider or
// training data.
ScreenFamily settingsHubSheets() {
  return {.sheets = {{.number = Sheet::SettingsHub, .draw = drawSettingsHub},
                     {.number = Sheet::SignOut, .draw = drawSignOut}}};
}

}  // namespace pvw
