/*
 * Draws the sheet that brings old rides into the log, in one of three forms picked by the import's
 * state: choosing files, reading them, or showing what came of it. Nothing is read or removed
 * here. The buttons post command words, and the sheet shows whatever the import view holds when it
 * is next drawn. Its own memory is a single flag, the question before removing rides, which
 * leaveImportHistory clears. The dialogs place their texts with a Column, whose y moves down with
 * each one.
 */
#include <algorithm>
#include <cmath>

#include "history/history.h"
#include "history/screens/training_log.h"
#include "pv/base/format.h"
#include "pv/base/text.h"
#include "rider/rider_view.h"
#include "ui/kit/figures.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

// Kept between frames, since the question is asked in one and answered in a later one.
struct ImportSheet {
  bool confirmsRemoval = false;
};

// Posts the word and returns; the effect shows later through the import view.
void command(Ui& ui, const char* word) {
  ui.post({.kind = Action::Workout, .text = word});
}

// Rounds kilobytes down, so a size just below a megabyte reads "1023 kB" and not "1024 kB".
// Anything above zero shows at least 1: 500 bytes give "1 kB", 2500 give "2 kB", and none "0 kB".
std::string sizeText(double bytes) {
  constexpr double kilobyte = 1024, megabyte = 1024 * 1024;
  if (bytes >= megabyte) return pv::formatNumber("%.1f MB", bytes / megabyte);
  return wholeText(bytes > 0 ? std::max(std::floor(bytes / kilobyte), 1.0) : 0) + " kB";
}

// Rounds to whole seconds before splitting, so the seconds do not reach 60: 59.6 gives "1 min 0 s"
// and 125.4 gives "2 min 5 s". The shortest span is 1 s.
std::string spanText(double seconds) {
  const long whole = std::max(std::lround(seconds), 1L);
  return whole < 60 ? pv::formatString("%ld s", whole)
                    : pv::formatString("%ld min %ld s", whole / 60, whole % 60);
}

std::string ridesText(std::int32_t count) {
  return plural(count, "ride", "rides");
}

// Texts one below the other.
struct Column {
  Ui::Impl& impl;
  // In pixels. y is where the next text goes, and callers also move it themselves for what they
  // draw between texts.
  float x, y, width;

  // size and gap are units of scale, while the paragraph's returned height is added as it is. A
  // text that wraps therefore pushes the following ones down by itself.
  void text(std::string_view words, float size, Colour colour, float gap) {
    y += impl.paragraph(words, x, y, width, size * impl.scale, colour) + gap * impl.scale;
  }
  // Moves on by a fixed 24, so a heading has room for one line.
  void heading(std::string_view words) {
    impl.sectionLabel(words, x, y + 14 * impl.scale, faded(ink, 0.62f));
    y += 24 * impl.scale;
  }
};

// Gives 0 for the first button, 1 for the second and a negative number without a click; the
// callers rely on these.
int buttons(Ui::Impl& impl, const UiRect& panel, const char* first, ButtonStyle style, const char* second) {
  return footer(impl, panel, {{first, style}, {second}}, {.fromBottom = 84, .height = 54, .inset = 40});
}

// --- nothing runs: what can be chosen ---

