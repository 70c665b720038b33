#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "pv/base/json.h"

namespace pv {
class RideStore;
}

namespace pvw {

class AccountClient;
class RideImporter;
struct HubShared;

// What one exchange of rides and training settings with the account works on. The pointers outlive it.
struct RideSyncJob {
  AccountClient* account = nullptr;
  std::shared_ptr<HubShared> shared;
  RideImporter* imports = nullptr;
  pv::RideStore* rides = nullptr;  // may be null

  // Of the connected training service; empty without one.
  std::function<std::vector<pv::Json>()> trainingLogRides = {};
  std::function<std::vector<std::string>()> hiddenRides = {};

  pv::Json training = {};  // this PC's settings as the profile holds them: maxHr, restHr, planStart, at
  double stamp = 0;        // for writing them
};

// Reads what changed in the account, sends deletions, imported rides and their samples, and settles the
// training settings. Blocks; on the worker. Rides recorded here are sent by uploadPendingRides.
void runRideSync(const RideSyncJob& job);

// Writes the library as it is now, without holding the mutex while the disk works.
void saveRideLibrary(HubShared& shared);

}  // namespace pvw
