#include "program/events/editing.h"

#include <algorithm>
#include <cmath>

#include "picture/layers/creators.h"
#include "platform/clock.h"
#include "platform/folders.h"
#include "platform/keys.h"
#include "program/app.h"
#include "program/events/home_actions.h"
#include "program/report.h"
#include "program/world_change.h"
#include "pv/base/file.h"
#include "pv/base/image.h"
#include "ride/ride_state.h"
#include "studio/studio_ui.h"
#include "ui/registry.h"
#include "ui/ui_frame.h"
#include "worlds/world_folders.h"

namespace pvw {
namespace {

constexpr std::string_view practicePrefix = "practice:";

std::int32_t addPicture(App& app, const std::string& path) {
  pv::RgbaImage picture;
  if (!app.run.uiOn || !pv::loadImageFile(path, picture)) return -1;
  return app.ui.addBitmap(picture.pixels.data(), picture.width, picture.height);
}

EditorHost makeHost(App& app) {
  return {
      .rider = &app.rider,
      .addPicture = [&app](const std::string& path) { return addPicture(app, path); },
      .logEvent = [&app](const std::string& name, const pv::Json& fields) { app.log.event(name, fields); },
      .showObjects =
          [&app](const pv::CreatorBatches& batches) {
            if (app.graphics.device.gpu && app.run.phase == Phase::editing)
              applyCreatorBatches(*app.renderer, batches, ensureRideStore(app));
          }};
}

bool onPage(const App& app) {
  return app.run.phase == Phase::editing && app.ui.page == Page::Editor && app.ui.sheets.empty();
}

// For the pages that offer worlds to edit.
void prepareWorlds(App& app) {
  const bool seen = app.ui.page == Page::Studio || app.ui.topSheet() == Sheet::WorldEditor;
  const bool arrives = seen && !std::exchange(app.editing.studioSeen, seen);
  if (!seen) app.editing.studioSeen = false;
  if (!arrives || !app.run.servicesStarted) return;
  app.socialScreens.refresh({SocialList::Creations});  // the rider's worlds are among them
  app.editing.sample.start({.apiBase = app.options.apiBase,
                            .cacheFolder = cacheRoot(app.options),
                            .contentFolder = contentFolder(),
                            .worldId = std::string(sampleWorldId),
                            .tier = app.options.tier == "low" ? pv::DetailTier::low : pv::DetailTier::high,
                            .offline = app.options.offline});
}

OrbitCamera::Flight heldFlight(const App& app) {
  if (!onPage(app) || !app.window || !app.window->inFront() || app.window->keyHeld(platform::keyControl))
    return {};
  const auto held = [&](int letter, int arrow) {
    return app.window->keyHeld(letter) || app.window->keyHeld(arrow) ? 1.0f : 0.0f;
  };
  const bool free = app.editing.view.selected.empty();  // else D belongs to the object
  const float speed = app.window->keyHeld(platform::keyShift) ? 4 : 1;
  return {.forward = speed * (held('W', platform::keyUp) - held('S', platform::keyDown)),
          .strafe = speed * (held(free ? int{'D'} : platform::keyRight, platform::keyRight) -
                             held('A', platform::keyLeft)),
          .rise = held('E', 'E') - held('Q', 'Q')};
}

void lookAt(App& app, const WorldEditor::Look& look) {
  pv::Ride& ride = app.rideState;
  if (look.routeDistance) ride.distanceM = *look.routeDistance;
  ride.fixedCamera = look.free;
  ride.fixedEye = look.eye;
  ride.fixedTarget = look.target;
  // Plants before the lens are left out, or they would hide what is edited.
  constexpr float share = 0.6f, most = 25;
  const float away = std::hypot(look.target.x - look.eye.x, look.target.z - look.eye.z);
  app.renderer->frameConstants.origin.w = look.free ? std::min(share * away, most) : 0;
}

void leaveEditor(App& app) {
  if (app.run.phase != Phase::home) return endRide(app, RideCounts::no);
  app.editing.editor.close();
  goToFrontPage(app);
}

void loadEditorWorld(App& app) {
  app.editing.worldOpen = true;
  const auto& world = app.editing.editor.world();
  startRide(app, {.road = world.id});
}

}  // namespace

std::string draftsFolder() {
  return pv::joinPath(platform::dataFolder(), "edit-drafts");
}

WorldEditor& ensureWorldEditor(App& app) {
  const Options& options = app.options;
  app.editing.editor.start({.socialBase = options.socialBase,
                            .studioBase = options.studioBase,
                            .cacheFolder = cacheRoot(options),
                            .contentFolder = contentFolder(),
                            .draftsFolder = draftsFolder(),
                            .offline = options.offline,
                            .forPicture = !options.capturePath.empty()},
                           makeHost(app));
  return app.editing.editor;
}

void openWorldEditor(App& app, const std::string& wanted) {
  if (!app.run.uiOn || app.run.phase != Phase::home || app.worldLoad.started()) return;
  EditorWorld world{.id = wanted, .title = {}};
  if (wanted.empty() || wanted == "sample") {
    world.id = sampleWorldId;
    world.practice = true;
  } else if (wanted.starts_with(practicePrefix)) {
    world.id = wanted.substr(practicePrefix.size());
    world.practice = true;
  }
  if (world.id.empty()) return;
  world.id = app.knownRoads.worldsOf(world.id).front();  // of a long road its first part
  world.whole = app.knownRoads.beginningWith(world.id);
  world.sample = world.practice && world.id == sampleWorldId;
  world.title = app.knownRoads.titleOf(world.id);
  app.log.event(
      "tap",
      pv::Json::object().set("label", "World editor").set("world", world.id).set("practice", world.practice));
  ensureWorldEditor(app).open(world);
  app.ui.openEditor();
}

std::vector<Click> editorClicks(App& app) {
  std::vector<Click> clicks = app.editing.editor.clicks();
  clicks.push_back(
      {Action::Editor, "open", [&app](const UiAction& action) { openWorldEditor(app, action.text2); }});
  return clicks;
}

void stepEditing(App& app, double now, double seconds) {
  if (!app.run.uiOn) return;
  prepareWorlds(app);
  WorldEditor& editor = app.editing.editor;
  if (app.run.phase == Phase::editing) {
    const pv::Viewport viewport = {static_cast<float>(app.graphics.window.width),
                                   static_cast<float>(app.graphics.window.height)};
    lookAt(app, editor.tick(seconds, heldFlight(app), viewport));
  } else {
    editor.takeResults();
  }
  if (editor.takeCloseRequest()) return leaveEditor(app);
  if (editor.state() == WorldEditor::State::loaded && app.run.phase == Phase::home &&
      !app.worldLoad.started())
    loadEditorWorld(app);

  constexpr double draftsSeconds = 3;
  if (!app.editing.studioSeen || now < app.editing.nextDraftsAt) return;
  app.editing.nextDraftsAt = now + draftsSeconds;
  EditorView& view = app.editing.view;
  view.drafts.clear();
  view.draftObjects.clear();
  for (const WorldEditor::Draft& draft : ensureWorldEditor(app).listDrafts()) {
    view.drafts.push_back(draft.key);
    view.draftObjects.push_back(draft.objects);
  }
}

void beginEditing(App& app) {
  WorldEditor& editor = app.editing.editor;
  prepareRideState(app.options, app.rideSession.habits, app.rider, app.road.startM(),
                   app.stage->roadLine.length(), app.rideState);
  app.rideState.paused = true;
  app.rideState.cameraMode = 2;  // nobody rides here
  app.run.phase = Phase::editing;
  resetReadout(app, platform::nowSeconds());
  editor.sceneReady(app.stage, app.rideState.distanceM);
  app.ui.openEditor();
  app.window.showEditing(editor.world().title);
  app.log.event("scene-ready", sceneStatistics(app));
}

void endEditing(App& app) {
  if (!std::exchange(app.editing.worldOpen, false)) return;
  app.editing.editor.close();
  app.editing.nextDraftsAt = 0;
}

bool editorTakes(App& app, const platform::WindowEvent& event) {
  using Kind = platform::WindowEvent::Kind;
  if (app.run.phase != Phase::editing) return false;
  WorldEditor& editor = app.editing.editor;
  switch (event.kind) {
    case Kind::KeyDown:
      return onPage(app) && editor.keyDown({event.key, event.repeat, event.shift, event.control});
    case Kind::ButtonDown:
      if (!editorOwnsPoint(app.ui, event.x, event.y)) return false;
      editor.mouseDown(event.button, event.x, event.y);
      return true;
    case Kind::PointerMove:
      editor.mouseMove(event.x, event.y);
      return false;  // the interface follows the pointer too
    case Kind::ButtonUp:
      editor.mouseUp(event.button);
      return false;
    case Kind::Wheel:
      if (!editorOwnsPoint(app.ui, event.x, event.y)) return false;
      editor.wheel(event.notches);
      return true;
    default:
      return false;
  }
}

void refreshEditing(App& app) {
  EditorView& view = app.editing.view;
  const SampleWorld::Status sample = app.editing.sample.status();
  view.sampleKnown = app.worlds.list.indexOf(std::string(sampleWorldId)) >= 0;
  view.sampleState = sample.state;
  view.samplePercent = sample.percent;
  view.sampleError = sample.error;
  if (app.ui.page == Page::Editor) app.editing.editor.fillView(view);
}

}  // namespace pvw
