#pragma once
#include <memory>
#include <string>
#include <vector>

#include "pv/sky/driver.h"
#include "ride/ride_hud.h"

namespace pvw {

struct App;
struct RiderSettings;
struct Options;
struct Click;

// The light over the road as the rider has chosen it.
struct SkyControls {
  std::shared_ptr<pv::sky::Driver> driver;  // none with --sky 0
  bool headlightUsed = false;               // touched in this ride: its state is shown in daylight too
  bool changed = false;                     // --sky-change has had its moment
  SkyView view;                             // for the screens
};

// The saved choices, where there are any, under the command line's.
pv::sky::Settings skySettings(const Options& options, const RiderSettings* saved, double utcOffsetMinutes);
std::string clockLabel(const pv::sky::Settings& settings);

// What a press of the light's and of the headlight's button makes of them.
enum class LightChoice { withWorldsOwn, ofTheRide };
std::string nextLight(const std::string& light, LightChoice choice);
void pressHeadlight(pv::sky::Settings& settings, bool lit);

// For every new renderer, at the start of a ride, and after a saved choice.
void applySky(App& app);
void beginSky(App& app);         // of a ride
void changeSkyInTime(App& app);  // once a frame
void refreshSky(App& app);       // what the screens show of it, after the ride's figures
std::vector<Click> skyClicks(App& app);

}  // namespace pvw
