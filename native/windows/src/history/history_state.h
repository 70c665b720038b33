#pragma once
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "history/history_host.h"
#include "history/ride_importer.h"
#include "pv/training/ride_metrics.h"
#include "toolbox/jobs.h"

namespace pvw {

// The metrics of the listed rides, and of the rides whose files a job has still to read.
struct RideMetricsShelf {
  struct Request {
    std::string rideId;
    bool fileOnThisPc = false;  // else it is in the account
  };

  std::map<std::string, pv::RideMetrics> rows;   // of every listed ride
  std::map<std::string, pv::RideMetrics> known;  // out of files: analytics.json
  std::set<std::string> failed;                  // no usable file; not tried again
  std::vector<Request> queue;
};

// What the history's own files keep between frames and no screen reads. Main thread.
struct HistoryState {
  // The job's result comes back to the main thread; none when the job threw or was cancelled.
  template <typename Job, typename Then>
  void post(Job job, Then then) const {
    const auto result = std::make_shared<std::optional<decltype(job())>>();
    host.post([job = std::move(job), result] { *result = job(); },
              [then = std::move(then), result](bool ran) { then(ran ? std::move(*result) : std::nullopt); });
  }

  HistoryHost host;
  std::string folder;
  bool opened = false;
  RequestNumber request = 0;  // of the action that is being handled
  double lastSync = 0;        // seconds; while an exchange runs it is now
  std::string syncedRides;    // how many came from elsewhere by then; a change is a reason for the next
  bool syncWanted = false;    // as soon as the network may be asked
  bool rideWasSaved = false;  // and waits for its exchange, whatever the network is said to be

  RideImporter importer;
  RideMetricsShelf metrics;
  std::int32_t importedRides = 0;           // of the rider, on this PC
  JobQueue reader{JobQueue::AtStop::drop};  // the last member: it ends before what it reads
};

}  // namespace pvw
