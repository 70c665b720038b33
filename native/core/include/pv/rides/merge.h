#pragma once
#include <set>
#include <string>
#include <vector>

#include "pv/base/json.h"

namespace pv {

// All places that know rides of the rider. The first one that has a ride wins.
struct RideLists {
  std::vector<Json> localRides = {}, accountRows = {}, trainingLogRides = {}, importedRides = {};
  std::set<std::string> hidden = {};               // deleted by the rider
  std::set<std::string> uploadedActivityIds = {};  // what this PC's rides are called in the training log
};
// The rider's log: each ride once, newest first.
std::vector<Json> mergeRideLists(const RideLists& lists);
bool rideNewerFirst(const Json& a, const Json& b);

// The training log's list of hidden rides as plain ride ids.
std::vector<std::string> hiddenRideIds(const std::vector<std::string>& texts);

}  // namespace pv
