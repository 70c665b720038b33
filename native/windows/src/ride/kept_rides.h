#pragma once
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "pv/base/durable_file.h"
#include "pv/base/json.h"
#include "toolbox/jobs.h"

namespace pvw {

// How far the rider has come on a road or a course, for "Resume".
struct RidePlace {
  std::string roadId;
  double atM, lengthM;
};

// A ride as RideStore::save takes it.
struct KeptRide {
  pv::Json record;
  pv::Bytes fit;
  std::optional<RidePlace> place;
};

// Rides that aren't saved yet, each in a file of its own (<id>.riding), which stays locked while its program
// lives. Main thread; a thread of its own writes, since a disk may take seconds.
class KeptRides {
 public:
  explicit KeptRides(std::string folder);

  // make runs on the other thread. Nothing happens once the ride is over.
  void keep(const std::string& id, std::function<KeptRide()> make);
  void over(const std::string& id);  // saved, discarded, or not worth saving

  // Of programs that have ended. They stay kept, by this program now, until they are over.
  std::vector<KeptRide> leftBehind();

  void askToStop() { writer_.askToStop(); }  // what was asked for is still done
  bool joinUntil(double nowSeconds) { return writer_.joinUntil(nowSeconds); }

 private:
  struct Ride {
    std::function<KeptRide()> next;  // not written yet
    pv::LockedFile file;             // the writer's alone
    bool over = false;
  };

  std::string pathOf(const std::string& id) const;
  std::optional<KeptRide> read(const std::string& id) const;
  void writeNext(const std::string& id);
  void remove(const std::string& id);

  const std::string folder_;
  std::mutex lock_;  // guards what follows, but no file
  std::map<std::string, Ride> rides_;
  JobQueue writer_{JobQueue::AtStop::finish};
};

}  // namespace pvw
