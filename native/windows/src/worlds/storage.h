#pragma once
#include <set>
#include <string>
#include <vector>

#include "worlds/storage_view.h"

namespace pv {
struct SweepRequest;
}

namespace pvw {

class ClientLog;
class JobQueue;
struct Options;
struct StorageReport;
struct Worlds;

// The downloaded worlds: which there are, and making room. Those in use by a ride stay. While it makes room nothing else
// can be asked for. Main thread.
class Storage {
 public:
  Storage(const Options& options, Worlds& worlds, JobQueue& loader, ClientLog& log)
      : options_(options), worlds_(worlds), loader_(loader), log_(log) {}

  using InUse = std::set<std::string>;
  void look(const InUse& inUse);  // at this PC, for the view
  void remove(const std::string& world, const InUse& inUse);
  void removeOthers(const InUse& inUse);
  void forget(const std::vector<std::string>& worlds);  // they exist no longer

  StorageView view;

 private:
  void sweep(const pv::SweepRequest& request, const InUse& inUse, const std::string& what);
  void take(const StorageReport& report, const InUse& inUse);

  const Options& options_;
  Worlds& worlds_;
  JobQueue& loader_;
  ClientLog& log_;
};

}  // namespace pvw
