#pragma once
#include <memory>
#include <stop_token>

#include "worlds/store/store.h"

namespace pvw {

struct App;

// The program's two ways to the content server: one for the world that is loaded, one for the pages' jobs.
// Each is made when it is first needed and lives as long as the program.
struct Stores {
  std::unique_ptr<Store> ride, loader, stages;
  std::stop_source stop;  // ends every request of both
};

// With the developer's own world folder, and a line in the session's log for each event of the network.
Store& ensureRideStore(App& app);
// For jobs of App::loader, which run one at a time. Make it on the main thread.
Store& ensureLoaderStore(App& app);
// Another one, for what must be there without the network.
std::unique_ptr<Store> makeOfflineStore(App& app);
// For jobs of App::stageWork.
Store& ensureStageStore(App& app);

}  // namespace pvw
