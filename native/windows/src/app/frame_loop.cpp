#include "app/frame_loop.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>

#include "app/app.h"
#include "app/input_router.h"
#include "app/world_change.h"
#include "platform/clock.h"

namespace pvw {
namespace {

constexpr double longestStep = 0.1;

void rest(int ms) {
  std::this_thread::sleep_for(std::chrono::milliseconds(ms));
}

void keepMachineAwake(App& app) {
  const bool riding = app.run.phase == Phase::riding && app.run.servicesStarted && !app.rideState.paused;
  app.awake.set(riding);
  app.window->setKeepScreenOn(riding);
}

void homeTurn(App& app, double) {
  if (!app.run.uiOn) return startWorldLoad(app, app.options.worldId);
}

void loadingTurn(App& app, double) {
  if (app.worldLoad.state() == WorldLoadState::loaded) takeLoadedWorld(app);
  if (app.worldLoad.state() == WorldLoadState::failed) showLoadFailure(app);
  if (!app.run.uiOn) rest(30);
}

void rideTurn(App&, double) {}

}  // namespace

double frameStep(double seconds, double refreshHz, bool vsync) {
  if (vsync) seconds = std::max(std::round(seconds * refreshHz), 1.0) / refreshHz;
  return std::min(longestStep, seconds);
}

void runFrames(App& app) {
  double previous = platform::nowSeconds();
  for (;;) {
    takeInput(app);
    if (app.run.quitRequested) return;
    if (app.run.minimized) {
      rest(50);
      previous = platform::nowSeconds();
      continue;
    }
    const double now = platform::nowSeconds();
    const double seconds = now - previous;
    keepMachineAwake(app);
    switch (app.run.phase) {
      case Phase::home:
        homeTurn(app, std::min(longestStep, seconds));
        break;
      case Phase::loading:
        loadingTurn(app, std::min(longestStep, seconds));
        break;
      case Phase::riding:
        rideTurn(app, seconds);
        break;
    }
    previous = now;
  }
}

}  // namespace pvw
