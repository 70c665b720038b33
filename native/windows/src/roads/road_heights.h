#pragma once
#include <cstdint>
#include <memory>
#include <set>
#include <stop_token>
#include <string>

#include "toolbox/jobs.h"

namespace pvw {

class ClientLog;
class YourRoads;
struct Options;

// Keeps the climbs of the rider's roads as they are ridden: by a new import where an older one kept the road,
// from a terrain model where its file has no heights. One road after the other, on a thread of its own; the
// rest is the main thread's.
class RoadHeights {
 public:
  RoadHeights(const Options& options, YourRoads& roads, ClientLog& log);
  ~RoadHeights();

  // Once a frame on the start page: each road is tried once in a run, and again when the network is back.
  void follow();

  void askToStop();
  bool joinUntil(double nowSeconds) { return queue_.joinUntil(nowSeconds); }

 private:
  void fill();   // the roads without heights
  void renew();  // those that an older import kept

  const Options& options_;
  YourRoads& roads_;
  ClientLog& log_;
  struct Shared;
  std::shared_ptr<Shared> shared_;
  std::set<std::string> tried_, renewed_;
  std::set<std::string> failed_;  // of those that were tried
  std::uint32_t returns_ = 0;     // of the network, when the last one was tried
  std::stop_source stop_;
  JobQueue queue_{JobQueue::AtStop::drop};
};

}  // namespace pvw
