// A land of the studio without its pages: made or loaded, worked on through the mouse, timed and drawn.
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "offscreen.h"
#include "platform/clock.h"
#include "pv/base/file.h"
#include "pv/base/image.h"
#include "pv/tiles/land_noise.h"
#include "pv/tiles/tile_preview.h"
#include "pv/world/files.h"
#include "shared/command.h"
#include "studio/land_editor.h"
#include "studio/sample_land.h"
#include "toolbox/client_log.h"

namespace {

namespace tile = pv::tile;

struct Sizes {
  int width = 1280, height = 720;
};

// The slowest and the middle one of a frame's parts, in milliseconds.
struct Times {
  std::vector<double> ms;
  // Runs work at once and keeps its duration in milliseconds.
  template <typename F>
  void measure(F work) {
    const double begin = platform::nowSeconds();
    work();
    ms.push_back((platform::nowSeconds() - begin) * 1000);
  }
  // Sorts ms in place, so the order of measuring is lost. The middle one is the entry at half the
  // count: of 1, 2, 3 and 9 it is 3. Without entries nothing is printed, as there would be no last
  // one to show.
  void print(const char* what) {
    if (ms.empty()) return;
    std::sort(ms.begin(), ms.end());
    std::printf("%-24s %zu times, %.1f ms in the middle, %.1f ms at most\n", what, ms.size(),
                ms[ms.size() / 2], ms.back());
  }
};

// Joins a LandEditor to an offscreen picture, so that the functions below can work on a land with
// mouse gestures and time each part. start has to succeed before frames are drawn.
class LandDesk {
 public:
  LandDesk(Sizes size, const std::string& content) : files(content), size_(size) {}
  // Runs after a failed start as well, so the events logged until then are still printed.
  ~LandDesk() { std::printf("%s\n", log.events().dump().c_str()); }

  bool start(tools::Arguments& arguments) {
    std::string error = openDevice(arguments, device_);
    if (error.empty()) error = picture_.make(device_, size_.width, size_.height);
    // init answers with true or false, so the reason is fetched from view.error. Each step is
    // skipped once an earlier one has left a text in error.
    if (error.empty() && !view.init(device_, "")) error = view.error;
    if (!error.empty()) std::fprintf(stderr, "%s\n", error.c_str());
    editor.setViewSize(size_.width, size_.height);
    return error.empty();
  }

  // Work and drawing are timed apart; finishing the commands counts as drawing.
  void frame() {
    updates.measure([&] { editor.update(platform::nowSeconds()); });
    draws.measure([&] {
      editor.draw(picture_.commands, picture_.target);
      picture_.commands.finish();
    });
  }
  void untilComplete() {
    // Draws at least one frame. The frames are what moves the land forward, since the editor's
    // update is called in them.
    do frame();
    while (!editor.landComplete());
  }

  // From place to place of the picture, 0 to 1, as a hand does it: some frames for each stretch.
  void drag(const std::vector<pv::float2>& way, int framesEach) {
    const auto at = [&](pv::float2 place) {
      return pv::float2{place.x * static_cast<float>(size_.width),
                        place.y * static_cast<float>(size_.height)};
    };
    // way needs at least one place; with just one, the button goes down and up without a move.
    const pv::float2 first = at(way[0]);
    editor.mouseDown(pvw::LandEditor::left, first.x, first.y, false);
    for (std::size_t i = 1; i < way.size(); ++i) {
      // Counting from 1 to framesEach ends each stretch exactly on its place without repeating its
      // start: with 60 frames, step 30 is halfway.
      for (int step = 1; step <= framesEach; ++step) {
        const pv::float2 to =
            pv::mix(at(way[i - 1]), at(way[i]), static_cast<float>(step) / static_cast<float>(framesEach));
        moves.measure([&] { editor.mouseMove(to.x, to.y); });
        frame();
      }
    }
    // With hold the button stays down, and landCommand does not wait for the land to be complete
    // before the last picture.
    if (!hold) editor.mouseUp(pvw::LandEditor::left);
  }

  bool save(const std::string& path) {
    // One more frame brings the latest changes into the picture before it is read.
    frame();
    std::vector<std::uint8_t> rgba;
    const std::string error = picture_.take(rgba);
    pv::makeParentDirs(path);
    if (error.empty() && pv::writePng(path, size_.width, size_.height, rgba.data())) return true;
    std::fprintf(stderr, "cannot write %s %s\n", path.c_str(), error.c_str());
    return false;
  }

  pvw::TileStudioView state;
  pvw::TileView view;
  pvw::ClientLog log;
  // Built from state, view and log, which have to stay declared above it, since members are
  // constructed in the order of their declaration.
  pvw::LandEditor editor{state, view, log};
  pv::FolderFiles files;
  Times updates, draws, moves;
  bool hold = false;  // the picture shows the tool at work

