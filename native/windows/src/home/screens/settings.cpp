/*
 * Turns the rider's settings into a list of rows and a press on a row into what that row carries:
 * actions to post, a sheet to open, or both. The rows are built anew on each draw from the frame,
 * and each switch holds the value that comes after the one shown. A new value therefore shows only
 * when a later frame brings it. The panel's height is counted from the same rows before they are
 * drawn, so what is counted and what is drawn have to agree.
 */
#include <algorithm>
#include <string>
#include <vector>

#include "history/history.h"
#include "live/live_view.h"
#include "rider/rider_settings.h"
#include "rider/rider_view.h"
#include "social/social_state.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

// The rider's preferences in one list. Their owner keeps them; a row posts the next value.
namespace pvw {
namespace {

// label is a view and has to point at text that outlives the row, as the literals here do. detail
// is owned, because some of it is put together per draw.
struct SettingRow {
  std::string_view label;
  std::string detail;
  std::vector<UiAction> actions;
  Sheet opens = Sheet::None;
  // The PRIVACY heading is drawn once, above the first row with this set. Nothing ends the
  // section, so a later row stands under it too, as the diagnostics row does.
  bool privacy = false;
};

// index carries the new value itself: a camera number, a percentage, or 0 and 1 for a switch.
UiAction change(Action kind, std::int32_t index) {
  return {.kind = kind, .index = index};
}

// A press goes round in a ring: 3rd person, far, 1st person, and 3rd person again. A text that is
// neither "far" nor "first" counts as 3rd person.
SettingRow cameraRow(const std::string& camera) {
  constexpr std::int32_t third = 0, far = 1, first = 2;
  if (camera == "far") return {"Camera when a ride starts", "Far", {change(Action::CameraSetting, first)}};
  if (camera == "first")
    return {"Camera when a ride starts", "1st person", {change(Action::CameraSetting, third)}};
  return {"Camera when a ride starts", "3rd person", {change(Action::CameraSetting, far)}};
}

// Each press takes 25 off: 100, 75, 50, 25. From 25 or less it goes back to 100.
SettingRow difficultyRow(std::int32_t percent) {
  const std::string detail = std::to_string(percent) + " %" + (percent == 100 ? " (the real slope)" : "");
  return {
      "Trainer difficulty", detail, {change(Action::TrainerDifficulty, percent > 25 ? percent - 25 : 100)}};
}

std::vector<SettingRow> settingRows(const Ui& ui, const UiFrame& frame) {
  const RiderSettings& settings = frame.rider->settings;
  const bool average = settings.powerAverage3s, imperial = frame.imperial;
  std::vector<SettingRow> rows = {{"Units",
                                   imperial ? "Imperial (mi, ft, lb)" : "Metric (km, m, kg)",
                                   {change(Action::UnitsSetting, !imperial)}},
                                  cameraRow(settings.camera),
                                  {"Power from a trainer or meter",
                                   average ? "3 s average" : "Instant",
                                   {change(Action::PowerSmoothing, !average)}},
                                  difficultyRow(settings.trainerDifficulty)};
  // A row needs both its data and a registered sheet, or a press would open a sheet that nobody
  // draws.
  const auto open = [&](bool there, Sheet sheet, std::string_view label, const std::string& detail) {
    if (there && ui.hasSheet(sheet))
      rows.push_back({.label = label, .detail = detail, .actions = {}, .opens = sheet});
  };
  open(frame.rideScreen, Sheet::RideScreenSettings, "What the ride screen shows", "Choose");
  open(true, Sheet::KitStudio, "Kit studio", "Colours, hair, face, skin");
  open(frame.storage, Sheet::Storage, "Storage", "Downloaded worlds");
  // The detail is built before open looks at its first argument, so live has to be tested for null
  // here as well.
  open(frame.live, Sheet::Livestream, "Livestream",
       std::string(streamingService) + (frame.live && frame.live->hasKey ? " · key saved" : " stream key"));
  if (frame.community && frame.community->available) {
    // This row does both: it posts "blocks" first and then opens the sheet.
    if (ui.hasSheet(Sheet::BlockedRiders))
      rows.push_back({"Blocked riders",
                      "Riders you blocked",
                      {{.kind = Action::Moderation, .text = "blocks"}},
                      Sheet::BlockedRiders,
                      true});
    if (!frame.community->guidelinesUrl.empty())
      rows.push_back({"Community guidelines",
                      "Opens in your browser",
                      {{.kind = Action::Moderation, .text = "guidelines"}},
                      Sheet::None,
                      true});
  }
  if (frame.history->diagnosticsAvailable)
    rows.push_back({"Send diagnostics",
                    settings.diagnostics ? "On" : "Off",
                    {change(Action::DiagnosticsSetting, !settings.diagnostics)}});
  return rows;
}

void drawSettings(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  constexpr float head = 100, foot = 90, pitch = 66, heading = 30, note = 30;  // units
  const float s = impl.scale;
  const std::vector<SettingRow> rows = settingRows(ui, frame);
  const auto count = static_cast<float>(rows.size());
  const bool privacy = std::ranges::any_of(rows, &SettingRow::privacy);
  const bool signedIn = frame.rider->signedIn, diagnostics = frame.history->diagnosticsAvailable;
  // With all eleven rows, the heading and both notes, the height is 100 + 90 + 90 + 66 × 11 = 1006
  // units. A new line below the list needs its height added here.
  const float extra = (privacy ? heading : 0) + (diagnostics ? note : 0) + (signedIn ? note : 0);
  const Dialog dialog =
      dialogFrame(impl, "Settings", 620, head + foot + extra + pitch * count, {.inset = 32, .titleSize = 32});
  const float x = dialog.content.x, w = dialog.content.w;

  const float step = sheetRowPitch(impl, dialog.panel, pitch, head + foot + extra, count) * s;
  float y = dialog.panel.y + head * s;
  // Points into rows, which stays unchanged until the end of the draw. The press is followed only
  // after the whole panel is drawn.
  const SettingRow* chosen = nullptr;
  bool headed = false;
  for (const SettingRow& row : rows) {
    // The exchange answers false just once, for the first privacy row. Other rows don't reach it,
    // because row.privacy is tested first.
    if (row.privacy && !std::exchange(headed, true)) {
      impl.sectionLabel("PRIVACY", x + 4 * s, y + 16 * s, faded(ink, 0.62f));
      y += heading * s;
    }
    // The button takes 56 of every 66 units of the step, so the gap shrinks with the row when the
    // step does.
    if (impl.button(row.label, {x, y, w, step * 56 / pitch}, ButtonStyle::Row, {.detail = row.detail}))
      chosen = &row;
    y += step;
  }
  const auto line = [&](bool shown, std::string_view text) {
    if (!shown) return;
    impl.label(text, x + 4 * s, y - 2 * s, {.size = 15 * s, .maxWidth = w - 8 * s}, faded(ink, 0.55f));
    y += note * s;
  };
  line(diagnostics, "Frame rate, errors and the steps before them, so a problem can be found.");
  line(signedIn, "Signed in: units are kept in your account too.");
  if (frame.history->sampleMode) impl.sampleBanner();
  // closeButton stands first so that it is drawn in frames without a chosen row too. Done wins
  // over a row pressed in the same frame.
  if (closeButton(impl, dialog.panel, "Done", 180, 52, 72) || !chosen) return;
  for (const UiAction& action : chosen->actions) ui.post(action);
  if (chosen->opens != Sheet::None) ui.openSheet(chosen->opens);
}

}  // namespace

// The draw reads rider and history without a null check, so it relies on this condition.
ScreenFamily settingsSheet() {
  return {.sheets = {{.number = Sheet::Settings,
                      .draw = drawSettings,
                      .shownWhen = trainingLoaded,
                      .otherwise = Otherwise::Leave}}};
}

}  // namespace pvw