void drawKept(Ui& ui, Ui::Impl& impl, const ImportView& import, bool signedIn, ImportSheet& sheet,
              Column& column) {
  const float s = impl.scale, right = column.x + column.width;
  // Without imported rides there is nothing to remove, and the room stays empty.
  if (import.rideCount < 1) return;
  // Removal takes two clicks. The first sets the flag, and the question takes the place of this
  // line when the sheet is next drawn.
  if (!sheet.confirmsRemoval) {
    const UiRect button{right - 280 * s, column.y, 280 * s, 42 * s};
    // The text may take the width less 296: the button's 280 and a gap of 16.
    impl.drawMiddle(impl.text("Already imported: " + ridesText(import.rideCount) + " · " +
                                  sizeText(import.bytesOnDisk) + " on this PC",
                              {.size = 16 * s, .maxWidth = column.width - 296 * s}),
                    column.x, button.y + button.h / 2, ink);
    if (impl.button("Remove all imported rides", button, ButtonStyle::Quiet)) sheet.confirmsRemoval = true;
    return;
  }
  // The two answers take 308 from the right edge, 146 and 152 with 10 between them, which leaves
  // 12 between them and the text.
  const float room = column.width - 320 * s;
  impl.paragraph(
      (signedIn
           ? "They leave your training log on this PC and in your account. Rides Pelvantir saved and rides "
             "from "
           : "They leave this PC, but for those that wait for a rider's account. What is in an account stays "
             "there. Rides Pelvantir saved and rides from ") +
          std::string(trainingLogName) + " are not touched.",
      column.x, column.y, room, 14 * s, accent);
  // First in the order of the keys, so that a second Enter removes nothing.
  if (impl.button("Keep them", {right - 146 * s, column.y, 146 * s, 42 * s}, ButtonStyle::Quiet))
    sheet.confirmsRemoval = false;
  // The flag is cleared along with the command, so the question does not stay up while the removal
  // is under way.
  if (impl.button("Remove them", {right - 308 * s, column.y, 152 * s, 42 * s}, ButtonStyle::Quiet)) {
    command(ui, "import-remove-all");
    sheet.confirmsRemoval = false;
  }
}

// The footer is drawn before drawKept, so its buttons come ahead of the removal in the order of
// the keys. Its click is acted on at the end, once everything is drawn.
void drawChoosing(Ui& ui, Ui::Impl& impl, const ImportView& import, bool signedIn, ImportSheet& sheet) {
  const Dialog dialog = dialogFrame(impl, "Import ride history", 900, 700, {.inset = 40, .titleSize = 30});
  const Colour quiet = faded(ink, 0.65f);
  Column column{impl, dialog.content.x, dialog.content.y, dialog.content.w};
  column.text(
      "Bring in the rides you already have, with their power, heart rate and climbing, so your fitness here "
      "starts from your real history.",
      18, faded(ink, 0.85f), 16);
  column.heading("WHAT YOU CAN CHOOSE");
  constexpr std::pair<const char*, const char*> sources[] = {
      {"Strava",
       "The .zip from Settings → My Account → Download or Delete Your Account → Request Your Archive. Strava "
       "e-mails it to you."},
      {"Garmin", "The .zip from Garmin → Account → Export Your Data."},
      {"Any ride files",
       ".fit, .fit.gz, .gpx or .tcx from a bike computer, a watch or another app. Choose as many as you "
       "like, or drop .zip / .fit / .tcx files on this window."}};
  for (const auto& [name, what] : sources) {
    impl.label(name, column.x, column.y, {.size = 17 * impl.scale, .weight = 600}, ink);
    column.y += 24 * impl.scale;
    column.text(what, 15, quiet, 10);
  }
  column.text(
      "Only rides are imported (outdoor, virtual, e-bike, gravel, mountain bike); runs, swims and the rest "
      "are left out and counted. A ride that is already in your log is not added twice. A large export is "
      "read a ride at a time: leave Pelvantir open while it works.",
      14, quiet, 10);
  column.text(
      "Kept on this PC and, when you are signed in, in your Pelvantir account: your other devices show them "
      "too.",
      15, secondaryText, 10);
  // Takes no room when empty, so the kept rides move up.
  if (!import.message.empty()) column.text(import.message, 15, accent, 8);
  const int clicked = buttons(impl, dialog.panel, "Choose files…", ButtonStyle::Primary, "Close");
  drawKept(ui, impl, import, signedIn, sheet, column);
  if (clicked == 0) command(ui, "import-choose");
  // Closing posts no command.
  if (clicked == 1) ui.leaveSheet();
}

// --- reading ---

