/*
 * Puts the training log together for the screen registry: one page, which hands its drawing to one
 * of three tabs, and three sheets. They share the TrainUi state, where the open tab, the list's
 * position and the id of the selected ride live between frames. selectedRide turns that id into a
 * row of the current frame.
 */
#include "history/screens/training_log.h"

#include <algorithm>
#include <array>

#include "history/history.h"
#include "ui/registry.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "workouts/train_ui.h"

namespace pvw {
namespace {

// logTab is the index into this array and isn't checked, so its values and this order must change
// together.
constexpr std::array<DrawScreen, 3> tabs = {drawCalendarTab, drawFitnessTab, drawRidesTab};

void drawTrainingLog(Ui& ui, Ui::Impl& impl, UiFrame& frame) {
  tabs[static_cast<std::size_t>(impl.state<TrainUi>().logTab)](ui, impl, frame);
}

void refreshAccount(Ui& ui, std::string_view) {
  ui.post(Action::RefreshAccount);
}

// Who comes back from a ride finds it at the top of the list.
void beginAtTopAfterRide(Ui& ui, Ui::Impl& impl, UiFrame&) {
  // The whole list state is replaced, so whatever else it held goes back to its defaults as well.
  if (ui.page == Page::Ride) impl.state<TrainUi>().list = {.jump = true};
}

}  // namespace

// The row belongs to this frame's history: keep the id from one frame to the next, not the
// pointer.
const RideRow* selectedRide(Ui::Impl& impl, const UiFrame& frame) {
  const std::vector<RideRow>& rides = frame.history->log.rideRows;
  const auto found = std::ranges::find(rides, impl.state<TrainUi>().selectedId, &RideRow::id);
  return found == rides.end() ? nullptr : &*found;
}

// For a list that the caller has found empty. Loading is asked about first, so an unfinished fetch
// isn't reported as a failure or as a log without rides.
std::string insteadOfRides(const RideLog& log, const char* whenThereAreSome) {
  if (log.cloudRidesLoading) return "Loading…";
  if (log.cloudRidesMissing) return "Your account’s rides can’t be read now.";
  return std::string("No rides yet. ") + whenThereAreSome;
}

ScreenFamily trainingLogScreens() {
  return {.pages = {{.number = Page::TrainingLog,
                     .draw = drawTrainingLog,
                     .shownWhen = trainingLoaded,
                     .otherwise = Otherwise::Leave,
                     .leave = leaveTraining,
                     .tab = Page::TrainingLog,
                     .tabText = "Train",
                     .tabPlace = 2,
                     .hasFirst = true,
                     .opened = refreshAccount}},
          .sheets = {{.number = Sheet::RideDetail, .draw = drawRideDetail, .shownWhen = trainingLoaded},
                     {.number = Sheet::RemoveRide, .draw = drawRemoveRide, .shownWhen = trainingLoaded},
                     {.number = Sheet::ImportHistory,
                      .draw = drawImportHistory,
                      .shownWhen = trainingLoaded,
                      .leave = leaveImportHistory}},
          .steps = {beginAtTopAfterRide}};
}

}  // namespace pvw
