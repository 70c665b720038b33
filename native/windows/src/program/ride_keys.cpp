#include "program/ride_keys.h"

#include <algorithm>

#include "platform/keys.h"
#include "program/app.h"
#include "ride/ride_state.h"

namespace pvw {
namespace {

using namespace platform;

// From now on the rider chooses the render scale. It begins where the automatic one was, so that the picture
// keeps its size.
void takeOverScale(App& app) {
  RenderScale& scale = app.graphics.scale;
  if (!scale.enabled || scale.manual) return;
  app.graphics.manualScale = scale.scale / std::max(scale.maxScale, 0.001);
  scale.manual = true;
  app.log.event("render-scale", pv::Json::object().set("mode", "manual").set("scale", scale.scale));
}

void stepScale(App& app, double by) {
  takeOverScale(app);
  app.graphics.manualScale = std::clamp(app.graphics.manualScale + by, 0.3, 1.0);
  if (app.renderer) fitRenderer(app);
}

void rideKey(App& app, int key, bool repeat) {
  pv::Ride& ride = app.rideState;
  RideHabits& habits = app.rideSession.habits;
  switch (key) {  // these go on while the key is held
    case keyUp:
    case keyPadPlus:
    case keyPlus:
      return changeSimulatedPower(habits, ride, ride.powerW + 10);
    case keyDown:
    case keyPadMinus:
    case keyMinus:
      return changeSimulatedPower(habits, ride, ride.powerW - 10);
    case '1':
    case '2':
    case '3':
      return chooseCamera(habits, ride, key - '1');
    default:
      break;
  }
  if (repeat) return;
  switch (key) {
    case keyEscape:
    case keySpace:
      ride.paused = !ride.paused;
      return;
    case 'C':
      return chooseCamera(habits, ride, (ride.cameraMode + 1) % 3);
    case keyF11:
      return app.window.toggleFullscreen();
    default:
      return;
  }
}

}  // namespace

void onRideKey(App& app, int key, bool repeat) {
  if (key == 'V') {
    if (!repeat) app.run.vsync = !app.run.vsync;
  } else if (key == keyLeftBracket || key == keyRightBracket) {
    stepScale(app, key == keyLeftBracket ? -0.1 : 0.1);
  } else if (!app.run.uiOn) {
    rideKey(app, key, repeat);
  }
}

}  // namespace pvw
