#pragma once
#include <memory>
#include <string>

#include "pv/base/json.h"
#include "pv/stage/stage_build.h"
#include "pv/world/package_tiers.h"

namespace pv {
struct SceneData;
}

namespace pvw {

class Store;

// Who hears how a world is prepared: the loading page and the console, or nobody.
class PrepareSink {
 public:
  virtual ~PrepareSink() = default;
  virtual void say(const std::string&) {}                               // a line for the console
  virtual void status(const std::string&, double /*fraction*/ = -1) {}  // -1: no figure
  void progress(const std::string& text) {                              // both
    say(text);
    status(text);
  }
  virtual void fail(const std::string&) {}     // why there will be no world, with all details
  virtual void explain(const std::string&) {}  // the same in a sentence for the rider, where there is one
};

// What to prepare and how. The next stage of a ride is prepared while the rider is still on the last one; the
// fields at the end are what it does otherwise.
struct PrepareInput {
  std::string worldId;
  pv::DetailTier tier = pv::DetailTier::high;
  std::string looksFolder;
  pv::StageBuildOptions build;  // its progress is set here

  std::string fetchedLookSource = "remote";
  bool keepRoute = false;  // the road's document goes to the cache too
};

struct PreparedWorld {
  std::shared_ptr<pv::SceneData> stage;  // null: the sink was told why
  pv::Json manifest;                     // also of a world that failed later
  double downloadMs = 0, buildMs = 0;
};

// From a world's id to what can be ridden: fetches what is missing, opens, merges, builds. Takes seconds to
// minutes; runs on a thread that owns the store meanwhile.
PreparedWorld prepareWorld(Store& store, const PrepareInput& input, PrepareSink& sink);

}  // namespace pvw
