#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/sample_rider.h"
#include "program/captures/sample_training.h"
#include "program/captures/screens.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "workouts/train_ui.h"

// The rider's log, with rides that nobody has ridden.
namespace pvw {

void showTrainingSamples(App& app) {
  signInSample(app.rider);
  app.services.workouts.installSamples(app.options.captureScreen);
  app.services.history.installSamples(app.options.captureScreen);
  app.views.sample = [&app](UiFrame& frame) { showTraining(app, frame); };
}

namespace {

template <LogTab tab>
bool showLog(CaptureRun&, App& app) {
  showTrainingSamples(app);
  app.ui.impl->state<TrainUi>().logTab = tab;
  app.ui.showPage(Page::TrainingLog);
  return true;
}

template <int tab>
bool showRide(CaptureRun& run, App& app) {
  constexpr const char* ride = "sample-2";
  showLog<LogTab::Rides>(run, app);
  app.services.history.openRideDetail(ride);
  app.ui.impl->state<TrainUi>().rideTab = tab;
  showTrainItem(app.ui, Sheet::RideDetail, ride);
  return true;
}

bool showDelete(CaptureRun& run, App& app) {
  showRide<0>(run, app);
  app.ui.openSheet(Sheet::RemoveRide);
  return true;
}

bool showImport(CaptureRun& run, App& app) {
  showLog<LogTab::Rides>(run, app);
  app.ui.openSheet(Sheet::ImportHistory);
  return true;
}

}  // namespace

std::vector<ScreenCapture> trainingCaptures() {
  return {{.name = "history", .sampleData = true, .setUp = showLog<LogTab::Rides>},
          {.name = "training-calendar", .sampleData = true, .setUp = showLog<LogTab::Calendar>},
          {.name = "training-fitness", .sampleData = true, .setUp = showLog<LogTab::Fitness>},
          {.name = "activity", .sampleData = true, .setUp = showRide<0>},
          {.name = "activity-power", .sampleData = true, .setUp = showRide<1>},
          {.name = "activity-heart", .sampleData = true, .setUp = showRide<2>},
          {.name = "confirm-delete-ride", .sampleData = true, .setUp = showDelete},
          {.name = "import-history", .sampleData = true, .setUp = showImport},
          {.name = "import-progress", .sampleData = true, .setUp = showImport},
          {.name = "import-summary", .sampleData = true, .setUp = showImport}};
}

}  // namespace pvw
