#pragma once
#include <memory>
#include <set>
#include <stop_token>
#include <string>
#include <vector>

#include "roads/roads_view.h"
#include "toolbox/jobs.h"

namespace pvw {

struct App;

// Where the terrain model comes from.
struct TerrainSource {
  std::string server;
  std::string cacheFolder;
  bool offline = false;
};

// Keeps the climbs of the rider's roads as they are ridden: by a new import where an older one kept the road,
// from a terrain model where its file has no heights. One road after the other, on a thread of its own; the
// rest is the main thread's.
class RoadHeights {
 public:
  RoadHeights();
  ~RoadHeights();

  // Starts for each road without heights that was not tried in this run, and answers their ids.
  std::vector<std::string> fill(const std::vector<RouteEntry>& roads, const std::string& routesFolder,
                                const TerrainSource& source);

  // Starts for each road that an older import kept.
  void renew(const std::vector<RouteEntry>& roads, const std::string& routesFolder);

  struct Result {
    std::string id;
    std::string error;     // for the log; empty: the road has its heights now
    bool renewed = false;  // by a new import, not from the terrain model
  };
  std::vector<Result> take();  // those that ended since the last call
  std::string status() const;  // of the road that is read; else ""

  void askToStop();
  bool joinUntil(double nowSeconds) { return queue_.joinUntil(nowSeconds); }

 private:
  struct Shared;
  std::shared_ptr<Shared> shared_;
  std::set<std::string> tried_, renewed_;
  std::stop_source stop_;
  JobQueue queue_{JobQueue::AtStop::drop};
};

// Once a frame on the start page.
void followRoadHeights(App& app);

}  // namespace pvw
