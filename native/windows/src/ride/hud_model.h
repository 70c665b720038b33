#pragma once
#include <optional>
#include <string>

#include "ride/ride_hud.h"

namespace pv {
struct Ride;
}

namespace pvw {

class RideSession;
struct RouteProfile;

// Of a ride over several stages the screen shows the whole.
struct WholeCourse {
  std::string title = {};
  double lengthM = 0, alongM = 0;
  const RouteProfile* profile = nullptr;  // null until it is known
};

// What the screen shows of the ride beside the session's own knowledge.
struct HudInput {
  double now = 0;  // seconds
  std::string readout;
  bool accounts = false, signedIn = false;  // whether there are any, and the rider is in one
  std::optional<WholeCourse> course = {};
};

// Writes both records anew. What stays from frame to frame is the power as last shown.
struct HudModel {
  RideHud hud;
  RideSummary summary;
  double powerShownAt = -1;

  void fill(const RideSession& session, const pv::Ride& ride, const HudInput& input);
};

}  // namespace pvw
