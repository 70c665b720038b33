#include "worlds/world_loader.h"

#include "toolbox/errors.h"
#include "toolbox/options.h"
#include "worlds/world_folders.h"
#include "worlds/world_load.h"

namespace pvw {
namespace {

class LoadingPage : public PrepareSink {
 public:
  LoadingPage(WorldLoad& page, Errors& errors) : page_(page), errors_(errors) {}
  void say(const std::string& line) override { pvw::say(line); }
  void status(const std::string& text, double fraction) override { page_.setStatus(text, fraction); }
  void fail(const std::string& text) override { errors_.fail(text); }

 private:
  WorldLoad& page_;
  Errors& errors_;
};

}  // namespace

PrepareInput prepareInput(const Options& options, const std::string& worldId) {
  PrepareInput input;
  input.worldId = worldId;
  input.tier = options.tier == "low" ? pv::DetailTier::low : pv::DetailTier::high;
  input.looksFolder = looksFolder(options);
  pv::StageBuildOptions& build = input.build;
  build.models = !options.noModels;
  build.physicalRoads = options.physicalRoads;
  build.bridges = options.bridges;
  build.animals = options.animals;
  build.venue = options.venue;
  build.environment = options.environment;
  build.art = options.art;
  build.farForest = options.farForest;
  return input;
}

PreparedWorld loadWorld(Store& store, const PrepareInput& input, WorldLoad& page, Errors& errors) {
  LoadingPage sink(page, errors);
  PreparedWorld world = prepareWorld(store, input, sink);
  page.setTimes({.downloadMs = world.downloadMs, .buildMs = world.buildMs});
  return world;
}

}  // namespace pvw
