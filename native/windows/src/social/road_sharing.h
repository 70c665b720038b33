#pragma once
#include <string>

#include "rooms/room_requests.h"

// The rider's own roads on their way to other riders, and theirs to this PC. Both block: for workers.
namespace pvw {

class Rider;

// Where roads are kept, whose they are, and in which units they are told about. Copied into each job.
struct RoadShelf {
  std::string routes;
  std::string rider;  // the account's id
  bool imperial = false;
};
RoadShelf shelfOf(const std::string& routes, const Rider* rider);  // null: nobody's

// Sends the road, or only what is new about it, and answers its id at the service. One that came from another rider is
// there already.
SharedRoad publishRoad(SocialClient& client, const std::string& session, const RoadShelf& shelf,
                       const std::string& road);

// Answers the kept road's id on this PC. An offer's code opens a road that is only shared with a private ride.
SharedRoad fetchRoad(SocialClient& client, const std::string& session, const RoadShelf& shelf,
                     const RoomDesk::Offer& offer);

}  // namespace pvw
