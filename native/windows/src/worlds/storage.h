#pragma once
#include <cstdint>
#include <set>
#include <string>
#include <vector>

#include "worlds/world_jobs.h"

namespace pvw {

struct App;
struct UiAction;

// A world that is kept on this PC.
struct StoredWorld {
  std::string id, title;
  std::int64_t bytes = 0;  // what removing it frees
  bool complete = false;   // all of it is here, not only a beginning
  bool inUse = false;      // by the ride
};

// What the storage sheets show.
struct StorageView {
  bool listed = false;  // this PC was looked at
  bool busy = false;    // a removal is running
  bool riding = false;
  std::vector<StoredWorld> worlds = {};  // those in use first, then by size
  std::int64_t totalBytes = 0;      // with what several worlds share
  std::string message = {};  // about the last removal
};

// The downloaded worlds: which there are, and making room. Main thread.
struct Storage {
  StorageView view;
};

bool handleStorageAction(App& app, const UiAction& action);  // "refresh", "remove", "remove-others"

std::set<std::string> worldsInUse(const App& app);  // none but in a ride, or while one is loaded
void fillStorageView(StorageView& view, const StorageReport& report, const Worlds& worlds,
                     const std::set<std::string>& inUse);

}  // namespace pvw
