#pragma once
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "pv/rides/recorder.h"
#include "ride/kept_rides.h"

namespace pv {
class RideStore;
struct RouteMap;
}  // namespace pv

namespace pvw {

class ClientLog;
class History;

// Keeps rides on this PC. What could not be written waits here and is tried again. Main thread.
class RideSaver {
 public:
  // Null pointers for what is not there; without a store no ride is saved.
  pv::RideStore* store = nullptr;
  const History* history = nullptr;  // completes the records
  KeptRides* kept = nullptr;         // for the next start, if this program doesn't come to save them
  ClientLog* log = nullptr;

  enum class Outcome { saved, notSavable, failed };
  // Keep: the recorder makes room for the next lap, so on failure the ride's record waits here.
  enum class IfItFails { leaveIt, keepIt };
  // The id stays the ride's when its saving is tried again.
  Outcome save(const pv::RideRecorder& recorder, const pv::RouteMap& map, pv::RideInfo& info,
               IfItFails then = IfItFails::leaveIt);
  void retryWaiting();
  std::size_t waiting() const { return waiting_.size(); }

  // The ride as it would be saved now, in case it never comes to that. Gives it its id.
  void keep(const pv::RideRecorder& recorder, const pv::RouteMap& map, pv::RideInfo& info,
            std::optional<RidePlace> place);
  void discard(const std::string& id);
  // What programs left behind that ended without a word becomes saved rides, or waits as others do.
  std::vector<KeptRide> takeLeftBehind();

  std::string error;      // of the last save; empty when it went well
  std::string problem;    // the same for the rider: "The disk is full."
  bool newRides = false;  // for the account to fetch; whoever sends them clears it

 private:
  bool write(const KeptRide& ride);

  std::vector<KeptRide> waiting_;
};

}  // namespace pvw
