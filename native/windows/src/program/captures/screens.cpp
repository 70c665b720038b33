#include "program/captures/screens.h"

#include <algorithm>
#include <cmath>

#include "program/app.h"
#include "program/captures/capture_run.h"
#include "program/captures/captures.h"
#include "program/measure/report.h"

namespace pvw {

#define FAMILY(captures) std::vector<ScreenCapture> captures();
#include "program/captures/families.inc"
#undef FAMILY

std::vector<ScreenCapture> allScreenCaptures() {
  std::vector<ScreenCapture> all;
#define FAMILY(captures) std::ranges::copy(captures(), std::back_inserter(all));
#include "program/captures/families.inc"
#undef FAMILY
  return all;
}

namespace {

// Whoever compares reports finds the screens of a rider's account under the one that they are opened from.
std::string_view reportedName(std::string_view name) {
  constexpr std::string_view ofHome[] = {"activity",
                                         "activity-heart",
                                         "activity-power",
                                         "confirm-delete-ride",
                                         "confirm-delete-workout",
                                         "confirm-signout",
                                         "forgot",
                                         "history",
                                         "home-recent",
                                         "import-history",
                                         "import-progress",
                                         "import-summary",
                                         "intervals-connect",
                                         "intervals-connected",
                                         "livestream",
                                         "profile",
                                         "program-detail",
                                         "program-edit",
                                         "program-new",
                                         "programs-mine",
                                         "settings",
                                         "signin-links",
                                         "signup",
                                         "storage",
                                         "training-calendar",
                                         "training-fitness",
                                         "workout-detail",
                                         "workouts"};
  if (name == "hud-workout") return "hud";
  if (name == "pause-settings") return "pause";
  return std::ranges::find(ofHome, name) != std::end(ofHome) ? "home" : name;
}

}  // namespace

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
  pv::Json section = pv::Json::object();
  section.set("file", app.options.capturePath)
      .set("screen", reportedName(name))
      .set("written", run.written());
  section.set("sampleData", known && screen->sampleData);
  const std::vector<pv::WorldEntry>& worlds = app.worlds.list.worlds;
  section.set("worlds", worlds.size());
  section.set("cardPictures",
              std::ranges::count_if(worlds, [](const auto& world) { return world.smallPicture >= 0; }));
  section.set("summary", app.knownRoads.road(app.road.world()).profile != nullptr);
  section.set("imperial", app.rider.imperial());
  section.set("screenIndex", static_cast<int>(app.ui.page))
      .set("dialog", static_cast<int>(app.ui.topSheet()));
  pv::Json roads = pv::Json::array();
  for (const RouteEntry& road : app.roads.all()) {
    const RouteProfile& profile = road.profile;
    roads.push(pv::Json::object()
                   .set("id", road.id)
                   .set("name", road.name)
                   .set("km", std::round(profile.totalDistance / 100) / 10)
                   .set("gainM", std::round(profile.elevationGain))
                   .set("climbs", profile.climbs.size())
                   .set("elevation", road.elevation));
  }
  section.set("routes", roads);
  pv::Json report = diagnosticsReport(app, "capture-ui");
  report.set("capture", section).set("ui", uiReport(app));
  if (known && screen->describe) screen->describe(app, report);
  return run.finish(report);
}

}  // namespace pvw
