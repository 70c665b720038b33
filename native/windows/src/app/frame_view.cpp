#include "app/frame_view.h"

#include <algorithm>

#include "app/app.h"

namespace pvw {
namespace {

void fillLoadingView(const App& app, LoadingView& view) {
  const WorldLoad::Status status = app.worldLoad.status();
  view.name = app.roads.titleOf(app.options.worldId);
  view.status = status.text;
  view.message = status.error;
  view.progress = std::max(0.0, status.fraction);
}

}  // namespace

UiFrame fillFrameView(App& app) {
  UiFrame frame;
  fillLoadingView(app, app.views.loading);
  frame.climb = &app.views.loading;
  app.views.roads = app.roads.view();
  frame.roads = &app.views.roads;
  frame.imperial = app.run.imperial;
  frame.fullscreen = app.window && app.window->fullScreen();
  return frame;
}

}  // namespace pvw
