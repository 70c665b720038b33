#pragma once
#include <vector>

#include "home/loading_view.h"
#include "live/live_view.h"
#include "pv/math/vector.h"
#include "ride/ride_hud.h"
#include "ride/screens/ride_screen_settings.h"
#include "sensors/scripted_sensors.h"
#include "ui/ui_frame.h"

namespace pvw {

// A plausible ride, made up from nothing: a road of 14 km with two climbs, half of it ridden. Fills every record
// that the screens around a ride read, for pictures of what seldom happens and for tests. Change what you like
// before showing it.
struct SampleRide {
  explicit SampleRide(int sensorCount = 4);  // that can be heard
  SampleRide(const SampleRide&) = delete;

  void happen();         // a lap, a race, commentary, a summit, company and the stage's end, all at once
  void rideTimeTrial();  // at a check
  void finishRace();
  void losePower();
  void awaitPower();
  void show(UiFrame& frame) const;

  std::vector<float> elevations;
  std::vector<pv::float2> road;  // seen from above
  RideHud hud;
  RideSummary summary;
  LoadingView loading;
  ScriptedSensors sensors;
  LiveView live;
  SkyView sky;
  RideScreenView blocks;
};

}  // namespace pvw
