#pragma once
#include <map>
#include <set>
#include <string>
#include <vector>

#include "history/ride_importer.h"
#include "pv/training/ride_metrics.h"
#include "toolbox/due.h"
#include "toolbox/jobs.h"
#include "ui/outcomes.h"

namespace pv {
class RideStore;
}

namespace platform {
struct DialogOwner;
}

namespace pvw {

class TrainingLogLink;
class Ui;

// The metrics of the listed rides, and of the rides whose files a job has still to read.
struct RideMetricsShelf {
  struct Request {
    std::string rideId;
    bool fileOnThisPc = false;  // else it is in the account
  };

  std::map<std::string, pv::RideMetrics> rows;   // of every listed ride
  std::map<std::string, pv::RideMetrics> known;  // out of files: analytics.json
  std::set<std::string> failed;                  // no usable file; not tried again
  std::set<std::string> refused;                 // by the account; not in this run
  std::vector<Request> queue;
  std::set<std::string> asked;  // of these, before
  std::string failedLast;       // the next turn begins behind it
  Due due{filesPause};
};

// What the history's own files keep between frames and no screen reads. Main thread.
struct HistoryState {
  // What open was given; null before.
  Ui* ui = nullptr;
  const platform::DialogOwner* dialogs = nullptr;
  JobQueue* worker = nullptr;
  pv::RideStore* rides = nullptr;
  TrainingLogLink* trainingLog = nullptr;
  std::string folder;
  bool offline = false;

  bool opened = false;
  RequestNumber request = 0;  // of the action that is being handled

  Due ridesDue{ridesPause};   // the exchange with the account
  double syncedAt = 0;        // seconds
  std::string syncedRides;    // how many came from elsewhere by then; a change is a reason for the next
  bool rideWasSaved = false;  // and waits for its exchange, whatever the network is said to be

  RideImporter importer;
  RideMetricsShelf metrics;
  std::int32_t importedRides = 0;           // of the rider, on this PC
  double maxHr = 0, restHr = 0;             // by which the list was made
  JobQueue reader{JobQueue::AtStop::drop};  // the last member: it ends before what it reads
};

}  // namespace pvw
