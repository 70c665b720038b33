/*
 * Sets up the home page with made-up contents for five captures. showHome waits for the list of
 * worlds, fills a SampleHome according to the capture's name, and installs a function that puts it
 * into the frames of the interface. The card offers either a road to resume or a chosen workout;
 * the other variants add the offline state, recent training or the sensors sheet.
 */
#include <memory>

#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/sample_rider.h"
#include "program/captures/screens.h"
#include "program/dress_rider.h"
#include "program/events/home_actions.h"
#include "pv/base/format.h"
#include "sensors/scripted_sensors.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "worlds/world_pictures.h"

// The home page of a rider who has left a road half-way.
namespace pvw {
namespace {

constexpr double riddenM = 4200;

// Shared with the function in app.views.sample, which keeps it alive: frames point into it after
// showHome has returned.
struct SampleHome {
  HomeView home;
  ScriptedSensors sensors{pv::Json::object()};  // nobody is near
};

void proposeWorkout(HomeView& home) {
  home.kind = pv::HomeCardKind::workout;
  home.headline = "Workout chosen";
  home.title = "Sweet spot 3 × 12";
  home.detail = "1 h 05  ·  choose where to ride it";
  home.action = "Choose a road";
}

void proposeRoad(HomeView& home, App& app) {
  const std::vector<pv::WorldEntry>& worlds = app.worlds.list.worlds;
  // Without worlds the card stays as it was, with no road to name and no picture to request.
  if (worlds.empty()) return;
  const pv::WorldEntry* chosen = app.worlds.list.find(app.road.world());
  const pv::WorldEntry& world = chosen ? *chosen : worlds.front();
  home.world = world.id;
  const bool imperial = app.rider.imperial();
  // Used in both the detail and the button, so the two agree in value and unit.
  const std::string ridden = pv::distanceText(riddenM, imperial, 1);
  home.kind = pv::HomeCardKind::resume;
  home.resumeM = riddenM;
  home.headline = "Continue where you stopped";
  home.title = world.title;
  home.detail =
      ridden + " of " + pv::distanceText(world.distanceM, imperial, 1) + " ridden  ·  " + world.location;
  home.action = "Resume at " + ridden;
  requestWorldPicture(app.worlds, world, PictureSize::large, Urgency::next);
}

bool showHome(CaptureRun& run, App& app) {
  goToFrontPage(app);
  run.settle(2);  // the list of worlds is there
  const std::string& name = app.options.captureScreen;
  const auto sample = std::make_shared<SampleHome>();
  HomeView& home = sample->home;
  home.present = home.sample = true;
  name == "ride-home-workout" ? proposeWorkout(home) : proposeRoad(home, app);
  home.offline = name == "ride-home-offline";
  home.savedRoads = 2;
  if (name == "sensors-no-trainer") sample->sensors.sensors.search();
  signInSample(app.rider);
  const bool whole = name == "home-recent";  // with the rider, who needs a moment
  if (whole) {
    app.services.workouts.installSamples(name);
    app.services.history.installSamples(name);
    finishRiderPreview(app);
  }
  // The picture is looked up on each call, so one that arrives after the request in proposeRoad
  // can still appear. showTraining goes first, so the home and sensors set below have the last
  // word.
  app.views.sample = [sample, whole, &app](UiFrame& frame) {
    if (whole) showTraining(app, frame);
    sample->home.picture = cardPicture(app.worlds, sample->home.world);
    frame.home = &sample->home;
    frame.sensors = &sample->sensors.sensors.view();
  };
  if (name == "sensors-no-trainer") app.ui.openSheet(Sheet::Sensors);
  return true;
}

}  // namespace

std::vector<ScreenCapture> homeCaptures() {
  // showHome tells these apart by captureScreen, not by an argument, so a name here must match its
  // comparisons. One it does not know gets the plain card for resuming a road, as "ride-home"
  // does.
  return {{.name = "ride-home", .sampleData = true, .setUp = showHome},
          {.name = "home-recent", .sampleData = true, .setUp = showHome},
          {.name = "ride-home-workout", .sampleData = true, .setUp = showHome},
          {.name = "ride-home-offline", .sampleData = true, .setUp = showHome},
          {.name = "sensors-no-trainer", .sampleData = true, .setUp = showHome}};
}

}  // namespace pvw
