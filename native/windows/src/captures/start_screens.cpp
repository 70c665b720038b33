#include "app/app.h"
#include "captures/screens.h"

namespace pvw {
namespace {

bool showHome(CaptureRun&, App& app) {
  app.ui.showPage(Page::Home);
  return true;
}

bool showLoading(CaptureRun&, App& app) {
  app.worldLoad.setStatus("Checking " + app.options.worldId + "…");
  app.ui.showPage(Page::Loading);
  return true;
}

}  // namespace

std::vector<ScreenCapture> startCaptures() {
  return {{.name = "home", .setUp = showHome}, {.name = "loading", .setUp = showLoading}};
}

}  // namespace pvw
