#pragma once
#include <optional>
#include <string>
#include <vector>

#include "pv/world/cache.h"
#include "pv/world/package_tiers.h"
#include "worlds/world_events.h"

// What the pages want to know about worlds, found out on the loader thread: each answers with the event that
// tells the main thread. Files that are missing or broken are no error, but an empty answer.
namespace pvw {

class Store;

enum class PictureSize { small, large };
std::optional<WorldEvent> pictureJob(Store& store, const std::string& worldId, const std::string& serverPath,
                                     PictureSize size);
// A picture that was made on this machine.
std::optional<WorldEvent> localPictureJob(const std::string& worldId, const std::string& path,
                                          PictureSize size);

// Whether the world rides without the network. stages: of a world that has some, else null; all must be here.
WorldEvent cachedJob(const Store& store, const std::string& worldId, const std::vector<std::string>* stages);
std::optional<WorldEvent> keptRoute(const Store& store, const std::string& worldId,
                                    const std::vector<std::string>* stages);  // without a request
WorldEvent routeJob(Store& store, const std::string& worldId);
WorldEvent stageRoutesJob(Store& store, const std::string& worldId, const std::vector<std::string>& stages,
                          pv::DetailTier tier);
WorldEvent keptCatalogue(const Store& store);  // what the server told last; no document: nothing yet
std::optional<WorldEvent> catalogueJob(Store& store);

struct StorageReport {
  std::vector<pv::CachedWorld> worlds;
  std::int64_t totalBytes = 0;  // of the whole cache, textures and shaders included
  bool swept = false;
  pv::SweepResult sweep;
};
// Removes first what the request names; an empty one only looks.
StorageReport storageJob(const std::string& cacheRoot, pv::SweepRequest request);

}  // namespace pvw
