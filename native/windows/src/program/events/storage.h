#pragma once
#include <set>
#include <string>

#include "worlds/storage_view.h"
#include "worlds/world_jobs.h"

namespace pvw {

struct App;
struct UiAction;

// The downloaded worlds: which there are, and making room. Main thread.
struct Storage {
  StorageView view;
};

bool handleStorageAction(App& app, const UiAction& action);  // "refresh", "remove", "remove-others"

std::set<std::string> worldsInUse(const App& app);  // none but in a ride, or while one is loaded
void fillStorageView(StorageView& view, const StorageReport& report, const Worlds& worlds,
                     const std::set<std::string>& inUse);

}  // namespace pvw
