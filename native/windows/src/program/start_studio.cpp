#include "program/start_studio.h"

#include <cmath>

#include "platform/desktop.h"
#include "platform/folders.h"
#include "program/app.h"
#include "program/made_worlds.h"
#include "studio/studio_ui.h"
#include "ui/ui_numbers.h"
#include "worlds/world_folders.h"

namespace pvw {
namespace {

// Beside the window, where the rider sees it from another program too.
void callRider(App& app, const std::string& title, const std::string& text) {
  app.window->askForAttention();
  app.worker.post([title, text] { platform::showNotification(title, text); });
}

}  // namespace

void startStudio(App& app) {
  const Options& options = app.options;
  // Before the other sources, which know such a world by its id alone.
  app.front.ownWorlds.insert(app.front.ownWorlds.begin(), [&app] { return app.studio.worlds(); });
  app.studio.start({.folder = pv::joinPath(platform::dataFolder(), "tiles"),
                    .socialBase = options.offline ? "" : options.socialBase,
                    .studioBase = options.studioBase,
                    .gpu = app.graphics.device.gpu,
                    .shaderCacheFolder = pv::joinPath(cacheRoot(options), "shaders")});
}

std::vector<Click> studioClicks(App& app) {
  std::vector<Click> clicks = app.studio.clicks();
  clicks.push_back({Action::Studio, "made",
                    [&app](const UiAction& sent) { openMadeWorld(app, sent.id, MadeFrom::land); }});
  clicks.push_back(
      {Action::Share, "made", [&app](const UiAction& sent) { openMadeWorld(app, sent.id, MadeFrom::road); }});
  clicks.push_back(
      {Action::Studio, "call", [&app](const UiAction& sent) { callRider(app, sent.text2, sent.text3); }});
  return clicks;
}

PlaceObjects askForStudioEdits(App& app, const std::string& worldId) {
  const Options& options = app.options;
  if (options.noEdits || app.editing.worldOpen || !(app.run.servicesStarted || options.editsSample))
    return {};
  const RideEditsInput input{.worldId = worldId,
                             .session = app.rider.sessionToken(),
                             .keptFolder = draftsFolder(),
                             .offline = options.offline,
                             .sample = {}};
  const bool asks = !options.editsSample && !options.offline;
  const std::shared_ptr<const EditsAnswer> asked =
      asks ? app.rideEdits.ask(options.socialBase, input) : nullptr;

  return [&app, input, asked, startM = app.road.startM()](const pv::SceneData& stage) {
    const Options& given = app.options;
    const double begun = platform::nowSeconds();
    Store assets(given.studioBase, cacheRoot(given), app.stores.stopToken());
    assets.contentFolder = contentFolder();
    assets.offline = given.offline;
    RideEditsInput edits = input;
    if (given.editsSample) edits.sample = pv::edits::makeSampleEdits(stage, startM);

    RideEditsReport report;
    pv::CreatorBatches batches = applyWorldEdits(stage, edits, asked.get(), assets, report);
    const double ms = std::round((platform::nowSeconds() - begun) * 1000);
    const pv::Json json = editsReportJson(report).set("ms", ms).set("sample", given.editsSample);
    app.log.event("creator-objects", json);
    app.rideEdits.setReport(json);
    if (const std::string text = editsReportText(report); !text.empty()) say(text);
    return batches;
  };
}

bool landTakes(App& app, const platform::WindowEvent& event) {
  using Kind = platform::WindowEvent::Kind;
  LandEditor& land = app.studio.editor;
  if (!app.run.uiOn || app.ui.page != Page::Land || !land.isOpen()) return false;
  const auto button = static_cast<LandEditor::Button>(event.button);
  switch (event.kind) {
    case Kind::KeyDown:
      return app.ui.sheets.empty() && land.keyDown(event.key, event.control, event.shift);
    case Kind::PointerMove:
      land.mouseMove(event.x, event.y);
      return false;
    case Kind::ButtonDown:
      if (!landOwnsPoint(app.ui, event.x, event.y)) return false;
      land.mouseDown(button, event.x, event.y, event.shift);
      return true;
    case Kind::ButtonUp:
      if (!land.pressed()) return false;
      land.mouseUp(button);
      return true;
    case Kind::Wheel:
      if (!landOwnsPoint(app.ui, event.x, event.y)) return false;
      land.wheel(event.notches);
      return true;
    default:
      return false;
  }
}

}  // namespace pvw
