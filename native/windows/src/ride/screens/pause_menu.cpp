/*
 * Builds the pause menu and the two questions that can end a ride or throw it away. On each draw
 * pauseRows works out the rows from the current frame, pauseMenu lays them out as buttons, and
 * press turns the chosen one into a posted action or another sheet. The ride itself isn't changed
 * here: what the rider wants leaves through Ui::post. Finishing goes by way of sheetAtFinish,
 * which picks either the summary sheet or the plain question.
 */
#include "ride/screens/pause_menu.h"

#include "live/live_view.h"
#include "platform/keys.h"
#include "pv/base/format.h"
#include "sensors/sensor_view.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// Picks the one stream row that fits the state: a stream that is starting, live or reconnecting
// can be stopped, an idle or failed one can be started.
PauseRow streamRow(const LiveView& live) {
  using State = LiveView::State;
  switch (live.state) {
    case State::Starting:
      return {PauseItem::StopStream, "Stop the stream", "Connecting…"};
    case State::Reconnecting:
      return {PauseItem::StopStream, "Stop the stream", "Reconnecting…"};
    case State::Live:
      return {PauseItem::StopStream, "Stop the stream", "Live " + pv::clockText(live.liveFor)};
    case State::Idle:
    case State::Failed:
      break;
  }
  // Tested before the failure message: without a key the row leads to the Livestream sheet, not to
  // another start.
  if (!live.hasKey) return {PauseItem::StreamKey, streamingService, "Add a stream key"};
  // A failure without a message falls through to the ordinary row with service and quality.
  if (live.state == State::Failed && !live.message.empty())
    return {PauseItem::GoLive, "Go live", live.message};
  return {PauseItem::GoLive, "Go live", joinDots({streamingService, live.fullHd ? "1080p" : "720p"})};
}

ButtonStyle styleOf(PauseItem item) {
  if (item == PauseItem::Resume) return ButtonStyle::Primary;
  return item == PauseItem::Finish || item == PauseItem::Quit ? ButtonStyle::Secondary : ButtonStyle::Row;
}

// There is no default case, so a compiler that checks switches over enums can point out an item
// without an action.
void press(Ui& ui, const UiFrame& frame, PauseItem item) {
  switch (item) {
    case PauseItem::Resume:
      return ui.closeSheets();
    case PauseItem::Finish:
      // Stacked on the menu, so that leaveEndRide can pop back to it. Without a summary an empty
      // one decides which sheet comes.
      ui.stackSheet(sheetAtFinish(frame.rideSummary ? *frame.rideSummary : RideSummary{}));
      return ui.post(Action::Finish);
    case PauseItem::Sensors:
      ui.post(Action::FindSensors);
      return ui.openSheet(Sheet::Sensors);
    case PauseItem::Camera:
      return ui.post(Action::NextCamera);
    case PauseItem::Units:
      return ui.post(Action::Units);
    case PauseItem::Light:
      return ui.post({.kind = Action::RideCommand, .text = "ride-light"});
    case PauseItem::Others:
      return ui.post(Action::RideWithOthers);
    case PauseItem::FullScreen:
      return ui.post(Action::FullScreen);
    case PauseItem::StreamKey:
      return ui.openSheet(Sheet::Livestream);
    case PauseItem::GoLive:
      return ui.post({.kind = Action::Stream, .text = "go"});
    case PauseItem::StopStream:
      return ui.post({.kind = Action::Stream, .text = "stop"});
    case PauseItem::Settings:
      return ui.openSheet(Sheet::Settings);
    case PauseItem::Shortcuts:
      return ui.openSheet(Sheet::Shortcuts);
    case PauseItem::Report:
      return ui.openSheet(Sheet::ReportProblem);
    case PauseItem::Quit:
      return ui.post(Action::Quit);
  }
}

// Draws first and acts last: the pressed row is remembered and carried out once the whole menu is
// drawn.
void pauseMenu(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  constexpr float head = 130, foot = 70, pitch = 66;  // units
  const float s = impl.scale;
  const std::vector<PauseRow> rows = pauseRows(ui, frame);
  const auto count = static_cast<float>(rows.size());
  // Asks for the height of all rows at full pitch: 10 rows take 10 × 66 + 130 + 70 = 860 units.
  const Dialog dialog = dialogFrame(impl, "Paused", 560, count * pitch + head + foot,
                                    {.inset = 32, .titleSize = 36, .centred = true});
  const UiRect& panel = dialog.panel;
  const float middle = panel.x + panel.w / 2;
  if (frame.ride) {
    const std::string progress = pv::distanceText(shownNumber(frame.ride->road.distance), frame.imperial, 1) +
                                 " of " +
                                 pv::distanceText(shownNumber(frame.ride->road.length), frame.imperial, 1);
    impl.label(progress, middle, panel.y + 82 * s, {.size = 19 * s, .maxWidth = dialog.content.w},
               secondaryText, Align::Centre);
  }

  // The pitch is worked out from the panel as it was laid out, in units, and scaled here.
  const float step = sheetRowPitch(impl, panel, pitch, head + foot, count) * s;
  // A button takes 56/66 of the pitch: 56 units with 10 between at full pitch, 28 with 5 at half
  // of it.
  UiRect rect{dialog.content.x, panel.y + head * s, dialog.content.w, step * 56 / pitch};
  const PauseRow* pressed = nullptr;
  for (const PauseRow& row : rows) {
    if (impl.button(row.label, rect, styleOf(row.item), {.detail = row.detail})) pressed = &row;
    rect.y += step;
  }
  impl.label("Space or Esc resumes", middle, rect.y + 10 * s, {.size = 15 * s}, faded(ink, 0.5f),
             Align::Centre);
  if (pressed) press(ui, frame, pressed->item);
}

