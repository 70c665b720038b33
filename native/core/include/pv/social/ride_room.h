#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "pv/base/json.h"

// Alone, in the open room of a world, or with friends: which room a ride takes, and what the rider reads of
// it.
namespace pv::social {

// A ride to join. Without an instance it is none.
struct RideTarget {
  std::string world;
  std::string instance;  // the room's
  std::string title;
  std::string code;  // of a private ride

  explicit operator bool() const { return !instance.empty(); }
};

struct RoomChoice {
  std::string instance;     // "": none, the rider is alone
  bool quiet = false;       // a road of the rider's own, where nobody else is expected
  bool joinedRide = false;  // the room of the ride that the rider joined
};

// simRiders: test riders that the service shall add. explicitInstance: a developer's choice, or "".
RoomChoice chooseRoomInstance(const std::optional<RideTarget>& joined, std::string_view world,
                              std::int32_t simRiders, const std::string& explicitInstance);
std::string roomStateLabel(std::string_view state, bool quiet);

// A ride code has eight letters and digits (the code of a ride link has six, see pv::links).
bool isFullRideCode(std::string_view typed);
std::string normalizeRideCode(std::string_view typed);  // "ab 12-cd34" is "AB12CD34"
std::string formatRideCode(std::string_view code);      // "AB12-CD34"

RideTarget rideTargetFromGroupRide(const Json& answer, bool joinable);
RideTarget rideTargetFromPrivateRide(const Json& answer, const std::string& world);
RideTarget rideTargetFromResolvedCode(const Json& answer, const std::string& code);

// Below the button that chooses how to ride.
std::string rideModeLabel(const std::optional<RideTarget>& joined, std::string_view world, bool openRide);
std::string ridingNowLabel(std::int32_t count);  // "" when nobody does
// What there is of the three, with dots between.
std::string joinWithDots(const std::string& first, const std::string& second, std::int32_t count);

// The shared road with this reference, or null.
Json findRouteCreation(const Json& creations, std::string_view ref);

}  // namespace pv::social
