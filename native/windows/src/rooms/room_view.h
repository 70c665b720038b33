#pragma once
#include "pv/social/ride_room.h"

namespace pvw {

// How the next ride will be shared, for the screens that let the rider choose.
struct RoomView {
  bool signedIn = false;
  bool sampleData = false;
  bool openRide = true;           // the rider's standing choice: others on the same world may join
  pv::social::RideTarget joined;  // the ride that the next one on its world takes part in
};

}  // namespace pvw