 private:
  Sizes size_;
  platform::gpu::Device device_;
  Offscreen picture_;
};

// Three strokes: one with the brush that state starts with, then one that lowers and one that
// flattens, both after the size is set to 500.
void sculpt(LandDesk& desk) {
  desk.state.size = 900;
  desk.state.strength = 1;
  desk.drag({{0.40f, 0.45f}, {0.50f, 0.40f}, {0.62f, 0.46f}}, 60);
  desk.editor.setBrushSize(500);
  desk.state.brush = static_cast<int>(tile::Brush::lower);
  desk.drag({{0.42f, 0.62f}, {0.60f, 0.62f}}, 40);
  desk.state.brush = static_cast<int>(tile::Brush::flatten);
  desk.drag({{0.66f, 0.58f}, {0.72f, 0.56f}}, 40);
}

void layRoad(LandDesk& desk) {
  desk.editor.setTool(static_cast<int>(pvw::LandTool::road));
  std::vector<pv::float2> loop;
  // Runs to 24 inclusive, so the last place meets the first and the loop closes. The sine of five
  // times the angle makes five bulges, with the radius varying from 0.82 to 1.18 of its middle
  // value.
  for (int i = 0; i <= 24; ++i) {
    const float angle = 6.2831853f * static_cast<float>(i) / 24, bend = 1 + 0.18f * std::sin(5 * angle);
    loop.push_back({0.5f + 0.17f * bend * std::cos(angle), 0.52f + 0.14f * bend * std::sin(angle)});
  }
  desk.drag(loop, 5);
  // Length is divided by 1000 for kilometres, and the steepest slope is a ratio: 0.08 prints as
  // 8.0 %.
  std::printf("road: %.1f km, %.0f m up, steepest %.1f %%, %s\n", desk.state.roadLength / 1000,
              desk.state.roadClimb, desk.state.roadSteepest * 100, desk.state.roadNote.c_str());
}

void plant(LandDesk& desk) {
  const double begin = platform::nowSeconds();
  desk.editor.setTool(static_cast<int>(pvw::LandTool::trees));
  while (!desk.editor.forestReady()) desk.frame();
  std::printf("forest after %.2f s: %.0f %% of the land\n", platform::nowSeconds() - begin,
              desk.state.forestShare * 100);
  // A failure here is only reported; the erasing stroke and the picture still follow.
  const std::string error = pvw::showSampleForest(desk.editor, desk.files, 20);
  if (!error.empty()) std::printf("tree cards: %s\n", error.c_str());
  desk.state.treeSize = 60;
  desk.state.treeMode = pvw::TreeMode::erase;
  desk.drag({{0.35f, 0.62f}, {0.50f, 0.50f}, {0.62f, 0.52f}}, 20);
  std::printf("%d cards, %d cones\n", desk.view.cardsDrawn(), desk.view.conesDrawn());
}

int listLands(const std::string& folder) {
  for (const tile::TileDoc& doc : tile::listTiles(folder, platform::wallSeconds())) {
    // Loading the whole tile shows whether its heights can be read. One that fails stays in the
    // list with a remark.
    const bool whole = tile::loadTile(folder, doc.id, platform::wallSeconds()).has_value();
    std::printf("%-24s %-20s %-10s %s %s\n", doc.id.c_str(), doc.name.c_str(), doc.land.c_str(),
                tile::formatIsoTime(doc.updatedAt).c_str(),
                whole ? "" : "its heights are missing or damaged");
  }
  return 0;
}

}  // namespace

int landCommand(tools::Arguments& arguments) {
  const std::string preset = arguments.option("--land").value_or("temperate");
  const std::string start = arguments.option("--start").value_or("hills");
  const std::string tool = arguments.option("--tool").value_or("");
  const std::string out = arguments.option("--out").value_or("out/land.png");
  const std::string content = arguments.option("--content").value_or("build/dev/bin/content");
  const auto preview = arguments.option("--preview"), save = arguments.option("--save");
  const bool held = arguments.flag("--hold"), far = arguments.flag("--far");
  const Sizes size = {static_cast<int>(arguments.number("--width", 1280)),
                      static_cast<int>(arguments.number("--height", 720))};
  // A folder as plain argument makes this a listing: no device is opened and nothing is drawn.
  if (const auto folder = arguments.next()) return listLands(*folder);

  LandDesk desk(size, content);
  desk.hold = held;
  if (!desk.start(arguments)) return 1;
  const double opened = platform::nowSeconds();
  desk.editor.open({tile::newTileDoc("sample", "Sample", preset, start, platform::wallSeconds()),
                    tile::startHeights(start, 1)});
  std::printf("opened after %.0f ms\n", (platform::nowSeconds() - opened) * 1000);
  desk.frame();
  std::printf("first picture after %.0f ms\n", (platform::nowSeconds() - opened) * 1000);
  desk.untilComplete();
  std::printf("whole land after %.0f ms\n", (platform::nowSeconds() - opened) * 1000);
  // Drops the times of building the land, so the figures printed later cover the tools and what
  // follows them. moves is still empty here.
  desk.updates = desk.draws = {};

  // Looks for words within the option, so one value can ask for several tools, as in "shape,road".
  // They run in the order below, whatever order the option has.
  if (tool.find("shape") != std::string::npos) sculpt(desk);
  if (tool.find("road") != std::string::npos) layRoad(desk);
  if (tool.find("trees") != std::string::npos) plant(desk);
  // Moves the camera after the tools, because their strokes are given as places in the picture and
  // would hit other ground from another view.
  if (far) {
    desk.editor.orbit = {.target = {5000, 0, -5400}, .pitch = 0.55f, .distance = 7000};
    desk.editor.clampCamera();
  }
  desk.updates.print("frames of work");
  desk.moves.print("moves of the mouse");
  desk.draws.print("pictures");
  if (!held) desk.untilComplete();
  if (save && !tile::saveTile(*save, desk.editor.doc, &desk.editor.terrain()->heights())) return 1;
  if (preview) {
    const double begin = platform::nowSeconds();
    // Made from the document and the heights alone, apart from the desk's camera and picture.
    const pv::RgbaImage image =
        tile::renderPreview(desk.editor.doc, &desk.editor.terrain()->heights(), 720, 405);
    std::printf("small picture in %.0f ms\n", (platform::nowSeconds() - begin) * 1000);
    pv::makeParentDirs(*preview);
    if (!pv::writePng(*preview, image.width, image.height, image.pixels.data())) return 1;
  }
  return desk.save(out) ? 0 : 1;
}
