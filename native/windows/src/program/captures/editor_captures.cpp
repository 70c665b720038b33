/*
 * Opens a world in the editor, fills it with sample objects, and takes a picture of it with a
 * report; a separate setup shows the sheet where a world is chosen. runEditorCapture leads the
 * first path: openWorld must succeed before showEditor places objects and sets the camera, and
 * editorRecord then reads the state that is checked and reported. The steps share
 * app.editing.view, which the editor fills. The sheet needs no open world, as showChooser feeds it
 * a sample view instead.
 */
#include <algorithm>
#include <chrono>
#include <thread>

#include "platform/clock.h"
#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/captures.h"
#include "program/captures/screens.h"
#include "program/events/home_actions.h"
#include "program/measure/report.h"
#include "ui/ui_frame.h"
#include "ui/ui_numbers.h"

// The world editor, and the sheet that leads to it.
namespace pvw {
namespace {

constexpr std::string_view selection = "editor", browser = "editor-assets", practice = "editor-practice";
constexpr double frameSeconds = 1.0 / 60;

// Tests the condition on this thread about every 20 ms, at least once, so a condition may also do
// the work that moves things forward. Answers false once the time has run out.
template <typename Condition>
bool waitFor(double seconds, Condition condition) {
  const double end = platform::nowSeconds() + seconds;
  while (!condition()) {
    if (platform::nowSeconds() > end) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }
  return true;
}

// The order matters: the editor must have loaded the world before the road begins in it, and
// StageGround is built from app.stage, so it comes after loadWorld. If opening fails or takes
// longer than 90 s, fillView fetches the error text for the message.
bool openWorld(CaptureRun& run, App& app, const EditorWorld& world) {
  startWorldEditor(app);
  WorldEditor& editor = app.worldEditor;
  editor.open(world);
  waitFor(90, [&] {
    editor.takeResults();
    return editor.state() != WorldEditor::State::opening;
  });
  if (editor.state() != WorldEditor::State::loaded) {
    editor.fillView(app.editing.view);
    return app.errors.fail("the editor did not open: " + app.editing.view.error);
  }
  app.editing.worldOpen = true;
  app.road.begin({.road = world.id, .startM = app.road.startM()});
  if (!sizeRenderer(app) || !run.loadWorld()) return false;
  app.editing.ground = std::make_unique<StageGround>(*app.stage);
  beginEditing(app);
  return true;
}

// Answers the barrel, "" when there is none.
std::string placeSamples(App& app, std::size_t most) {
  std::string barrel;
  const pv::Json sample = pv::edits::makeSampleEdits(*app.stage, app.road.startM());
  std::vector<pv::edits::EditPlacement> placements = pv::edits::readEditPlacements(sample);
  // The cut comes before placing, so a barrel beyond it is not placed and the answer is then
  // empty.
  if (placements.size() > most) placements.resize(most);
  for (const auto& [id, object] : placements) {
    const std::string placed =
        app.worldEditor.hand.place(object.asset, {object.lat, object.lon}, object.yaw, object.scale);
    if (barrel.empty() && object.asset == "rural/wine_barrel_01") barrel = placed;
  }
  return barrel;
}

// Does a step of editing on each call, with no time passing, and then compares what is drawn with
// what is placed. The smaller of the two counts is asked for, so a palette of 10 needs 10
// thumbnails, not 24; with pictures at 0 thumbnails do not matter. Without objects it stays false.
bool allIsThere(App& app, std::size_t pictures) {
  stepEditing(app, platform::nowSeconds(), 0);
  EditorView& view = app.editing.view;
  app.worldEditor.fillView(view);
  const auto seen =
      std::ranges::count_if(view.palette, [](const PaletteEntry& asset) { return asset.thumbnail >= 0; });
  return !view.objects.empty() &&
         app.renderer->world.creators.drawnCount >= static_cast<std::int32_t>(view.objects.size()) &&
         seen >= static_cast<std::ptrdiff_t>(std::min(pictures, view.palette.size()));
}

void showEditor(CaptureRun& run, App& app, std::string_view screen) {
  WorldEditor& editor = app.worldEditor;
  const std::string barrel = placeSamples(app, screen == practice ? 4 : 100);
  editor.hand.select(screen == selection ? barrel : "");
  const Clicks clicks(editor.clicks());
  if (screen == practice)
    clicks.act({.kind = Action::Editor, .text = "choose", .text2 = "rural/street_lamp_01"});
  // The answer is not used: after 120 s the capture goes on, and runEditorCapture checks the
  // record for what was drawn.
  waitFor(120, [&] { return allIsThere(app, screen == browser ? 24 : 0); });
  if (screen == selection && !barrel.empty()) {
    clicks.act({.kind = Action::Editor, .text = "centre"});
    editor.hand.camera.distance = 16;
    editor.hand.camera.pitch = 0.42f;
    editor.hand.camera.yaw -= 0.35f;  // over the road, where no tree stands before the lens
  } else {
    editor.hand.camera.distance = 46;
    editor.hand.camera.pitch = 0.5f;
  }
  // One more step after the camera has been set, before the ride is drawn with it.
  stepEditing(app, platform::nowSeconds(), frameSeconds);
  run.drawRide();
  run.overWorld();
  app.ui.open(Page::Editor);
  if (screen == browser) app.ui.openSheet(Sheet::AddObject);
  run.settle();
}

// runEditorCapture reads "objects" and "drawn" back from this record, so those keys must agree
// with its checks.
pv::Json editorRecord(const App& app) {
  const EditorView& view = app.editing.view;
  return pv::Json::object()
      .set("objects", view.objects.size())
      .set("drawn", app.renderer->world.creators.drawnCount)
      .set("tris", view.triangles)
      .set("selected", view.selected)
      .set("gizmo", view.gizmoVisible)
      .set("canUndo", view.canUndo)
      .set("status", view.statusLine)
      .set("title", view.banner)
      .set("placing", view.chosenAsset)
      .set("assets", view.palette.size());
}

// --- the sheet ---

bool showChooser(CaptureRun& run, App& app) {
  // The lambda below hands out this address after the function has returned, so the view must not
  // be a local that ends with it. It is static, and therefore reset on each call.
  static EditorView view;  // lives as long as the picture
  view = {};
  view.sampleKnown = true;
  view.sampleState = EditorView::Sample::ready;
  // One draft, with its object count at the same place in draftObjects.
  view.drafts = {"practice:six-gap-choestoe"};
  view.draftObjects = {4};
  app.views.sample = [](UiFrame& frame) { frame.editor = &view; };
  goToFrontPage(app);
  if (app.ui.hasPage(Page::Studio)) app.ui.showPage(Page::Studio);
  run.settle(2);
  app.ui.openSheet(Sheet::WorldEditor);
  return app.ui.topSheet() == Sheet::WorldEditor || app.errors.fail("the world chooser did not open");
}

}  // namespace

bool isEditorCapture(std::string_view screen) {
  return screen == selection || screen == browser || screen == practice;
}

int runEditorCapture(App& app) {
  const std::string& screen = app.options.captureScreen;
  const bool isPrivate = screen == practice;
  // The practice screen uses the sample world even when another was asked for; the other screens
  // do so just when no world is set.
  const std::string id =
      isPrivate || app.road.world().empty() ? std::string(sampleWorldId) : app.road.world();
  CaptureRun run(app, {.flatColour = false, .lostDevice = false});
  pv::Json record = pv::Json::object();
  // The chain stops at the first step that fails. The record then stays an empty object, but the
  // report is still written by finish.
  if (run.startRenderer() && run.startInterface() &&
      openWorld(
          run, app,
          {.id = id, .title = app.knownRoads.titleOf(id), .practice = isPrivate, .sample = isPrivate})) {
    showEditor(run, app, screen);
    record = editorRecord(app);
    if (record["objects"].asInt() == 0 || record["drawn"].asInt() == 0)
      app.errors.fail("no placed object was drawn");
    if (screen == selection && !app.editing.view.gizmoVisible)
      app.errors.fail("the selection's gizmo is not on the screen");
    run.takeInterface();
  }
  pv::Json section = pv::Json::object();
  section.set("file", app.options.capturePath).set("screen", screen).set("written", run.written());
  section.set("sampleData", true).set("editor", record);
  return run.finish(diagnosticsReport(app, "capture-ui").set("capture", section));
}

std::vector<ScreenCapture> editorCaptures() {
  return {{.name = "editor-pick", .sampleData = true, .setUp = showChooser}};
}

}  // namespace pvw
