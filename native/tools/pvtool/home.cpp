/*
 * Draws the front page offscreen and writes it as a PNG. The store, the job queue, the worlds and
 * the Ui are connected first, then the catalogues are loaded and the page is drawn several times.
 * The loader's jobs are held and run between the frames, so loading keeps step with the drawing.
 */
#include <cstdio>

#include "app/jobs.h"
#include "home/front_page.h"
#include "offscreen.h"
#include "platform/text.h"
#include "pv/base/file.h"
#include "pv/base/image.h"
#include "shared/command.h"
#include "store/store.h"
#include "ui/ui_frame.h"
#include "ui/ui_impl.h"
#include "worlds/world_files.h"
#include "worlds/world_pictures.h"
#include "worlds/worlds.h"

namespace {

int failed(const std::string& text) {
  std::fprintf(stderr, "%s\n", text.c_str());
  return 1;
}

}  // namespace

// The worlds of a program's folder as the front page shows them, without a window.
int homeCommand(tools::Arguments& arguments) {
  using namespace pvw;
  int width = 1560, height = 1080;
  // A number that cannot be read leaves its default: "800" gives 800 by 1080.
  if (const auto size = arguments.option("--size")) std::sscanf(size->c_str(), "%dx%d", &width, &height);
  const std::string out = arguments.option("--out").value_or("out/home.png");
  const std::string road = arguments.option("--road").value_or("");
  const double resumeM = arguments.number("--resume", 0), scroll = arguments.number("--scroll", 0);
  // -1 stands for no start point, because 0 is a place one can ask for.
  const double start = arguments.number("--start", -1);
  const bool imperial = arguments.flag("--imperial");
  platform::gpu::Device device;
  if (const std::string error = openDevice(arguments, device); !error.empty()) return failed(error);
  const std::string folder = arguments.next().value_or("build/dev/bin");

  platform::useShippedFontsOnly();
  Offscreen picture;
  if (const std::string error = picture.make(device, width, height); !error.empty()) return failed(error);
  Ui ui;
  if (!ui.createDevice(device, picture.commands) || !ui.bindTarget(picture.target, width, height))
    return failed(ui.error);

  Store store("", "out/cache");
  store.contentFolder = pv::joinPath(folder, "content");
  JobQueue loader(JobQueue::AtStop::drop);
  loader.holdJobs();
  Worlds worlds;
  worlds.store = &store;
  worlds.loader = &loader;
  worlds.featuring = false;
  // The progress belongs to this one fixed id, whichever world --road names.
  if (resumeM > 0)
    worlds.rideProgress = pv::withRideProgress(pv::Json::object(), "td-banff-water-start", resumeM, 1e6, 1);
  loadLocalCatalogues(worlds, pv::joinPath(folder, "looks"));
  requestHomeData(worlds);

  FrontPage front;
  // Looks the road up in worlds.list, so the catalogues have to be loaded before.
  if (!road.empty()) openWorldPage(worlds, ui, worlds.list.indexOf(road));
  // What a frame asks of the loader can run at the start of the next round. Only the picture of
  // the fourth round is read back.
  for (int i = 0; i < 4; ++i) {
    loader.runWaiting();
    refreshFrontPage(front, worlds, ui, {.imperial = imperial});
    // Set once, after two rounds have loaded and drawn the page.
    if (i == 2 && start >= 0) ui.setStartPoint(ui.selectedWorld, start);
    // Repeated in each round, so the last picture has the wanted scroll whatever the frames before
    // did to it.
    ui.impl->scrollTarget = static_cast<float>(scroll);
    ui.impl->scrollJump = true;
    ui.impl->focusVisible = false;
    UiFrame frame;
    frame.imperial = imperial;
    showFrontPage(front, frame);
    ui.frame(frame, 0.1, Ui::Background::Clear);
  }
  std::vector<std::uint8_t> rgba;
  if (const std::string error = picture.take(rgba); !error.empty()) return failed(error);
  pv::makeParentDirs(out);
  return pv::writePng(out, width, height, rgba.data()) ? 0 : failed("cannot write " + out);
}
