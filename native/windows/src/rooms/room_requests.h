#pragma once
#include <set>
#include <string>

#include "pv/social/ride_room.h"
#include "roads/road_sharing.h"

namespace pvw {

// The requests that open or find a room. They block, for a worker; everything they need comes along as a copy.

// What a request may use.
struct RoomDesk {
  std::string session;
  std::set<std::string> worlds;  // that this PC can ride, the rider's own roads too
  RoadShelf shelf;               // GPX roads go from rider to rider
};
struct RoomResult {
  bool ok = false;
  std::string error;            // for the rider
  pv::social::RideTarget room;  // may be none for a group's ride: then it is ridden without one
  std::string world;
  bool roadKept = false;      // a road came to this PC, also when the request failed later
  bool roadUploaded = false;  // for the first time, also when the request failed later
  int status = 0;             // of HTTP; 0 without an answer
};

// Whether nobody can join by this code any more, not even who is told it now.
bool codeIsOver(SocialClient& client, const RoomDesk& desk, const std::string& code);
RoomResult createPrivateRide(SocialClient& client, const RoomDesk& desk, const std::string& world,
                             const std::string& title);
RoomResult resolveRideCode(SocialClient& client, const RoomDesk& desk, const std::string& typed);

struct GroupRideToJoin {
  pv::Json ride;        // with id, title, world and instance
  bool member = false;  // may take the group's own room
  std::string creation = {}, sharedBy = {},
              roadTitle = {};  // of the ride's road, for a world that is not here
};
RoomResult joinGroupRide(SocialClient& client, const RoomDesk& desk, const GroupRideToJoin& group);

}  // namespace pvw
