#pragma once
#include <cstdint>
#include <string>

#include "pv/social/ride_room.h"

namespace pvw {

// How the next ride will be shared, for the screens that let the rider choose.
struct RoomView {
  bool signedIn = false;
  bool sampleData = false;
  bool openRide = true;  // the rider's standing choice: others on the same world may join
  bool busy = false;     // a ride is being opened or joined
  pv::social::RideTarget joined;  // the ride that the next one on its world takes part in
  std::string message;            // an answer, or why it failed
  std::int32_t joins = 0;         // by code, in this run
};

}  // namespace pvw
