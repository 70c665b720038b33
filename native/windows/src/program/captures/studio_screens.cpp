#include <cmath>
#include <numbers>

#include "platform/clock.h"
#include "platform/folders.h"
#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/sample_rider.h"
#include "program/captures/screens.h"
#include "program/events/home_actions.h"
#include "pv/tiles/land_noise.h"
#include "pv/tiles/tile_preview.h"
#include "social/creations_view.h"
#include "studio/sample_land.h"
#include "studio/screens/studio_screens.h"
#include "ui/ui_numbers.h"

// The Studio with made-up lands, and the page of a land.
namespace pvw {
namespace {

// What the pages read for this picture: one is drawn in a run.
struct SampleStudio {
  TileStudioView lands;
  CreationsView creations;
  SocialState community;
};

// A loop over the hills around the middle.
pv::tile::Path sampleRoad() {
  pv::tile::Path road;
  for (int i = 0; i < 24; ++i) {
    const double angle = i * std::numbers::pi / 12, away = 1900 + 500 * std::sin(3 * angle);
    road.push_back({5000 + away * std::cos(angle), 5000 + away * std::sin(angle)});
  }
  return pv::tile::smoothRoad(road, true, 10);  // as lands keep theirs
}

std::int32_t landPicture(App& app, pv::tile::Path road, int width, int height) {
  pv::tile::TileDoc doc = pv::tile::newTileDoc("sample", "Sample", "temperate", "hills", 0);
  const pv::tile::Heights heights = pv::tile::startHeights("hills", 1);
  const bool isNew = road.empty();
  doc.road.loop = true;
  doc.road.points = std::move(road);
  const pv::RgbaImage picture = pv::tile::renderPreview(doc, isNew ? nullptr : &heights, width, height);
  return app.ui.addBitmap(picture.pixels.data(), picture.width, picture.height);
}

SampleStudio& sampleStudio() {
  static SampleStudio sample;
  return sample;
}

void beginSample(App& app) {
  SampleStudio& sample = sampleStudio();
  sample.lands.ready = sample.lands.signedIn = true;
  sample.community.available = sample.community.signedIn = sample.community.sampleData = true;
  sample.creations.signedIn = sample.creations.sample = sample.creations.libraryLoaded = true;
  signInSample(app.rider);
  app.views.sample = [&sample](UiFrame& frame) {
    frame.tiles = &sample.lands;
    frame.community = &sample.community;
    frame.worldEditing = &sample.creations;
  };
}

void addLands(App& app, TileStudioView& studio) {
  studio.recentPicture = landPicture(app, sampleRoad(), 720, 405);
  TileListEntry land = {
      .id = "a", .name = "Hill country", .landLabel = "Temperate forest", .roadLength = 14820};
  land.summary = "road drawn, trees on auto + painted";
  studio.tiles.push_back(land);
  land = {.id = "b",
          .name = "High valley",
          .landLabel = "Alpine",
          .hasWorld = true,
          .roadLength = 21300,
          .world = "gen-b"};
  studio.tiles.push_back(land);
  land = {.id = "c",
          .name = "Moor road with a rather long name",
          .landLabel = "Moorland",
          .building = true,
          .roadLength = 9100};
  studio.tiles.push_back(land);
}

void addCreations(SampleStudio& sample) {
  sample.community.creations.fetch.loaded = true;
  sample.community.creations.rows = {
      {.title = "Thursday chain gang", .kind = "Group", .audience = "12 members", .groupId = "g"},
      {.title = "Six Gap, my way", .kind = "Road", .audience = "private"}};
  sample.creations.roads = {{"Hill Loop", "14.8 km · ↑ 312 m · private"},
                            {"Coast Road", "42.0 km · ↑ 410 m · shared with Sunday riders"}};
  sample.creations.groups = {{"Thursday chain gang", "12 members"}};
}

bool showHome(CaptureRun& run, App& app) {
  goToFrontPage(app);
  beginSample(app);
  SampleStudio& sample = sampleStudio();
  addLands(app, sample.lands);
  addCreations(sample);
  app.ui.showPage(Page::Studio);
  run.settle(2);
  return true;
}
bool showEmptyHome(CaptureRun& run, App& app) {
  goToFrontPage(app);
  beginSample(app);
  SampleStudio& sample = sampleStudio();
  sample.community.signedIn = sample.lands.signedIn = false;
  app.ui.showPage(Page::Studio);
  run.settle(2);
  return true;
}

template <void (*open)(Ui&)>
bool showSheet(CaptureRun& run, App& app) {
  if (!showHome(run, app)) return false;
  open(app.ui);
  run.settle(2);
  return true;
}
void newWorld(Ui& ui) {
  ui.openSheet(Sheet::NewWorld);
}
void deleteLand(Ui& ui) {
  openDeleteLand(ui, {.land = "b", .world = "gen-b", .name = "High valley"});
}

bool showNewLand(CaptureRun& run, App& app) {
  const bool shown = showSheet<openNewLand>(run, app);
  app.ui.impl->state<TileUi>().newStart = 1;  // hills
  sampleStudio().lands.previewPicture = landPicture(app, {}, 480, 180);
  run.type("Hill country");
  return shown;
}

pv::social::WorldBuild sampleBuild(std::string_view name) {
  const char* answer =
      name == "world-build-running"
          ? R"({"mine": true, "generation": {"status": "running", "step": "imagery"}})"
      : name == "world-build-ready"
          ? R"({"mine": true, "generation": {"status": "ready", "world": "gen-00000000000000aa", "bytes": 44040192}})"
      : name == "world-build-failed" ? R"({"mine": true, "credits": 1, "generation": {"status": "failed",
                                 "error": "The build stopped before it finished. Nothing was used; try again."}})"
                                     : "null";
  return pv::social::readWorldBuild(true, true, pv::Json::parse(answer), 2);
}

