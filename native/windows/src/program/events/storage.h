#pragma once
#include <set>
#include <string>
#include <vector>

#include "worlds/storage_view.h"
#include "worlds/world_jobs.h"

namespace pvw {

struct App;
struct Click;

// The downloaded worlds: which there are, and making room. Main thread.
struct Storage {
  StorageView view;
};

std::vector<Click> storageClicks(App& app);

std::set<std::string> worldsInUse(const App& app);  // none but in a ride, or while one is loaded
void fillStorageView(StorageView& view, const StorageReport& report, const std::set<std::string>& inUse);

}  // namespace pvw
