#pragma once
#include <string>
#include <vector>

#include "pv/base/file.h"
#include "pv/base/json.h"
#include "pv/rides/recorder.h"

namespace pv {
class RideStore;
struct RouteMap;
}  // namespace pv

namespace pvw {

class ClientLog;
class TrainingHub;

// Keeps rides on this PC. What could not be written waits here and is tried again. Main thread.
class RideSaver {
 public:
  // Null pointers for what is not there; without a store no ride is saved.
  pv::RideStore* store = nullptr;
  const TrainingHub* hub = nullptr;  // adds the training metrics
  ClientLog* log = nullptr;

  enum class Outcome { saved, notSavable, failed };
  // Keep: the recorder makes room for the next lap, so on failure the ride's record waits here.
  enum class IfItFails { leaveIt, keepIt };
  // The id stays the ride's when its saving is tried again.
  Outcome save(const pv::RideRecorder& recorder, const pv::RouteMap& map, pv::RideInfo& info,
               IfItFails then = IfItFails::leaveIt);
  void retryWaiting();
  std::size_t waiting() const { return waiting_.size(); }

  std::string error;      // of the last save; empty when it went well
  bool newRides = false;  // for the account to fetch; whoever sends them clears it

 private:
  struct Ride {
    pv::Json record;
    pv::Bytes fit;
  };
  Ride make(const pv::RideRecorder& recorder, const pv::RouteMap& map, pv::RideInfo& info) const;
  bool write(const Ride& ride);

  std::vector<Ride> waiting_;
};

}  // namespace pvw
