#pragma once
#include <functional>
#include <memory>
#include <string>

#include "toolbox/turn.h"

namespace pv {
class RideStore;
}

namespace pvw {

class AccountClient;
class RideImporter;
class TrainingLogLink;
struct HistoryShared;

// What one exchange of rides with the account works on. The pointers outlive it.
struct RideSyncJob {
  AccountClient* account = nullptr;
  std::shared_ptr<HistoryShared> shared;
  RideImporter* imports = nullptr;
  pv::RideStore* rides = nullptr;
  TrainingLogLink* trainingLog = nullptr;

  bool afterSave = false;                 // the rider has just saved a ride, and is told what becomes of it
  double seconds = 5;                     // from the first answer; then the next exchange goes on
  std::function<bool()> othersWait = {};  // for the worker: they don't wait for more than a request
};

// What was ridden and imported while nobody was signed in is the next one's who is, whatever his account answers. On the
// worker: years of it take a while.
void giveNobodysRides(HistoryShared& shared, RideImporter& imports, pv::RideStore& rides,
                      const std::string& rider);

// Reads what changed in the account, and sends deletions, rides and their samples. What the account took is written down
// at once. Blocks; on the worker.
TurnEnd runRideSync(const RideSyncJob& job);

// Writes the library as it is now, without holding the mutex while the disk works.
void saveRideLibrary(HistoryShared& shared);

}  // namespace pvw
