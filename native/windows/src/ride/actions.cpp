#include "ride/actions.h"

#include "app/app.h"
#include "app/leave.h"
#include "app/world_change.h"
#include "home/home.h"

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
