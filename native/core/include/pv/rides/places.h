#pragma once
#include <string>

#include "pv/base/json.h"

namespace pv {

struct RideLibrary;

// Where a ride is. The list, the questions, the deletions and the senders ask this and nothing else.
struct RidePlaces {
  enum class Account {
    no,
    waits,  // for its owner's
    has,
    deletionWaits,  // the account has still to hear of it
    deleted,
  };
  bool onThisPc = false;
  std::string owner = {};  // a user's id; empty: nobody's yet
  Account account = Account::no;

  bool inAccount() const { return account == Account::has; }
};
// record: the ride's own on this PC, recorded or imported; null when there is none.
RidePlaces ridePlaces(const RideLibrary& library, const std::string& id, const Json& record);

std::string rideId(const Json& record);  // "" when it has none

// Of a record on this PC: which account it belongs to, and whether that one has taken it. Both are this PC's matter
// and never sent.
std::string rideOwner(const Json& record);
bool accountHasRide(const Json& record);
// Earlier versions took a hotel's sign-in page for the account: it has the ride only if it also lists it.
bool isInAccount(const RideLibrary& library, const Json& record);
void markRideTaken(Json& record, const std::string& owner);  // the account has it now
// A copy with one member changed: records of a list are shared and stay as they are.
Json rideWith(const Json& record, const char* key, const Json& value);

// Whether a rider sees, sends and counts it. Rides without an owner are for whoever signs in; while nobody is
// (""), all are listed.
bool isRideFor(const std::string& rider, const Json& record);

}  // namespace pv
