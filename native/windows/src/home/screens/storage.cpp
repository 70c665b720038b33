
/*
 * Lists the worlds on this PC, seven to a page, and asks before one or all of them are removed.
 * The two sheets work through one StorageSheet: a press in the list writes down what is meant and
 * opens the question, which reads it back and posts a command. Nothing is deleted here; a later
 * frame's StorageView shows what is left. A world in use gets no button and is left out of the sum
 * for removing all, and while the view is busy no removal can be started.
 */
#include <algorithm>
#include <utility>

#include "pv/base/text.h"
#include "roads/known_roads.h"
#include "ui/kit/lists.h"
#include "ui/kit/sheets.h"
#include "ui/kit/texts.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "worlds/storage_view.h"

// Which worlds are kept on this PC, and making room.
namespace pvw {
namespace {

// What the rider is about to remove, and where in the list they are.
struct StorageSheet {
  int page = 0;
  std::string id = {}, title = {};  // of one world
  std::int64_t bytes = 0;
  bool all = false;             // every world that is not being ridden
  std::uint32_t lastFrame = 0;  // when the list was drawn
};

// The command travels in text and the world's id in text2, which stays empty for commands that
// aren't about one world.
void post(Ui& ui, const char* command, const std::string& id = {}) {
  ui.post({.kind = Action::Storage, .text = command, .text2 = id});
}

// Counts in steps of 1024: 5242880 bytes read "5.0 MB", 52428800 read "50 MB" and 1610612736 read
// "1.5 GB". The decimal goes from 10 MB on and returns with the gigabytes.
std::string sizeText(std::int64_t bytes) {
  const double megabytes = static_cast<double>(bytes) / 1048576;
  if (megabytes >= 1024) return pv::formatString("%.1f GB", megabytes / 1024);
  return pv::formatString(megabytes >= 10 ? "%.0f MB" : "%.1f MB", megabytes);
}

// Being ridden goes before being incomplete, so a world that is both reads "riding now".
std::string rowDetail(const StoredWorld& world) {
  const std::string state = world.inUse ? "riding now" : world.complete ? "" : "partly downloaded";
  return joinDots({sizeText(world.bytes), state}, "  ·  ");
}

// True: another sheet lies on top.
bool drawWorld(Ui& ui, Ui::Impl& impl, const UiFrame& frame, const StoredWorld& world, const UiRect& row) {
  const StorageView& view = *frame.storage;
  const std::string title = frame.knownRoads->titleOf(world.id, world.name);
  const float s = impl.scale;
  const UiRect side{row.x + row.w - 150 * s, row.y, 150 * s, row.h};
  // Shows the world and does nothing when pressed, so its answer is dropped and the focus passes
  // it by. The 162 units are the side button's 150 and a gap of 12.
  impl.button(title, {row.x, row.y, row.w - 162 * s, row.h}, ButtonStyle::Row,
              {.detail = rowDetail(world), .focusable = false});
  if (world.inUse || view.busy) {
    impl.drawMiddle(impl.text(world.inUse ? "In use" : "…", {.size = 15 * s}), side.x + side.w / 2,
                    side.y + side.h / 2, faded(ink, 0.5f), Align::Centre);
    return false;
  }
  if (!impl.button("Remove", side, ButtonStyle::Secondary)) return false;
  StorageSheet& sheet = impl.state<StorageSheet>();
  // Fields that aren't named fall back to their defaults. all is false again, whatever was asked
  // before, and lastFrame is 0, so the list asks for a refresh when it is next drawn. Only the
  // page is carried over.
  sheet = {.page = sheet.page, .id = world.id, .title = title, .bytes = world.bytes};
  ui.openSheet(Sheet::StorageRemove);
  return true;
}

void drawPages(Ui::Impl& impl, StorageSheet& sheet, int pages, float x, float y, float width) {
  const float s = impl.scale;
  impl.label(pv::formatString("Page %d of %d", sheet.page + 1, pages), x, y + 12 * s, {.size = 15 * s},
             faded(ink, 0.6f));
  const UiRect next{x + width - 140 * s, y, 140 * s, 44 * s}, previous{next.x - 150 * s, y, next.w, next.h};
  // The turn is applied after both buttons are drawn. Changed at once, "Previous" on the last page
  // would make "Next" appear within the same frame.
  int turn = 0;
  if (sheet.page > 0 && impl.button("Previous", previous, ButtonStyle::Quiet)) turn = -1;
  if (sheet.page + 1 < pages && impl.button("Next", next, ButtonStyle::Quiet)) turn = 1;
  sheet.page += turn;
}

void drawStorage(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  constexpr int worldsOnPage = 7;
  constexpr float head = 222, foot = 98, pitch = 66;  // units
  const StorageView& view = *frame.storage;
  StorageSheet& sheet = impl.state<StorageSheet>();
  // Asks for a fresh list when the sheet wasn't drawn in the frame before. Drawn in 99 and again
  // in 100, 99 + 1 is not below 100 and nothing happens; drawn next in 150, 100 + 1 is, and
  // "refresh" is posted. lastFrame moves on even while busy, so a refresh skipped then isn't made
  // up for in the next frame.
  if (std::exchange(sheet.lastFrame, impl.frameNumber) + 1 < impl.frameNumber && !view.busy)
    post(ui, "refresh");

  const float s = impl.scale;
  const int count = static_cast<int>(view.worlds.size());
  // Rounds up: 14 worlds make 2 pages, 15 make 3. An empty list still has one page, which keeps
  // the index below from turning negative.
  const int pages = std::max((count + worldsOnPage - 1) / worldsOnPage, 1);
  // Removing worlds can take away the page the rider was on, so the last one left is shown
  // instead.
  sheet.page = std::min(sheet.page, pages - 1);
  const int first = sheet.page * worldsOnPage, last = std::min(first + worldsOnPage, count);
  std::int64_t removable = 0;
  // Kept apart from the sum, because a world of 0 bytes can be removed as well.
  bool canRemove = false;
  for (const StoredWorld& world : view.worlds) {
    if (world.inUse) continue;
    canRemove = true;
    removable += world.bytes;
  }
  // These 56 and 64 units are the page buttons and the button for all, drawn below the rows. The
  // space for the latter stays while busy, so the panel doesn't jump when the button goes.
  const float below = (pages > 1 ? 56.0f : 0) + (canRemove ? 64 : 0);
  // At least one row, to leave room for the sentence about an empty list.
  const auto rows = static_cast<float>(std::max(last - first, 1));
  const Dialog dialog =
      dialogFrame(impl, "Storage", 800, head + foot + pitch * rows + below, {.inset = 32, .titleSize = 32});
  const float x = dialog.content.x, w = dialog.content.w;
  const std::string kept = sizeText(view.totalBytes) + " on this PC  ·  " + plural(count, "world") + " kept";
  impl.label(view.listed ? std::string_view(kept) : "Reading this PC…", x, dialog.panel.y + 84 * s,
             {.size = 18 * s, .weight = 600, .maxWidth = w}, ink);
  const bool told = !view.message.empty();
  impl.paragraph(
      told ? view.message + " A removed world downloads again when you ride it."
           : "A removed world downloads again when you ride it. Your roads, rides, workouts, kit, tiles and "
             "settings are not touched.",
      x, dialog.panel.y + 116 * s, w, 15 * s, told ? secondaryText : faded(ink, 0.6f));
  impl.sectionLabel("DOWNLOADED WORLDS", x + 4 * s, dialog.panel.y + 202 * s, faded(ink, 0.62f));

  const float step = sheetRowPitch(impl, dialog.panel, pitch, head + foot + below, rows) * s;
  float y = dialog.panel.y + head * s;
  // Before the list has been read, an empty one says nothing about what is on the disk.
  if (view.listed && count == 0)
    impl.label("No worlds are kept on this PC.", x, y + 14 * s, {.size = 16 * s}, faded(ink, 0.6f));
  // Stops as soon as a row has opened the question, so that nothing further down reacts in the
  // same frame.
  for (int i = first; i < last; ++i, y += step)
    if (drawWorld(ui, impl, frame, view.worlds[static_cast<std::size_t>(i)], {x, y, w, step * 58 / pitch}))
      return;
  if (count == 0) y += step;
  if (pages > 1) {
    drawPages(impl, sheet, pages, x, y + 4 * s, w);
    y += 56 * s;
  }
  if (canRemove && !view.busy &&
      impl.button(view.riding ? "Remove all but the one you're riding" : "Remove all downloaded worlds",
                  {x, y + 2 * s, w, 52 * s}, ButtonStyle::Secondary)) {
    sheet = {.page = sheet.page, .bytes = removable, .all = true};
    return ui.openSheet(Sheet::StorageRemove);
  }
  // Forgets the page too, so that the list starts at its first page next time.
  if (closeButton(impl, dialog.panel, "Done", 180, 52, 78)) sheet = {};
}

void drawRemoveWorlds(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  const StorageView& view = *frame.storage;
  const StorageSheet& sheet = impl.state<StorageSheet>();
  // Counted anew on each draw, while the size shown beside it was summed when the button was
  // pressed.
  const auto count = std::ranges::count(view.worlds, false, &StoredWorld::inUse);
  const std::string title = !sheet.all    ? "Remove " + sheet.title + "?"
                            : view.riding ? "Remove every world but the one you're riding?"
                                          : "Remove every downloaded world?";
  const std::string size = sizeText(sheet.bytes);
  const std::string body =
      sheet.all ? plural(count, "world") + ", " + size + ". Each downloads again the next time you ride it."
                : size + ". It downloads again the next time you ride it.";
  const Answer answer = confirm(impl, {.title = title,
                                       .body = body,
                                       .action = "Cancel",
                                       .cancel = "Remove",
                                       .focused = Answer::Yes,
                                       .width = 640});
  if (answer == Answer::None) return;
  // The answers are swapped against the labels: No is the button that reads "Remove". Either
  // answer then closes the question.
  if (answer == Answer::No) sheet.all ? post(ui, "remove-others") : post(ui, "remove", sheet.id);
  ui.popSheet();
}

// Both draws read storage without a null check and the list reads knownRoads too, so they rely on
// this condition.
bool hasStorage(const UiFrame& frame) {
  return frame.storage && frame.knownRoads;
}

}  // namespace

ScreenFamily storageSheets() {
  const auto sheet = [](Sheet number, DrawScreen draw) {
    return SheetRecord{
        .number = number, .draw = draw, .shownWhen = hasStorage, .otherwise = Otherwise::Leave};
  };
  return {.sheets = {sheet(Sheet::Storage, drawStorage), sheet(Sheet::StorageRemove, drawRemoveWorlds)}};
}

}  // namespace pvw
