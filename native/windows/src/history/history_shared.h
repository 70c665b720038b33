#pragma once
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "pv/base/json.h"
#include "pv/rides/library.h"
#include "pv/training/ride_metrics.h"

namespace pvw {

// Where the history's jobs leave their outcomes for the next frame. Everything but the mutex only with
// the mutex held, and never during a request. Jobs keep it by a shared pointer.
struct HistoryShared {
  std::mutex mutex;
  bool dirty = false;  // the next frame loads the rides anew

  // The signed-in rider, empty when nobody is. A job takes a copy along; when the two differ at its end, the
  // rider has changed and its outcome is dropped.
  std::string userId;

  pv::RideLibrary library;       // the account's rides on this PC, and what the exchange needs
  bool cloudRidesKnown = false;  // fetched since the program started
  bool cloudRidesLoading = false;
  std::string cloudRidesError;

  bool syncRunning = false;
  int syncsLost = 0;        // exchanges in a row in which a request had no answer
  bool syncGoesOn = false;  // the last one stopped only to let other jobs run
  std::string syncMessage;  // of the last exchange with the account; empty when all went well
  std::string syncNotice;   // what became of saved rides, to be shown once
  std::map<std::string, std::string> refusedRides;  // by the account, and why; left alone until the next save
  pv::Json pendingTraining;  // training settings from another device, for the next frame
  std::mutex libraryFile;    // taken before mutex: see saveRideLibrary

  bool analysisRunning = false;
  std::map<std::string, pv::RideMetrics> analysisResults;
  std::vector<std::string> analysisFailures;
  std::vector<std::string> forgetIds;  // rides that are gone
};

}  // namespace pvw
