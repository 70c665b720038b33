#include "app/frame_view.h"

#include <algorithm>

#include "app/app.h"
#include "app/world_change.h"
#include "platform/clock.h"
#include "ride/ride_frame.h"

namespace pvw {
namespace {

void fillLoadingView(const App& app, LoadingView& view) {
  const WorldLoad::Status status = app.worldLoad.status();
  view.name = worldTitle(app, app.options.worldId);
  view.status = status.text;
  view.message = status.error;
  view.progress = std::max(0.0, status.fraction);
}

}  // namespace

UiFrame fillFrameView(App& app) {
  UiFrame frame;
  refreshFrontPage(app.front, app.worlds, app.ui,
                   {platform::nowSeconds(), app.options.offline, app.run.imperial});
  app.front.home.savedRoads = static_cast<std::int32_t>(app.roads.all().size());
  showFrontPage(app.front, frame);
  fillLoadingView(app, app.views.loading);
  frame.climb = &app.views.loading;
  app.views.roads = app.roads.view();
  frame.roads = &app.views.roads;
  if (app.run.phase == Phase::riding) showRide(app, frame);
  if (app.run.servicesStarted) showServices(app, frame);
  frame.rideScreen = &app.views.rideScreen;
  frame.imperial = app.run.imperial;
  frame.fullscreen = app.window && app.window->fullScreen();
  return frame;
}

}  // namespace pvw
