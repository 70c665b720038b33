#pragma once
#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "pv/mp/protocol.h"
#include "pv/mp/rider.h"

namespace pv::mp {

// One of the riders nearest to the user.
struct NearRider {
  std::int32_t id = 0;
  std::string name;
  bool synthetic = false;
  float gap = 0;  // metres, positive ahead
};

// Who is in the room and where: names from its roster, places from its batches. Samples come a little old and
// a few times a second; sample makes smooth riding of them. The session's thread changes it, sample may be
// called from any.
class RoomRiders {
 public:
  RoomRiders();

  // A new room, and its roster is still to come.
  void clear();
  void clearPeers();
  void takeRoster(const Json& message);
  // now: when the message came. oneWayS: how long it travelled.
  void takeBatch(const std::vector<RiderSample>& samples, std::int32_t userId, double now, double oneWayS);

  // Replaces the riders by those of this frame; dt since the last call. Each room numbers its people anew: by his name a
  // rider has the same id in the next one.
  void sample(double now, float dt, std::vector<Rider>& riders);
  // Everybody who was heard of lately, the nearest first.
  std::vector<NearRider> nearTo(float userDistance, float lapM, double now) const;  // lapM: 0 on no loop

 private:
  struct Entry {
    std::string name;
    bool synthetic = false;
  };
  struct Peer {
    RiderSample heard;
    double sampledAt = 0;
    float distance = 0, speed = 0, lane = 0;  // smoothed
    float phase = 0;
    bool smoothed = false;
    bool synthetic = false;
  };
  void enter(const Json& value);
  const Entry* find(std::int32_t id) const;

  std::map<std::int32_t, Entry> roster_;  // changed, and read without the lock, by the session's thread alone
  mutable std::mutex mutex_;              // for both
  std::vector<Peer> peers_;               // in the order in which they were first heard of
};

}  // namespace pv::mp
