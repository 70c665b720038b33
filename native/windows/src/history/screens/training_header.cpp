/*
 * Draws the top of the training pages, from the bar and the account chip to the title, the import
 * button and the tabs, and carries out a change of tab. The tabs span two pages: three are views
 * of the training log, told apart by logTab in TrainUi, and the fourth is a page of its own.
 * trainingHeader returns true when the caller should do nothing more in this frame.
 */
#include "history/screens/training_header.h"

#include <algorithm>
#include <array>

#include "history/history.h"
#include "pv/base/text.h"
#include "ui/header.h"
#include "ui/kit/choices.h"
#include "ui/kit/figures.h"
#include "ui/navigation.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

struct TabRow {
  std::string_view label;
  Page page;
  // Read only for rows of the training log; the value in the last row has no effect.
  LogTab tab;
};
constexpr std::array<TabRow, 4> tabs = {{{"Calendar", Page::TrainingLog, LogTab::Calendar},
                                         {"Fitness", Page::TrainingLog, LogTab::Fitness},
                                         {"Rides", Page::TrainingLog, LogTab::Rides},
                                         {"Workouts and plans", Page::Train, LogTab::Calendar}}};

void showTab(Ui& ui, Ui::Impl& impl, const TabRow& row) {
  if (row.page == Page::TrainingLog) impl.state<TrainUi>().logTab = row.tab;
  // The tabs share one scroll state, so it is replaced here; otherwise the new tab would open at
  // the old one's position.
  impl.state<TrainUi>().list = {.jump = true};
  impl.resetFocus();
  // Between views of the log the new logTab is enough; only a change of page posts an action and
  // navigates.
  if (ui.page == row.page) return;
  ui.post(row.page == Page::Train ? Action::ClearWorkoutMessage : Action::RefreshAccount);
  go(ui, row.page, Way::Tab);
}

bool drawTabs(Ui& ui, Ui::Impl& impl, float x, float maxWidth) {
  const float s = impl.scale;
  const LogTab logTab = impl.state<TrainUi>().logTab;
  std::array<std::string_view, tabs.size()> labels;
  // Leads from a chip back to its tab, as tabs of absent pages are left out: without the training
  // log, chip 0 is Workouts and plans.
  std::array<const TabRow*, tabs.size()> rows = {};
  std::size_t count = 0;
  int chosen = -1;
  for (const TabRow& row : tabs) {
    if (!ui.hasPage(row.page)) continue;
    if (row.page == ui.page && (row.page == Page::Train || row.tab == logTab))
      chosen = static_cast<int>(count);
    labels[count] = row.label;
    rows[count++] = &row;
  }
  const int clicked =
      chips(impl, x, 96 * s, maxWidth, std::span(labels).first(count), chosen, nullptr, 26, 44);
  if (clicked < 0) return false;
  showTab(ui, impl, *rows[static_cast<std::size_t>(clicked)]);
  return true;
}

std::string importLabel(const ImportView& import) {
  if (import.state != ImportState::Running) return "Import rides…";
  // Until the number of files is known there is no count to show.
  if (import.filesTotal <= 0) return "Importing…";
  return pv::formatString("Importing %d / %d…", import.filesDone, import.filesTotal);
}

}  // namespace

bool trainingHeader(Ui& ui, Ui::Impl& impl, const UiFrame& frame) {
  const float s = impl.scale;
  const History& history = *frame.history;
  const Page page = ui.page;
  topBar(ui, impl, frame);
  accountChip(ui, impl, frame);
  // The bar and the chip above can navigate, which shows as a page other than the one remembered.
  if (ui.page != page || (impl.interactive && !ui.sheets.empty())) return true;

  impl.label("Train", 64 * s, 92 * s, {.size = 40 * s, .weight = 600}, ink);
  float right = impl.width - 64 * s;
  if (page == Page::TrainingLog && ui.hasSheet(Sheet::ImportHistory)) {
    const std::string label = importLabel(history.importView);
    const float w = std::max(impl.text(label, {.size = 17 * s, .weight = 600}).width + 44 * s, 210 * s);
    // The button takes its width and a gap of 16 from the right, and the tabs get the rest. In a
    // window of 1600 at scale 1, a button of 210 leaves them 1076; without it they reach the page
    // margin.
    right -= w;
    if (impl.button(label, {right, 96 * s, w, 46 * s}, ButtonStyle::Quiet)) {
      showTrainItem(ui, Sheet::ImportHistory, "");
      return true;
    }
    right -= 16 * s;
  }
  if (drawTabs(ui, impl, 234 * s, right - 234 * s)) return true;
  if (history.log.analysisBusy)
    impl.label("Analysing your rides…", impl.width - 64 * s, 146 * s, {.size = 14 * s}, faded(ink, 0.55f),
               Align::Right);
  if (history.sampleMode) sampleMark(impl, 64 * s, impl.height - 20 * s);
  return false;
}

}  // namespace pvw