void drawReading(Ui& ui, Ui::Impl& impl, const ImportView& import) {
  const float s = impl.scale;
  const Dialog dialog = dialogFrame(impl, "Import ride history", 900, 560, {.inset = 40, .titleSize = 30});
  const UiRect& content = dialog.content;
  Column column{impl, content.x, content.y, content.w};
  impl.label("Reading your rides", column.x, column.y, {.size = 22 * s, .weight = 600}, ink);
  column.y += 46 * s;
  // The total is 0 until the files are counted, and the bar stays empty instead of dividing by it.
  // The cast keeps the fraction: 3 of 12 files give 0.25, where whole numbers would give 0.
  progressBar(impl, {column.x, column.y, column.width, 10 * s},
              import.filesTotal > 0 ? static_cast<double>(import.filesDone) / import.filesTotal : 0);
  column.y += 30 * s;
  const UiRect box{column.x, column.y, column.width, 110 * s};
  impl.fillRoundRect(box, 12 * s, listRowColour);
  // Follows the same test as the bar, so "0 of 0" is not shown.
  const std::string files = import.filesTotal > 0 ? pv::groupThousands(import.filesDone) + " of " +
                                                        pv::groupThousands(import.filesTotal)
                                                  : "Opening…";
  figure(impl, files, "FILES", {box.x, box.y, box.w / 2, box.h}, {.box = false});
  figure(impl, pv::groupThousands(import.ridesSoFar), "RIDES SO FAR",
         {box.x + box.w / 2, box.y, box.w / 2, box.h}, {.box = false, .colour = accent});
  // The box's height of 110 and a gap of 18.
  column.y += 128 * s;
  // Held to the column's width, and the step below is fixed, so a long file name does not move the
  // text under it.
  impl.label(import.file, column.x, column.y, {.size = 14 * s, .maxWidth = column.width}, faded(ink, 0.65f));
  column.y += 34 * s;
  column.text("Leave Pelvantir open. What has been read is kept if you cancel.", 15, faded(ink, 0.65f), 0);
  const int clicked = buttons(impl, dialog.panel, "Cancel", ButtonStyle::Secondary, "Hide");
  // Cancelling leaves the sheet open, and the result appears in it once the state is Done.
  if (clicked == 0) command(ui, "import-cancel");
  // Hiding posts nothing, so the reading is not told to stop.
  if (clicked == 1) ui.leaveSheet();
}

// --- what it brought ---

void drawCounts(Ui::Impl& impl, const ImportView& import, const UiRect& box) {
  // One entry for each quarter of the box: the division by 4 below has to follow when an entry is
  // added or taken away.
  const struct {
    const char* name;
    std::int32_t count;
    Colour colour;
  } counts[] = {{"IMPORTED", import.imported, accent},
                {"ALREADY IN YOUR LOG", import.alreadyInLog, ink},
                {"LEFT OUT", import.leftOutTotal, ink},
                {"COULD NOT BE READ", import.failureCount, import.failureCount > 0 ? accent : ink}};
  impl.fillRoundRect(box, 12 * impl.scale, listRowColour);
  UiRect part{box.x, box.y, box.w / 4, box.h};
  for (const auto& count : counts) {
    figure(impl, pv::groupThousands(count.count), count.name, part, {.box = false, .colour = count.colour});
    part.x += part.w;
  }
}

// Lists at most the first eight reasons in the order given, each with its count at the right edge.
void drawLeftOut(Ui::Impl& impl, const ImportView& import, Column& column) {
  constexpr std::size_t most = 8;
  column.heading("LEFT OUT");
  for (std::size_t i = 0; i < std::min(import.leftOutReasons.size(), most); ++i) {
    const auto& [reason, count] = import.leftOutReasons[i];
    // The place of the line is noted first, because the reason may wrap and move y, and the count
    // belongs beside its first line.
    const float top = column.y, room = column.width;
    // Narrowed by 70 so that the reason does not run into its count, then set back before the next
    // one.
    column.width = room - 70 * impl.scale;
    column.text(reason, 15, ink, 4);
    column.width = room;
    impl.label(pv::groupThousands(count), column.x + room, top, {.size = 15 * impl.scale}, faded(ink, 0.65f),
               Align::Right);
  }
}

// Lists up to five files with their reasons. The closing line counts from failureCount: 12
// failures give five entries and "and 7 more".
void drawUnreadable(Ui::Impl& impl, const ImportView& import, Column& column) {
  constexpr std::size_t most = 5;
  const float s = impl.scale;
  column.heading("COULD NOT BE READ");
  for (std::size_t i = 0; i < std::min(import.failures.size(), most); ++i) {
    const auto& [file, reason] = import.failures[i];
    // The file name stays within one line, as the step after it is fixed; the reason below it may
    // wrap.
    impl.label(file, column.x, column.y, {.size = 14 * s, .weight = 600, .maxWidth = column.width}, ink);
    column.y += 20 * s;
    column.text(reason, 14, faded(ink, 0.65f), 6);
  }
  if (import.failureCount > static_cast<std::int32_t>(most))
    column.text("and " + pv::groupThousands(import.failureCount - static_cast<std::int32_t>(most)) + " more",
                14, faded(ink, 0.65f), 0);
}

