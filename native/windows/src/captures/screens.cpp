#include "captures/screens.h"

#include <algorithm>

#include "app/app.h"
#include "captures/capture_run.h"
#include "captures/captures.h"
#include "diagnostics/report.h"

namespace pvw {

#define FAMILY(captures) std::vector<ScreenCapture> captures();
#include "captures/families.inc"
#undef FAMILY

std::vector<ScreenCapture> allScreenCaptures() {
  std::vector<ScreenCapture> all;
#define FAMILY(captures) std::ranges::copy(captures(), std::back_inserter(all));
#include "captures/families.inc"
#undef FAMILY
  return all;
}

int runScreenCapture(App& app) {
  const std::string& name = app.options.captureScreen;
  const std::vector<ScreenCapture> screens = allScreenCaptures();
  const auto screen = std::ranges::find(screens, std::string_view(name), &ScreenCapture::name);
  CaptureRun run(app, {});
  if (screen == screens.end()) {
    app.errors.fail("--capture-screen: unknown screen '" + name + "'");
  } else if (run.startRenderer() && run.startInterface() && screen->setUp(run, app)) {
    run.settle();
    run.takeInterface();
  }
  const bool known = screen != screens.end();
  const std::string_view reported = known && !screen->reportedAs.empty() ? screen->reportedAs : name;
  pv::Json section = pv::Json::object();
  section.set("file", app.options.capturePath).set("screen", reported).set("written", run.written());
  section.set("sampleData", known && screen->sampleData);
  const std::vector<pv::WorldEntry>& worlds = app.worlds.list.worlds;
  section.set("worlds", worlds.size());
  section.set("cardPictures",
              std::ranges::count_if(worlds, [](const auto& world) { return world.smallPicture >= 0; }));
  section.set("summary", app.worlds.profile(app.road.world()) != nullptr);
  section.set("imperial", app.rider.imperial());
  section.set("screenIndex", static_cast<int>(app.ui.page)).set("dialog", static_cast<int>(app.ui.topSheet()));
  pv::Json roads = pv::Json::array();
  for (const RouteEntry& road : app.roads.all()) roads.push(pv::Json::object().set("id", road.id).set("name", road.name));
  section.set("routes", roads);
  pv::Json report = diagnosticsReport(app, "capture-ui");
  report.set("capture", section).set("ui", uiReport(app));
  return run.finish(report);
}

}  // namespace pvw
