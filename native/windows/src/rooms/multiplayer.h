#pragma once
#include <optional>
#include <string>

#include "pv/base/json.h"
#include "pv/social/ride_room.h"
#include "ride/ride_choice.h"
#include "rooms/session.h"

namespace pv {
struct Ride;
}

namespace pvw {

class Company;
class Rider;
struct HudRoom;

// Riding with others: when there is a session, with which room, and what the ride shows of it. Main thread.
class Multiplayer {
 public:
  // --- from the command line ---
  std::string serverUrl;
  int simulatedRiders = 0;  // that the server adds
  int syntheticRiders = 0;  // above 0: a room inside the program
  std::string instance;     // a room by its name
  int lodBias = 0;

  explicit Multiplayer(RideChoice& choice) : choice_(choice) {}

  // Before a ride: with friends, a group or a race; none: as the rider has chosen. The room of what was joined
  // holds on all roads of the ride, and whatever is chosen there says nothing about the next one.
  void enterRoom(const pv::social::RideTarget& joined);
  bool on() const { return joinedOn_.value_or(choice_.openToOthers()); }

  struct RideContext {
    std::string world, worldVersion;
    float routeM = 0;
    float lapM = 0;                // 0 on no loop
    bool signedIn = false;         // and online
    const Rider* rider = nullptr;  // the session's thread asks for the token
    bool pumped = false;           // the frames are the clock: for pictures
  };
  // The company has the people of the room from now on.
  void beginRide(Company& company, const pv::Ride& ride, const RideContext& context);
  void endRide();

  const pv::social::RoomChoice& room() const { return room_; }  // of the ride that began last

  void toggle();  // in a ride: with others, or alone

  std::vector<RoomEvent> takeEvents() { return session_.takeEvents(); }
  HudRoom view() const;                                       // once a frame
  pv::Json statusBlock(std::size_t drawn, double fps) const;  // for the log; null without a session

  bool joinUntil(double nowSeconds) { return session_.joinUntil(nowSeconds); }

 private:
  void connect();
  void riders(const pv::Ride& ride, float heading, double dt, std::vector<pv::mp::Rider>& list);

  RideChoice& choice_;
  MpSession session_;
  pv::social::RideTarget joined_;
  std::optional<bool> joinedOn_;
  RideContext context_;
  pv::mp::LocalState atStart_;
  std::string state_ = "off";  // while there is no session
  bool riding_ = false;
  pv::social::RoomChoice room_;
  double frameClock_ = 1000;  // seconds
};

}  // namespace pvw
