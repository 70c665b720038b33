#pragma once
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "pv/rides/library.h"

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
  std::string libraryPath;       // "": not kept
  std::mutex libraryFile;        // taken before mutex: see saveRideLibrary
  bool cloudRidesKnown = false;  // all were fetched since the program started

  std::string syncMessage;  // of the last exchange with the account; empty when all went well
  std::string syncNotice;   // what became of saved rides, to be shown once

  // By the account, and why. Left alone until the next start, or until the rider asks; rides until the next save.
  std::map<std::string, std::string> refusedRides, refusedCharts, refusedDeletions;
  void forgetRefusals() { refusedRides = refusedCharts = refusedDeletions = {}; }
  std::string failedRide, failedChart;  // the last one; the next exchange begins behind it
  std::set<std::string> sentRides;      // in this run: once is enough

  // Rides that are gone, or have got an owner: what was read of them goes.
  std::vector<std::string> forgetIds;
};

}  // namespace pvw
