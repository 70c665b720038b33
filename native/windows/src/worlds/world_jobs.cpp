#include "worlds/world_jobs.h"

#include "pv/base/file.h"
#include "pv/world/files.h"
#include "pv/world/world_documents.h"
#include "worlds/store/partial_files.h"
#include "worlds/store/store.h"

namespace pvw {
namespace {

constexpr const char* catalogue = "/worlds/catalog.json";

std::optional<std::string> fetchNewest(Store& store, const std::string& serverPath) {
  Store::Fetch how;
  how.refresh = how.quiet = true;
  return store.fetchPackage(serverPath, how);
}

pv::Json fetchDocument(Store& store, const std::string& worldId, const char* name) {
  const auto path = fetchNewest(store, pv::worldPath(worldId, name));
  return path ? pv::readJsonFile(*path) : pv::Json();
}

bool isHere(const Store& store, const std::string& worldId) {
  const auto manifest = store.localCopy(pv::worldPath(worldId, "manifest.json"));
  return manifest && store.isWhole(pv::readManifest(pv::readJsonFile(*manifest)));
}

}  // namespace

std::optional<WorldEvent> localPictureJob(const std::string& worldId, const std::string& path,
                                          PictureSize size) {
  WorldEvent event;
  event.kind = size == PictureSize::small ? WorldEvent::Kind::smallPicture : WorldEvent::Kind::largePicture;
  event.worldId = worldId;
  if (!pv::loadImageFile(path, event.picture) || event.picture.width <= 0) return std::nullopt;
  return event;
}

std::optional<WorldEvent> pictureJob(Store& store, const std::string& worldId, const std::string& serverPath,
                                     PictureSize size) {
  return pv::readFetched(store, serverPath, false,
                         [&](const std::string& path) { return localPictureJob(worldId, path, size); });
}

WorldEvent cachedJob(const Store& store, const std::string& worldId, const std::vector<std::string>* stages) {
  WorldEvent event{.kind = WorldEvent::Kind::cached, .worldId = worldId};
  event.cached = stages ? !stages->empty() : isHere(store, worldId);
  if (stages)
    for (const std::string& stage : *stages) event.cached = event.cached && isHere(store, stage);
  return event;
}

std::optional<WorldEvent> keptRoute(const Store& store, const std::string& worldId,
                                    const std::vector<std::string>* stages) {
  WorldEvent event{.kind = WorldEvent::Kind::route, .worldId = worldId};
  for (const std::string& world : stages ? *stages : std::vector{worldId}) {
    const auto path = store.localCopy(pv::worldPath(world, "route.json"));
    if (!path) return std::nullopt;
    event.document = pv::readJsonFile(*path);
    if (stages) event.stageDocuments.push_back(event.document);
  }
  return event;
}

WorldEvent routeJob(Store& store, const std::string& worldId) {
  WorldEvent event{.kind = WorldEvent::Kind::route, .worldId = worldId};
  store.newerWithin = Store::patience;
  fetchDocument(store, worldId, "manifest.json");  // the store keeps the road of the version that is here
  event.document = fetchDocument(store, worldId, "route.json");
  return event;
}

WorldEvent stageRoutesJob(Store& store, const std::string& worldId, const std::vector<std::string>& stages,
                          pv::DetailTier tier) {
  WorldEvent event{.kind = WorldEvent::Kind::route, .worldId = worldId};
  store.newerWithin = Store::patience;
  for (const std::string& stage : stages) {
    const pv::Json manifest = fetchDocument(store, stage, "manifest.json");
    event.stageDocuments.push_back(fetchDocument(store, stage, "route.json"));
    for (const pv::PackageEntry& package : pv::readManifest(manifest).packages)
      if (pv::packageTier(package, tier) >= 0) event.downloadBytes += static_cast<double>(package.bytes);
  }
  return event;
}

WorldEvent keptCatalogue(const Store& store) {
  return {.kind = WorldEvent::Kind::catalogue, .document = pv::readJsonFile(store.cachePath(catalogue))};
}

std::optional<WorldEvent> catalogueJob(Store& store) {
  const auto path = fetchNewest(store, catalogue);
  // What came with the program was read when it started, from the looks folder that this run was given.
  if (path != store.cachePath(catalogue)) {
    store.mayComeLater = store.hasServer();  // whatever it said: there is one
    return std::nullopt;
  }
  return keptCatalogue(store);
}

StorageReport storageJob(const std::string& cacheRoot, pv::SweepRequest request) {
  const pv::WorldCache cache{cacheRoot, pv::joinPath(cacheRoot, "bc")};
  StorageReport report;
  report.swept = request.prune || !request.worlds.empty();
  request.partialKeysToKeep = partialKeysInUse();
  if (report.swept) report.sweep = cache.sweep(request);
  report.worlds = cache.inventory();
  report.totalBytes = pv::folderBytes(cacheRoot);
  return report;
}

}  // namespace pvw
