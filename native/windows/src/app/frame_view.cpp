#include "app/frame_view.h"

#include "app/app.h"
#include "app/pace_link.h"
#include "app/world_change.h"
#include "platform/clock.h"
#include "ride/ride_frame.h"
#include "worlds/world_pictures.h"

namespace pvw {
namespace {

const RouteProfile* routeOf(const App& app, const std::string& worldId) {
  const RouteEntry* own = app.roads.at(app.roads.find(worldId));
  return own ? &own->profile : app.worlds.profile(worldId);
}

void fillLoadingView(App& app, LoadingView& view) {
  const WorldLoad::Status status = app.worldLoad.status();
  const std::int32_t index = app.worlds.list.indexOf(app.road.id());
  view = {};
  view.name = roadTitle(app);
  if (index >= 0) {
    const pv::WorldEntry& world = app.worlds.list.worlds[static_cast<std::size_t>(index)];
    view.subtitle = world.location;
    view.length = world.distanceM;
    view.ascent = world.ascentM;
    view.picture = cardPicture(app.worlds, index);
  }
  if (const RouteProfile* road = routeOf(app, app.road.id()); road && road->loaded) {
    view.length = road->totalDistance;
    view.ascent = road->elevationGain;
    view.outline = &road->track;
  }
  view.status = status.text;
  view.message = status.error;
  view.progress = status.fraction;
}

// None once the rider has ridden today.
std::optional<pv::HomeWorkout> workoutToday(const Services& services) {
  const std::vector<RideRow>& rides = services.hub.log.rideRows;
  if (!services.workouts.ready || (!rides.empty() && rides.front().day == services.workouts.today())) return {};
  return services.workouts.workoutToday();
}

}  // namespace

UiFrame fillFrameView(App& app) {
  UiFrame frame;
  updateJourneys(app);
  refreshFrontPage(app.front, app.worlds, app.ui,
                   {.offline = app.options.offline,
                    .imperial = app.rider.imperial(),
                    .workoutToday = workoutToday(app.services)});
  app.front.home.savedRoads = static_cast<std::int32_t>(app.roads.all().size());
  app.front.home.fitnessLine = app.services.hub.fitnessLine();
  showFrontPage(app.front, frame);
  showJourneys(app, frame);
  if (app.ui.page == Page::Loading) fillLoadingView(app, app.views.loading);
  frame.climb = &app.views.loading;
  app.views.roads = app.roads.view();
  frame.roads = &app.views.roads;
  if (app.run.phase == Phase::riding) showRide(app, frame);
  showSky(app, frame);
  if (app.run.servicesStarted) showServices(app, frame);
  showEditing(app, frame);
  if (app.run.servicesStarted) showPacePlan(app, frame);
  frame.live = app.live.view(platform::nowSeconds());
  frame.community = &app.socialScreens.state;
  if (app.socialScreens.state.available) frame.worldEditing = &app.socialScreens.state.library;
  frame.tiles = &app.studio.state;
  frame.rideScreen = &app.views.rideScreen;
  frame.storage = &app.storage.view;
  if (app.developer.active) frame.developer = &app.developer;
  frame.imperial = app.rider.imperial();
  frame.fullscreen = app.window && app.window->fullScreen();
  if (app.views.sample) app.views.sample(frame);
  return frame;
}

}  // namespace pvw
