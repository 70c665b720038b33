#include "ride/actions.h"

#include <algorithm>

#include "app/app.h"
#include "app/leave.h"
#include "app/world_change.h"
#include "gpx/road_actions.h"
#include "home/home.h"
#include "ride/ride_state.h"

namespace pvw {
namespace {

void back(App& app, const UiAction&) {
  if (app.worldLoad.state() == WorldLoadState::failureShown) endRide(app, RideCounts::no);
}

void endThisRide(App& app, const UiAction&) {
  if (app.run.phase != Phase::riding) return;
  endRide(app, RideCounts::yes);
  app.run.quitRequested |= app.run.quitAfterRide;
}

void setCamera(App& app, const UiAction& action) {
  chooseCamera(app.rideState, std::clamp(action.index, 0, 2));
}
void nextCamera(App& app, const UiAction&) {
  chooseCamera(app.rideState, (app.rideState.cameraMode + 1) % 3);
}
void powerUp(App& app, const UiAction&) {
  changeSimulatedPower(app.options, app.rideState, 10);
}
void powerDown(App& app, const UiAction&) {
  changeSimulatedPower(app.options, app.rideState, -10);
}
void toggleHudItem(App& app, const UiAction& action) {
  app.views.rideScreen.hud ^= static_cast<std::uint32_t>(action.index);
}
void toggleCommentary(App& app, const UiAction&) {
  app.views.rideScreen.commentary = !app.views.rideScreen.commentary;
}
void toggleFullscreen(App& app, const UiAction&) {
  app.window.toggleFullscreen();
}
void switchUnits(App& app, const UiAction&) {
  app.run.imperial = !app.run.imperial;
}
void quit(App& app, const UiAction&) {
  requestQuit(app);
}

struct Row {
  Action kind;
  void (*handle)(App& app, const UiAction& action);
};
constexpr Row rows[] = {
    {Action::HudItem, toggleHudItem},
    {Action::Commentary, toggleCommentary},
    {Action::OpenWorld, openWorld},
    {Action::Ride, rideWorld},
    {Action::Choice, takeChoice},
    {Action::Back, back},
    {Action::DiscardRide, endThisRide},
    {Action::EndRide, endThisRide},
    {Action::FullScreen, toggleFullscreen},
    {Action::Units, switchUnits},
    {Action::Quit, quit},
    {Action::OpenGpx, handleRoadAction},
    {Action::RoadOpened, handleRoadAction},
    {Action::RideRoad, handleRoadAction},
    {Action::RenameRoad, handleRoadAction},
    {Action::DeleteRoad, handleRoadAction},
    {Action::YourRoads, handleRoadAction},
    {Action::Camera, setCamera},
    {Action::NextCamera, nextCamera},
    {Action::PowerUp, powerUp},
    {Action::PowerDown, powerDown},
};

}  // namespace

void handleInterfaceActions(App& app) {
  std::vector<UiAction> actions = app.ui.takeActions();
  for (const UiAction& action : actions)
    for (const Row& row : rows)
      if (row.kind == action.kind) row.handle(app, action);
  wipe(actions);
}

}  // namespace pvw
