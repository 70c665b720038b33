#include "program/start_studio.h"

#include <cmath>

#include "platform/desktop.h"
#include "platform/folders.h"
#include "platform/web_page.h"
#include "program/app.h"
#include "program/made_worlds.h"
#include "studio/studio_ui.h"
#include "worlds/world_folders.h"

namespace pvw {
namespace {

// Lands whose world was built, for the world list.
std::vector<OwnWorldEntry> landWorlds(const TileStudioView& studio) {
  std::vector<OwnWorldEntry> worlds;
  for (const TileListEntry& land : studio.tiles)
    if (!land.world.empty())
      worlds.push_back({.id = land.world,
                        .title = land.name,
                        .subtitle = "Your land, with its world",
                        .distanceM = land.distanceM,
                        .ascentM = land.ascentM});
  return worlds;
}

void fillHost(App& app, TileStudioHost& host) {
  host.rider = &app.rider;
  host.rideBuiltWorld = [&app](const TileListEntry& land) {
    app.knownRoads.add(land.world, land.name, {});  // the list may not have it yet
    openMadeWorld(app, land.world, MadeFrom::land);
  };
  host.openStudioWeb = [&app] { platform::openWebPage(app.options.studioBase); };
  host.worldRemoved = [&app](const std::string& world) { forgetWorld(app, world); };
  host.appNotice = [&app](const std::string& text) { app.ui.tell(text); };
  host.trayNotice = [&app](const std::string& title, const std::string& text) {
    app.window->askForAttention();
    app.worker.post([title, text] { platform::showNotification(title, text); });
  };
  host.logEvent = [&app](const char* name, const pv::Json& fields) { app.log.event(name, fields); };
  host.loadTreeCards = [&app, &store = app.stores.loader()](pv::TreeCardSet set) {
    app.loader.post([&store, set] { return pv::loadTreeCards(store, set); },
                    [&app, set](const std::optional<pv::TreeCards>& cards) {
                      app.studio.takeTreeCards(set, cards.value_or(pv::TreeCards()));
                    });
  };
}

}  // namespace

void startStudio(App& app) {
  const Options& options = app.options;
  fillHost(app, app.studio.host);
  // Before the other sources, which know such a world by its id alone.
  app.front.ownWorlds.insert(app.front.ownWorlds.begin(), [&app] { return landWorlds(app.studio.state); });
  app.studio.start({.folder = pv::joinPath(platform::dataFolder(), "tiles"),
                    .socialBase = options.offline ? "" : options.socialBase,
                    .gpu = app.graphics.device.gpu,
                    .shaderCacheFolder = pv::joinPath(cacheRoot(options), "shaders")});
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
  const std::shared_ptr<const EditsAnswer> asked = asks ? app.edits.ask(options.socialBase, input) : nullptr;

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
    app.edits.setReport(json);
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
