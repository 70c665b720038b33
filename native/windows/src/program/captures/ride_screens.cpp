/*
 * Sets up the pictures of a ride's screens: the figures over the road, the dialogs on top, and the
 * pages before and after a ride. Most set-ups with invented figures put a SampleRide behind
 * app.views.sample, a callback that points the frame at the sample's data. They do so before the
 * ride or page is brought up, so that its frames can already use it. The templates turn lists of
 * sheets into plain set-up functions, and the table at the end pairs them with names.
 */
#include <memory>

#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/sample_ride.h"
#include "program/captures/screens.h"
#include "program/events/home_actions.h"
#include "ride/screens/ride_screen.h"
#include "ride/screens/unsaved_rides.h"
#include "ui/ui_numbers.h"

// The screens of a ride, over the world of the options.
namespace pvw {
namespace {

bool showHud(CaptureRun& run, App&) {
  return run.overRide();
}

// The figures are hidden before the ride is drawn.
bool showHidden(CaptureRun& run, App& app) {
  hideFigures(app.ui, true);
  return run.overRide();
}

template <Sheet... sheets>
bool showSheets(CaptureRun& run, App& app) {
  if (!run.overRide()) return false;
  (app.ui.openSheet(sheets), ...);
  return true;
}

// With the figures of a ride that nobody has ridden.
enum class Saving { No, Yes };
template <Saving saving, Sheet... sheets>
bool showEnd(CaptureRun& run, App& app) {
  // Shared with the callback below, because the frame gets bare pointers into the sample. It lives
  // for as long as the callback does, well past the end of this function.
  const auto sample = std::make_shared<SampleRide>();
  sample->summary.canSave = sample->summary.savingEnabled = saving == Saving::Yes;
  sample->summary.footerNote = saving == Saving::Yes ? "SAMPLE: saving is not connected in this build." : "";
  app.views.sample = [sample](UiFrame& frame) { frame.rideSummary = &sample->summary; };
  return showSheets<sheets...>(run, app);
}

// The change is a method of SampleRide that is run once, before the sample is shown. A new event
// in a ride needs such a method and a line in the table.
template <void (SampleRide::*change)(), Sheet... sheets>
bool showSample(CaptureRun& run, App& app) {
  const auto sample = std::make_shared<SampleRide>();
  (*sample.*change)();
  app.views.sample = [sample](UiFrame& frame) { sample->show(frame); };
  return showSheets<sheets...>(run, app);
}

// A road that is nowhere: on its way, or with the reason why it won't come.
bool showLoading(App& app, std::string_view failure) {
  const auto sample = std::make_shared<SampleRide>();
  sample->loading.message = failure;
  app.views.sample = [sample](UiFrame& frame) { frame.loading = &sample->loading; };
  app.ui.showPage(Page::Loading);
  return true;
}
bool showBuilding(CaptureRun&, App& app) {
  return showLoading(app, "");
}
bool showLoadFailure(CaptureRun&, App& app) {
  return showLoading(app, "The terrain could not be downloaded. Check your connection and try again.");
}

bool showFirstRide(CaptureRun&, App& app) {
  goToFrontPage(app);
  app.ui.openSheet(Sheet::FirstRide);
  return true;
}

bool showUnsavedRides(CaptureRun&, App& app) {
  goToFrontPage(app);
  askAboutUnsavedRides(app.ui, "2 rides aren't saved. The disk is full.");
  return true;
}

bool showSensors(CaptureRun&, App& app) {
  const auto sample = std::make_shared<SampleRide>();
  app.views.sample = [sample](UiFrame& frame) { frame.sensors = &sample->sensors.sensors.view(); };
  goToFrontPage(app);
  app.ui.openSheet(Sheet::Sensors);
  return true;
}

// Rides first and then leaves, so the front page is reached by the way out of a ride and not
// opened afresh.
bool showHomeAfterRide(CaptureRun& run, App&) {
  if (!run.overRide()) return false;
  run.settle(1);
  return run.leaveRide();
}

// What the figures say of the road.
void describeRide(const App& app, pv::Json& report) {
  const RideHud& hud = app.views.ride.hud;
  report.set("ride", pv::Json::object().set("title", hud.road.title).set("toGo", hud.road.toGo));
}

}  // namespace

// The sheets' names can stand alone in the template arguments because of the using enum above.
// Entries without sampleData show nothing from a SampleRide.
std::vector<ScreenCapture> rideCaptures() {
  using enum Sheet;
  return {
      {.name = "hud", .setUp = showHud, .describe = describeRide},
      {.name = "hud-hidden", .setUp = showHidden},
      {.name = "hud-events", .sampleData = true, .setUp = showSample<&SampleRide::happen>},
      {.name = "hud-time-trial", .sampleData = true, .setUp = showSample<&SampleRide::rideTimeTrial>},
      {.name = "finish-race", .sampleData = true, .setUp = showSample<&SampleRide::finishRace, RideComplete>},
      {.name = "pause", .setUp = showSheets<Pause>},
      {.name = "shortcuts", .setUp = showSheets<Shortcuts>},
      {.name = "finish", .sampleData = true, .setUp = showEnd<Saving::No, RideComplete>},
      {.name = "finish-save", .sampleData = true, .setUp = showEnd<Saving::Yes, RideComplete>},
      {.name = "confirm-end", .sampleData = true, .setUp = showEnd<Saving::No, Pause, EndRide>},
      {.name = "confirm-discard",
       .sampleData = true,
       .setUp = showEnd<Saving::Yes, RideComplete, DiscardRide>},
      {.name = "power-lost", .sampleData = true, .setUp = showSample<&SampleRide::losePower, PowerLost>},
      {.name = "power-awaited", .sampleData = true, .setUp = showSample<&SampleRide::awaitPower>},
      {.name = "loading-building", .sampleData = true, .setUp = showBuilding},
      {.name = "loading-failed", .sampleData = true, .setUp = showLoadFailure},
      {.name = "first-ride", .setUp = showFirstRide},
      {.name = "unsaved-rides", .setUp = showUnsavedRides},
      {.name = "sensors", .sampleData = true, .setUp = showSensors},
      {.name = "home-after-ride", .setUp = showHomeAfterRide}};
}

}  // namespace pvw
