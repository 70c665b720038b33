#pragma once
#include "ride/ride_hud.h"

namespace pvw {

// What can be done with a ride at its end.
enum class RideEnd {
  Save,
  RollOut,    // behind a race's finish: that ride is saved, and this one is short
  NotLogged,  // it does not count, and the summary says why
  TooShort,
  NeverSaved,  // this session saves no rides
};
RideEnd rideEnd(const RideSummary& summary);

}  // namespace pvw