// --- ending a ride ---

std::string afterEnding(const UiFrame& frame) {
  // The note about the finish goes first. After that, a session that saves rides can only have
  // found this one too short, because sheetAtFinish sends races, rides that can be saved and rides
  // with a reason to the other sheet.
  const RideSummary* summary = frame.rideSummary;
  if (summary && !summary->finishNote.empty()) return summary->finishNote;
  if (summary && summary->savingEnabled) return tooShortText(frame.imperial);
  return "You go back to the roads. Rides are not saved in this build yet.";
}

void endRideSheet(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const std::string body = afterEnding(frame);
  // No stands for the cancel button, which here is "End ride" and has the focus. Captions, focus
  // and the two tests below belong together: swapping one alone would end a ride that should go
  // on.
  const Answer answer = confirm(impl, {.title = "End this ride?",
                                       .body = body,
                                       .action = "Keep riding",
                                       .cancel = "End ride",
                                       .focused = Answer::No});
  if (answer == Answer::No) ui.post(Action::EndRide);
  if (answer == Answer::Yes) ui.closeSheets();
}

void discardRideSheet(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const RideSummary* summary = frame.rideSummary;
  const std::string body = summary ? pv::distanceText(shownNumber(summary->distance), frame.imperial, 2) +
                                         " and " + pv::clockText(shownNumber(summary->movingTime)) +
                                         " will not be saved. This cannot be undone."
                                   : afterEnding(frame);
  // "Cancel" is the bright one and has the focus: a ride is thrown away on purpose only.
  const Answer answer = confirm(impl, {.title = "Discard this ride?",
                                       .body = body,
                                       .action = "Cancel",
                                       .cancel = "Discard",
                                       .focused = Answer::Yes});
  if (answer == Answer::No) ui.post(Action::DiscardRide);
  // Goes back one sheet, to the summary that stacked this question, whereas Yes in endRideSheet
  // closes the sheets altogether.
  if (answer == Answer::Yes) ui.popSheet();
}

void leaveEndRide(Ui& ui, Ui::Impl&) {
  // Alone, the question has nothing to go back to and closes; over the pause menu it pops back to
  // the menu.
  ui.sheets.size() == 1 ? ui.closeSheets() : ui.popSheet();
}

bool spaceResumes(Ui& ui, Ui::Impl&, const KeyPress& press) {
  if (press.key != platform::keySpace) return false;
  // Repeats from a held key still return true but leave nothing, so one long press counts once.
  if (!press.repeat) ui.leaveSheet();
  return true;
}

}  // namespace

std::vector<PauseRow> pauseRows(const Ui& ui, const UiFrame& frame) {
  std::vector<PauseRow> rows{{PauseItem::Resume, "Resume ride", ""}, {PauseItem::Finish, "Finish ride", ""}};
  // Arguments are worked out before the call, even when "there" is false. So details read through
  // a pointer test it themselves, and the sensor and stream rows stand behind an if of their own.
  const auto add = [&](bool there, PauseItem item, std::string label, std::string detail) {
    if (there) rows.push_back({item, std::move(label), std::move(detail)});
  };
  const RideHud* ride = frame.ride;
  if (frame.sensors)
    add(true, PauseItem::Sensors, "Trainer and sensors", std::string(frame.sensors->connected));
  add(true, PauseItem::Camera, "Camera", ride ? ride->cameraLabel : "");
  add(true, PauseItem::Units, "Units", frame.imperial ? "Imperial" : "Metric");
  add(frame.sky && frame.sky->changeable, PauseItem::Light, "Time of day", frame.sky ? frame.sky->label : "");
  add(ride && ride->room.offered, PauseItem::Others, "Ride with others",
      ride && ride->room.on ? "On" : "Off");
  add(true, PauseItem::FullScreen, "Fullscreen", frame.fullscreen ? "On" : "Off");
  // Without a key the row may lead to the Livestream sheet, so that sheet has to exist. With a key
  // the rows post actions and need no sheet.
  if (frame.live && (frame.live->hasKey || ui.hasSheet(Sheet::Livestream)))
    rows.push_back(streamRow(*frame.live));
  add(frame.history && ui.hasSheet(Sheet::Settings), PauseItem::Settings, "Settings",
      "Units, camera, diagnostics");
  add(true, PauseItem::Shortcuts, "Keyboard shortcuts", "F1");
  add(ui.hasSheet(Sheet::ReportProblem), PauseItem::Report, "Report a problem",
      "A note, sent with this session");
  add(true, PauseItem::Quit, "Quit Pelvantir", "");
  return rows;
}

// RideComplete takes just the rides for which rideEnd gives Save, RollOut or NotLogged; TooShort
// and NeverSaved get the plain question. A change to the conditions in one function has to be
// matched in the other.
Sheet sheetAtFinish(const RideSummary& summary) {
  return summary.race || summary.canSave || !summary.notLoggedReason.empty() ? Sheet::RideComplete
                                                                             : Sheet::EndRide;
}

// 220 yards are about 201 m: both texts name the limit in round numbers and do not set it.
std::string tooShortText(bool imperial) {
  return std::string("A ride shorter than ") + (imperial ? "220 yards" : "200 m") + " is not saved.";
}

ScreenFamily pauseSheets() {
  return {.sheets = {{.number = Sheet::Pause,
                      .draw = pauseMenu,
                      .keys = spaceResumes,
                      .leave = leaveAllSheets,
                      .noticesBeside = true},
                     {.number = Sheet::EndRide, .draw = endRideSheet, .leave = leaveEndRide},
                     {.number = Sheet::DiscardRide, .draw = discardRideSheet}}};
}

}  // namespace pvw
