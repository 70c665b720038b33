#pragma once
#include <map>
#include <set>
#include <string>
#include <vector>

#include "history/ride_importer.h"
#include "history/ride_list.h"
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

class Rider;
class TrainingLogLink;
class Ui;

// The metrics of the listed rides, and the files that a job has still to read for them.
struct RideMetricsShelf {
  std::map<std::string, pv::RideMetrics> rows;  // of every listed ride
  FileMetrics files;
  std::vector<MadeRideList::File> queue;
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
  bool readsBehind = false;

  bool opened = false;
  RequestNumber request = 0;  // of the action that is being handled

  Due ridesDue{ridesPause};   // the exchange with the account
  double syncedAt = 0;        // seconds
  std::string syncedRides;    // how many came from elsewhere by then; a change is a reason for the next
  bool rideWasSaved = false;  // and waits for its exchange, whatever the network is said to be

  RideImporter importer;
  std::string importFor;  // the rider whose import ran last; "": nobody was signed in
  RideMetricsShelf metrics;
  std::int32_t importedRides = 0;  // of the rider, on this PC
  bool ftpKnown = false;
  std::int32_t today = 0;
  double maxHr = 0, restHr = 0;             // by which the list was made
  std::string listedFor;                    // the rider whose list it is
  bool listWanted = false;                  // something has changed since the list was begun
  bool listBegun = false;                   // the reader makes one
  JobQueue reader{JobQueue::AtStop::drop};  // the last member: it ends before what it reads
};

}  // namespace pvw
