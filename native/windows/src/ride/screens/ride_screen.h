#pragma once
#include "ride/ride_hud.h"
#include "ui/ui_impl.h"

namespace pvw {

// What the ride's screen remembers: impl.state<RideScreen>().
struct RideScreen {
  bool simulatedPower = true;  // the rider sets it by keys
  double hiddenAt = -1e9;      // when the figures were, on the clock of Ui::Impl::time
  bool raceCompact = false;    // the race block is one line
  bool mapWhole = false;       // the mini-map shows the whole road
  RouteShapeCache map;
  ProfileCache profile;
};

// ride_keys.cpp
bool rideKeys(Ui& ui, Ui::Impl& impl, const KeyPress& press);
void hideFigures(Ui& ui, bool hidden);

// "12.3 km to the summit  ·  812 m to climb  ·  12:34 since you joined"
std::string roadLine(const RideHud& hud, bool imperial);

// The slider of a rider without sensors, or what to do about one that is missing. Answers where the next block may
// begin.
float powerPanel(Ui::Impl& impl, const UiFrame& frame, float margin);
void missingPowerSheet(Ui& ui, Ui::Impl& impl, UiFrame& frame);

}  // namespace pvw
