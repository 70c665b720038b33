#pragma once
#include <memory>

#include "pv/base/json.h"

namespace pv {
class RideStore;
}

namespace pvw {

class AccountClient;
class RideImporter;
class TrainingLogLink;
struct HistoryShared;

// What one exchange of rides and training settings with the account works on. The pointers outlive it.
struct RideSyncJob {
  AccountClient* account = nullptr;
  std::shared_ptr<HistoryShared> shared;
  RideImporter* imports = nullptr;
  pv::RideStore* rides = nullptr;          // may be null
  TrainingLogLink* trainingLog = nullptr;  // the same

  pv::Json training = {};  // this PC's settings as the profile holds them: maxHr, restHr, planStart, at
  double stamp = 0;        // for writing them

  bool afterSave = false;  // the rider has just saved a ride, and is told what becomes of it
  double seconds = 5;      // then other jobs of the worker have their turn, and the next exchange goes on
};

// Reads what changed in the account, sends deletions, rides and their samples, and settles the training
// settings. What the account took is written down at once. Blocks; on the worker.
void runRideSync(const RideSyncJob& job);

// Writes the library as it is now, without holding the mutex while the disk works.
void saveRideLibrary(HistoryShared& shared);

}  // namespace pvw
