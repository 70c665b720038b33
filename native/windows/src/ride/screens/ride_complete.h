#pragma once
#include "ride/ride_hud.h"

namespace pvw {

// What can be done with a ride at its end.
enum class RideEnd {
  Save,
  NotLogged,  // it does not count, and the summary says why
  TooShort,
  NeverSaved,  // this session saves no rides
};
RideEnd rideEnd(const RideSummary& summary);

}  // namespace pvw