bool showBuildWorld(CaptureRun& run, App& app) {
  goToFrontPage(app);
  beginSample(app);
  CreationsView& creations = sampleStudio().creations;
  creations.buildCreation = "road";
  creations.buildRoadName = "Hill Loop  ·  14.8 km";
  creations.generation = sampleBuild(app.options.captureScreen);
  openBuildWorld(app.ui, "road", "Hill Loop");
  run.settle(2);
  return true;
}

// --- the page of a land ---

bool showLand(App& app, LandTool tool) {
  constexpr double patience = 20;  // seconds
  goToFrontPage(app);
  TileStudioSession& studio = app.studio;
  studio.start({.folder = pv::joinPath(platform::tempDir(), "no-tiles"),
                .socialBase = "",
                .studioBase = "",
                .gpu = app.graphics.device.gpu,
                .shaderCacheFolder = "",
                .still = true});
  if (!studio.startView()) return app.errors.fail(studio.state.openError);
  LandEditor& editor = studio.editor;
  pv::tile::LoadedTile land = sampleLand("temperate", platform::wallSeconds());
  land.doc.road.loop = true;
  land.doc.road.points = sampleRoad();
  editor.setViewSize(app.graphics.window.width, app.graphics.window.height);
  editor.open(std::move(land));
  showSampleForest(editor, app.stores.loader(), patience);
  if (tool != LandTool::trees) {
    editor.orbit = {};
    editor.clampCamera();
    editor.setTool(static_cast<int>(tool));
    for (const double end = platform::nowSeconds() + patience;
         !editor.landComplete() && platform::nowSeconds() < end;)
      editor.update(platform::nowSeconds());
  }
  app.ui.open(Page::Land);
  return true;
}

// Whether the trees are pictures of trees, as in a ride, or only cones.
void describeForest(const App& app, pv::Json& report) {
  const TileView& view = app.studio.view();
  const int cards = view.cardsDrawn(), cones = view.conesDrawn(), kinds = view.cardKinds();
  report.set("parity", pv::Json::object()
                           .set("treesDrawn", cards + cones)
                           .set("cardTrees", cards)
                           .set("coneTrees", cones)
                           .set("cardKinds", kinds)
                           .set("cards", cards > 0 && kinds > 0));
}

template <LandTool tool>
bool showLandTool(CaptureRun&, App& app) {
  return showLand(app, tool);
}
bool showLandBuild(CaptureRun&, App& app) {
  const bool shown = showLand(app, LandTool::build);
  TileStudioView& state = app.studio.state;
  state.signedIn = state.statusSeen = true;
  state.credits = 3;
  state.builtWorld = "gen-sample";
  return shown;
}

}  // namespace

std::vector<ScreenCapture> studioCaptures() {
  const std::vector<std::pair<const char*, bool (*)(CaptureRun&, App&)>> rows = {
      {"studio", showHome},
      {"studio-empty", showEmptyHome},
      {"new-world", showSheet<newWorld>},
      {"new-land", showNewLand},
      {"delete-land", showSheet<deleteLand>},
      {"creator-page", showSheet<openCreations>},
      {"world-build", showBuildWorld},
      {"world-build-running", showBuildWorld},
      {"world-build-ready", showBuildWorld},
      {"world-build-failed", showBuildWorld},
      {"land-shape", showLandTool<LandTool::shape>},
      {"land-road", showLandTool<LandTool::road>},
      {"land-build", showLandBuild},
  };
  std::vector<ScreenCapture> captures = {{.name = "tile-editor",
                                          .sampleData = true,
                                          .setUp = showLandTool<LandTool::trees>,
                                          .describe = describeForest}};
  for (const auto& [name, setUp] : rows)
    captures.push_back({.name = name, .sampleData = true, .setUp = setUp});
  return captures;
}

}  // namespace pvw
