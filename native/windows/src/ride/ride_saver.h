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

// Keeps rides on this PC. What could not be written waits here and is tried again. Main thread; a ride that ends
// under way is written on another one, since a disk may take seconds.
class RideSaver {
 public:
  // Null pointers for what is not there; without a store no ride is saved.
  pv::RideStore* store = nullptr;
  const History* history = nullptr;  // completes the records
  KeptRides* kept = nullptr;         // for the next start, if this program doesn't come to save them
  ClientLog* log = nullptr;

  enum class Outcome { saved, notSavable, failed };
  // The id stays the ride's when its saving is tried again.
  Outcome save(const pv::RideRecorder& recorder, const pv::RouteMap& map, pv::RideInfo& info);
  // The recorder makes room for the next lap, so on failure the ride waits here. answered runs once, at once or in
  // deliver.
  void saveUnderWay(const pv::RideRecorder& recorder, const pv::RouteMap& map, pv::RideInfo& info,
                    std::function<void(Outcome)> answered);
  void deliver() { writer_.deliver(); }  // once a frame
  void finishWriting();                  // waits for the disk, but not for ever
  void askToStop() { writer_.askToStop(); }
  bool joinUntil(double nowSeconds) { return writer_.joinUntil(nowSeconds); }
  void retryWaiting();
  // Once a frame: tries them again now and then, for a full disk may have room by now.
  void watch(double nowSeconds);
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
  struct Written {
    KeptRide ride;
    std::string error, problem;  // as below; empty when it went well
  };
  static Written written(pv::RideStore& store, KeptRide ride);
  bool note(const Written& written);
  bool write(const KeptRide& ride) { return note(written(*store, ride)); }
  void keepWaiting(KeptRide ride);
  void writeUnderWay(std::function<KeptRide()> make, std::function<void(Outcome)> answered);
  void writeWaiting();

  std::vector<KeptRide> waiting_;
  int underWay_ = 0;
  double triedAt_ = 0;  // seconds
  JobQueue writer_{JobQueue::AtStop::finish};
};

}  // namespace pvw
