#include "program/start_up.h"

#include "platform/folders.h"
#include "program/actions.h"
#include "program/app.h"
#include "program/events/home_actions.h"
#include "program/events/open_file.h"
#include "program/events/riding_together.h"
#include "program/frame.h"
#include "program/input_router.h"
#include "program/open_rider.h"
#include "program/renderer_setup.h"
#include "program/session_log.h"
#include "program/start_social.h"
#include "program/start_studio.h"
#include "program/world_change.h"
#include "toolbox/rider_file.h"

namespace pvw {
namespace {

// What the command line leaves open: a measured run shows what the card can do, a ride what the eye likes.
void resolvePicture(App& app) {
  const Options& options = app.options;
  const bool bench = options.benchSeconds > 0;
  app.run.vsync = options.vsync >= 0 ? options.vsync != 0 : !bench;
  app.graphics.scale.enabled =
      options.autoScale >= 0 ? options.autoScale != 0 : !bench && options.renderScale <= 0;
  app.run.sceneClock = options.captureTimeS;
}

void startInterface(App& app) {
  if (app.options.noUi) return;
  app.run.uiOn = app.ui.createDevice(app.graphics.device.gpu, app.graphics.commands);
  if (!app.run.uiOn)
    say("note: the interface could not start (" + app.ui.error + "): the readout line is used instead");
}

}  // namespace

bool startUp(App& app) {
  const Options& options = app.options;
  resolvePicture(app);
  if (!app.window.create(options, app.errors)) return false;
  if (!app.graphics.createDevice(options, app.errors)) return false;
  restRenderer(app);
  startInterface(app);
  if (!resizeTargets(app)) {
    for (const std::string& text : app.graphics.device.errors) app.errors.fail(text);
    return false;
  }
  app.instance.listen([&app](const std::string& text) { app.window->post(startReceived, text); });
  app.window->setAcceptFiles(true);
  app.dialogs = dialogOwner(app);
  app.window->show();
  if (options.fullscreen) app.window.toggleFullscreen();
  takeUrgentInput(app);
  return startBehindWindow(app);
}

bool startBehindWindow(App& app) {
  if (!joinClicks(app)) return false;
  const Options& options = app.options;
  const bool interactive = app.run.uiOn && options.benchSeconds <= 0;
  if (interactive) keepRiderFilesBehind();
  if (interactive) openRider(app);
  startSessionLog(app);

  prepareCompany(app);
  if (options.benchSeconds <= 0) app.raceRide.commentary.folder = platform::dataFolder();
  if (interactive) startServices(app);
  if (app.run.uiOn) {
    loadDeveloperSettings(app.developer, options, app.log.installId());
    app.ui.showReadout = app.developer.perfLine;
    startUpdates(app);
    startWorldEditor(app);
    prepareFrontPage(app);
    if (app.run.servicesStarted) {
      startSocialScreens(app);
      startStudio(app);
    }
    app.roads.showTo(app.rider.lastId());
  }
  app.run.startedDirectly = options.benchSeconds > 0 || options.worldGiven || !app.run.uiOn;
  if (app.run.startedDirectly) {
    if (!options.worldGiven && !loadGpxDirect(app)) return false;
    startRide(app, {.road = app.road.world(), .startM = app.road.startM()});
    if (!app.run.servicesStarted) return true;
  } else {
    goToFrontPage(app);
  }
  if (!options.link.empty()) app.links.open(options.link);
  openFiles(app, givenFiles(options));
  return true;
}

}  // namespace pvw
