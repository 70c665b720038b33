#pragma once
#include <functional>
#include <optional>

#include "home/loading_view.h"
#include "ride/hud_model.h"
#include "ride/screens/ride_screen_settings.h"
#include "roads/roads_view.h"
#include "ui/ui_frame.h"

namespace pvw {

struct App;

// Records for the screens that no module keeps itself.
struct FrameViews {
  LoadingView loading;
  HudModel ride;
  RoadsView roads;
  bool journeyOpen = false;                    // its page, in the last frame
  std::optional<SkyView> sky;                  // none without a sky that changes
  RideScreenView rideScreen;                   // for this run: the rider's settings keep it
  std::function<void(UiFrame& frame)> sample;  // of a capture: made-up records in place of the real ones
};

void refreshViews(App& app);  // once a frame: each owner brings up to date what the screens read of it
// What the screens may read now.
UiFrame frameView(const App& app);
void showTraining(const App& app, UiFrame& frame);  // of it the rides, workouts and kits

}  // namespace pvw
