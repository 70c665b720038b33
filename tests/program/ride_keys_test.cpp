#include "program/ride_keys.h"

#include "platform/keys.h"
#include "program/app.h"
#include "support.h"

namespace {

using namespace platform;

// What the keys can change.
struct State {
  double powerW = 200;
  int camera = 0;
  bool paused = false;
  bool vsync = true;
  double scale = 1;  // the rider's
  bool operator==(const State&) const = default;
};

std::ostream& operator<<(std::ostream& out, const State& state) {
  return out << state.powerW << " W, camera " << state.camera << (state.paused ? ", paused" : "")
             << (state.vsync ? ", vsync" : "") << ", scale " << state.scale;
}

State after(const std::vector<int>& keys, bool repeat, bool interfaceOn, double powerW) {
  const auto app = std::make_unique<pvw::App>();
  app->run.uiOn = interfaceOn;
  app->graphics.scale.enabled = false;
  app->rideState.powerW = static_cast<float>(powerW);
  for (const int key : keys) pvw::onRideKey(*app, key, repeat);
  return {app->rideState.powerW, app->rideState.cameraMode, app->rideState.paused, app->run.vsync,
          std::round(app->graphics.manualScale * 10) / 10};
}

TEST(ride_keys, table) {
  const struct {
    const char* name;
    std::vector<int> keys;
    bool repeat, interfaceOn;
    State state;
    double powerW = 200;
  } rows[] = {
      {"up", {keyUp, keyPadPlus, keyPlus}, false, false, {.powerW = 230}},
      {"up, held, to the end", {keyUp, keyUp}, true, false, {.powerW = 1250}, 1245},
      {"down to nothing", {keyDown, keyPadMinus, keyMinus}, true, false, {.powerW = 0}, 15},
      {"space", {keySpace}, false, false, {.paused = true}},
      {"Esc, held", {keyEscape}, true, false, {}},
      {"2", {'2'}, false, false, {.camera = 1}},
      {"C after 3", {'3', 'C'}, false, false, {.camera = 0}},
      {"C, held", {'C'}, true, false, {}},
      {"V", {'V'}, false, true, {.vsync = false}},
      {"V, held", {'V'}, true, true, {}},
      {"[ to the end", std::vector<int>(9, keyLeftBracket), true, true, {.scale = 0.3}},
      {"[ [ ]", {keyLeftBracket, keyLeftBracket, keyRightBracket}, false, false, {.scale = 0.9}},
      {"the interface has its own", {keyUp, keySpace, keyEscape, '2', 'C', keyF11}, false, true, {}},
  };
  support::forEachRow(rows, [](const auto& row) {
    EXPECT_EQ(after(row.keys, row.repeat, row.interfaceOn, row.powerW), row.state);
  });
}

TEST(ride_keys, bracketsTakeTheAutomaticScaleOver) {
  const auto app = std::make_unique<pvw::App>();
  app->graphics.scale.scale = 0.6;
  app->graphics.scale.maxScale = 0.8;
  pvw::onRideKey(*app, keyLeftBracket, false);
  EXPECT_TRUE(app->graphics.scale.manual);
  EXPECT_NEAR(app->graphics.manualScale, 0.65, 1e-9);  // of 0.8, and one step down
}

}  // namespace
