#pragma once
#include <map>
#include <set>
#include <string>

#include "platform/gpu.h"
#include "pv/world/world_list.h"
#include "worlds/route_profile.h"
#include "worlds/world_events.h"

namespace pvw {

class ClientLog;
class JobQueue;
class Store;

// The worlds that the pages show, and what is known about them. Main thread; only the queue of events is
// shared.
struct Worlds {
  pv::WorldList list;
  pv::Json rideProgress = pv::Json::object();  // see world_files.h
  std::string progressFile = "ride-progress.json";
  pv::FeaturedWorld featured;
  int featuredOn = 0;     // the day of the month; 0: nothing leads yet
  bool featuring = true;  // off for pictures of the page: they show the catalogue's order
  std::map<std::string, RouteProfile, std::less<>> profiles;
  std::set<std::string, std::less<>> notHere;  // worlds that need the network
  WorldEventQueue events;

  // Where requests go. Null: nothing is fetched, as in tests.
  Store* store = nullptr;
  ClientLog* log = nullptr;
  JobQueue* loader = nullptr;
  platform::gpu::Device gpu;  // the loader copies pictures to it; without one the interface does
  bool lowTier = false;
  std::set<std::string, std::less<>> asked;  // what was asked for in this run: nothing is asked for twice…
  std::set<std::string, std::less<>> unanswered;  // …but this, once the network is back
  double askedAgainAt = 0;                        // seconds
  std::set<std::string, std::less<>> deleted;     // in this run; a list that still has them is an older one
  bool askOnce(const std::string& key) { return asked.insert(key).second; }

  const RouteProfile* profile(const std::string& id) const {
    const auto found = profiles.find(id);
    return found == profiles.end() ? nullptr : &found->second;
  }
};

}  // namespace pvw
