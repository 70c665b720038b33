#pragma once
#include <functional>
#include <set>
#include <string>

#include "pv/social/ride_room.h"
#include "toolbox/social_client.h"

namespace pvw {

// The requests that open or find a room. They block, for a worker; everything they need comes along as a copy.

struct SharedRoad {
  std::string id;         // "" when it failed
  std::string error;      // for the rider, may be empty
  bool uploaded = false;  // its file went to the service for the first time
};

// What a request may use. The roads' own functions carry a GPX road from rider to rider; without them such
// rides fail with a text.
struct RoomDesk {
  std::string session;
  std::set<std::string> worlds;  // that this PC can ride, the rider's own roads too
  // The road's id at the communities service.
  std::function<SharedRoad(SocialClient& client, const std::string& session, const std::string& road)>
      publishRoad;
  struct Offer {
    std::string creation, sharedBy, code;
    std::string title = {};  // that it was shared with; "" when it isn't known
  };
  // The kept road's id on this PC.
  std::function<SharedRoad(SocialClient& client, const std::string& session, const Offer& offer)> keepRoad;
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
