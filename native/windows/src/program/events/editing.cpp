#include "program/events/editing.h"

#include <algorithm>
#include <cmath>

#include "picture/layers/creators.h"
#include "platform/clock.h"
#include "program/app.h"
#include "program/events/home_actions.h"
#include "program/measure/report.h"
#include "program/world_change.h"
#include "ride/ride_state.h"
#include "studio/studio_ui.h"
#include "ui/registry.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"
#include "worlds/world_folders.h"

namespace pvw {
namespace {

bool onPage(const App& app) {
  return app.run.phase == Phase::editing && app.ui.page == Page::Editor && app.ui.sheets.empty();
}

void draw(App& app, const EditorLook& look) {
  pv::Ride& ride = app.rideState;
  if (look.routeDistance) ride.distanceM = *look.routeDistance;
  ride.fixedCamera = look.free;
  ride.fixedEye = look.eye;
  ride.fixedTarget = look.target;
  // Plants before the lens are left out, or they would hide what is edited.
  constexpr float share = 0.6f, most = 25;
  const float away = std::hypot(look.target.x - look.eye.x, look.target.z - look.eye.z);
  app.renderer->frameConstants.origin.w = look.free ? std::min(share * away, most) : 0;
  if (look.objects && app.graphics.device.gpu)
    applyCreatorBatches(*app.renderer, *look.objects, app.stores.ride());
}

void moveEditor(App& app, double seconds) {
  const bool flies = onPage(app) && app.window && app.window->inFront();
  const pv::Viewport viewport = {static_cast<float>(app.graphics.window.width),
                                 static_cast<float>(app.graphics.window.height)};
  draw(app,
       app.worldEditor.tick(
           seconds, flies ? app.worldEditor.hand.heldFlight(*app.window) : OrbitCamera::Flight(), viewport));
}

void leaveEditor(App& app) {
  if (app.run.phase != Phase::home) return endRide(app, RideCounts::no);
  app.worldEditor.close();
  goToFrontPage(app);
}

}  // namespace

void startWorldEditor(App& app) {
  const Options& options = app.options;
  app.worldEditor.start({.socialBase = options.socialBase,
                         .studioBase = options.studioBase,
                         .cacheFolder = cacheRoot(options),
                         .contentFolder = contentFolder(),
                         .draftsFolder = draftsFolder(),
                         .offline = options.offline,
                         .forPicture = !options.capturePath.empty()});
}

void openWorldEditor(App& app, const std::string& wanted) {
  if (!app.run.uiOn || app.run.phase != Phase::home || app.worldLoad.started()) return;
  const EditorWorld world = worldToEdit(app.knownRoads, wanted);
  if (world.id.empty()) return;
  app.log.event(
      "tap",
      pv::Json::object().set("label", "World editor").set("world", world.id).set("practice", world.practice));
  app.worldEditor.open(world);
  app.ui.open(Page::Editor);
}

std::vector<Click> editorClicks(App& app) {
  std::vector<Click> clicks = app.worldEditor.clicks();
  clicks.push_back(
      {Action::Editor, "open", [&app](const UiAction& action) { openWorldEditor(app, action.text2); }});
  return clicks;
}

void stepEditing(App& app, double now, double seconds) {
  if (!app.run.uiOn) return;
  app.worldsToEdit.update(now, app.run.servicesStarted);
  WorldEditor& editor = app.worldEditor;
  app.run.phase == Phase::editing ? moveEditor(app, seconds) : editor.takeResults();
  if (editor.wantsToClose()) return leaveEditor(app);
  if (editor.state() != WorldEditor::State::loaded || app.run.phase != Phase::home || app.worldLoad.started())
    return;
  app.editing.worldOpen = true;
  startRide(app, {.road = editor.world().id});
}

void beginEditing(App& app) {
  WorldEditor& editor = app.worldEditor;
  prepareRideState(app.options, app.rideSession.habits, app.rider, app.road.startM(),
                   app.stage->roadLine.length(), app.rideState);
  app.rideState.paused = true;
  app.rideState.cameraMode = 2;  // nobody rides here
  app.run.phase = Phase::editing;
  resetReadout(app, platform::nowSeconds());
  editor.sceneReady(app.stage, std::move(app.editing.ground), app.rideState.distanceM);
  app.ui.open(Page::Editor);
  app.window.showEditing(editor.world().title);
  app.log.event("scene-ready", sceneStatistics(app));
}

void endEditing(App& app) {
  if (std::exchange(app.editing.worldOpen, false)) app.worldEditor.close();
}

bool editorTakes(App& app, const platform::WindowEvent& event) {
  using Kind = platform::WindowEvent::Kind;
  if (app.run.phase != Phase::editing) return false;
  EditorHand& hand = app.worldEditor.hand;
  switch (event.kind) {
    case Kind::KeyDown:
      return onPage(app) && hand.keyDown({event.key, event.repeat, event.shift, event.control});
    case Kind::ButtonDown:
      if (!editorOwnsPoint(app.ui, event.x, event.y)) return false;
      if (event.button != 0 || isForView(app.ui)) hand.mouseDown(event.button, event.x, event.y);
      return true;
    case Kind::PointerMove:
      hand.mouseMove(event.x, event.y);
      return false;  // the interface follows the pointer too
    case Kind::ButtonUp:
      hand.mouseUp(event.button);
      return false;
    case Kind::Wheel:
      if (!editorOwnsPoint(app.ui, event.x, event.y)) return false;
      hand.wheel(event.notches);
      return true;
    default:
      return false;
  }
}

void refreshEditing(App& app) {
  EditorView& view = app.editing.view;
  app.worldsToEdit.fillView(view);
  if (app.ui.page == Page::Editor) app.worldEditor.fillView(view);
}

}  // namespace pvw