void drawOutcome(Ui& ui, Ui::Impl& impl, const ImportView& import) {
  const float s = impl.scale;
  const Dialog dialog = dialogFrame(impl, "Import ride history", 900, 860, {.inset = 40, .titleSize = 30});
  const UiRect& content = dialog.content;
  const Colour quiet = faded(ink, 0.65f);
  Column column{impl, content.x, content.y, content.w};
  // The order matters: a cancelled import says so even when rides came in, and failures are named
  // in the heading's choice only if nothing was imported.
  impl.label(import.cancelled          ? "Cancelled"
             : import.imported > 0     ? "Your rides are in"
             : import.failureCount > 0 ? "Nothing was imported"
                                       : "Nothing new to import",
             column.x, column.y, {.size = 22 * s, .weight = 600}, ink);
  column.y += 42 * s;
  drawCounts(impl, import, {column.x, column.y, column.width, 110 * s});
  // The box's 110 and a gap of 14.
  column.y += 124 * s;
  column.text(plural(import.filesRead, "file", "files") + " read in " + spanText(import.seconds) +
                  (import.cancelled ? ", then cancelled: the rides read so far are kept." : "."),
              15, quiet, 16);

  // Two halves with 40 between them.
  const float half = (column.width - 40 * s) / 2;
  Column left{impl, column.x, column.y, half}, right{impl, column.x + half + 40 * s, column.y, half};
  if (import.leftOutTotal > 0) drawLeftOut(impl, import, left);
  // Takes the left half when nothing was left out, so that a single list does not stand alone at
  // the right.
  if (import.failureCount > 0) drawUnreadable(impl, import, import.leftOutTotal > 0 ? right : left);
  // Goes on below the longer list. A half that was not used still has its starting y and does not
  // count.
  column.y = std::max(left.y, right.y) + 6 * s;
  for (const std::string& note : import.notes) column.text(note, 14, quiet, 4);

  // If the list still has 0 rides and 37 were just imported, this says 37.
  const std::int32_t rides =
      std::max(import.rideCount, import.imported);  // the log's list comes a little later
  // Placed from the panel's bottom instead of the column, so it keeps its distance to the buttons
  // however long the lists are.
  impl.label("Kept on this PC (" + sizeText(import.bytesOnDisk) + " for " + ridesText(rides) +
                 ") and sent to your account when you are signed in.",
             column.x, dialog.panel.y + dialog.panel.h - 124 * s, {.size = 15 * s, .maxWidth = column.width},
             secondaryText);
  const int clicked = buttons(impl, dialog.panel, import.imported > 0 ? "See my training" : "Done",
                              ButtonStyle::Primary, "Import more files");
  // Both buttons post the reset, but the first also leaves the sheet; the second keeps it open for
  // choosing again.
  if (clicked >= 0) command(ui, "import-reset");
  if (clicked == 0) ui.leaveSheet();
}

}  // namespace

// Clears the question together with leaving, so the sheet does not open with the removal half
// confirmed.
void leaveImportHistory(Ui& ui, Ui::Impl& impl) {
  impl.state<ImportSheet>() = {};
  ui.popSheet();
}

// Draws one dialog for each state, chosen anew every time. The flag for the removal goes to the
// choosing form alone, as the others offer no removal.
void drawImportHistory(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const History& history = *frame.history;
  switch (history.importView.state) {
    case ImportState::Idle:
      drawChoosing(ui, impl, history.importView, frame.rider->signedIn, impl.state<ImportSheet>());
      break;
    case ImportState::Running:
      drawReading(ui, impl, history.importView);
      break;
    case ImportState::Done:
      drawOutcome(ui, impl, history.importView);
      break;
  }
  // Comes after the dialog so that it lies above it, and is left out when another sheet is on top.
  if (history.sampleMode && ui.topSheet() == Sheet::ImportHistory) impl.sampleBanner();
}

}  // namespace pvw
