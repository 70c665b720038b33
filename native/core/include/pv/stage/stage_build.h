#pragma once
#include <functional>
#include <memory>
#include <string>

#include "pv/base/json.h"

namespace pv {

class Files;
struct Pack;
struct SceneData;

struct StageBuildOptions {
  bool models = true;         // undergrowth, plants and rocks
  bool physicalRoads = true;  // ride the road's own middle line where the package has one
  bool bridges = true, animals = true, venue = true, environment = true;
  bool art = true;  // the land takes the colours of a ground map
  std::string
      farForest;  // a photograph over the far forest: "cover" where the land is wooded, "web" everywhere
  std::function<void(const std::string& text)> progress;  // from the building thread
};

// Makes a package and its look into a place. Card sets and models come from files. What is missing in the
// package costs its feature and leaves a note; a missing main card set throws std::runtime_error with a text
// for the rider.
std::unique_ptr<SceneData> buildStage(std::string worldId, std::shared_ptr<const Pack> pack, Json look,
                                      Files& files, const StageBuildOptions& options);

}  // namespace pv
