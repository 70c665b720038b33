#include "program/events/road_heights.h"

#include <exception>
#include <map>
#include <mutex>

#include "program/app.h"
#include "pv/base/file.h"
#include "pv/base/image.h"
#include "pv/route/road_library.h"
#include "pv/world/files.h"
#include "worlds/store/store.h"
#include "worlds/world_folders.h"

namespace pvw {
namespace {

// The tiles of one road, each read once.
class TerrainTiles {
 public:
  TerrainTiles(const TerrainSource& source, std::stop_token stop)
      : store_(source.server, source.cacheFolder, std::move(stop)) {
    store_.offline = source.offline;
  }

  const pv::TerrainTile* operator()(const pv::TerrainTileKey& key) {
    if (const auto known = tiles_.find(key); known != tiles_.end()) return &known->second;
    const std::string path = "/elevation-tiles-prod/terrarium/" + std::to_string(pv::terrainZoom) + "/" +
                             pv::terrainTileName(key) + ".png";
    auto heights = pv::readFetched(store_, path, false, readTile);
    return heights ? &(tiles_[key] = std::move(*heights)) : nullptr;
  }

 private:
  static std::optional<pv::TerrainTile> readTile(const std::string& file) {
    pv::RgbaImage picture;
    if (!pv::loadImageFile(file, picture)) return {};
    pv::TerrainTile heights = pv::decodeTerrainTile(picture);
    return heights.empty() ? std::nullopt : std::optional(std::move(heights));
  }

  Store store_;
  std::map<pv::TerrainTileKey, pv::TerrainTile> tiles_;
};

}  // namespace

struct RoadHeights::Shared {
  std::mutex mutex;
  std::string status;
  std::vector<Result> results;
};

RoadHeights::RoadHeights() : shared_(std::make_shared<Shared>()) {}
RoadHeights::~RoadHeights() {
  askToStop();
}

std::vector<std::string> RoadHeights::fill(const std::vector<RouteEntry>& roads,
                                           const std::string& routesFolder, const TerrainSource& source) {
  std::vector<std::string> started;
  for (const RouteEntry& road : roads) {
    if (road.outdated || road.elevation != "none" || !tried_.insert(road.id).second) continue;
    started.push_back(road.id);
    queue_.post(
        [shared = shared_, id = road.id, name = road.name, routesFolder, source, stop = stop_.get_token()] {
          const auto say = [&](std::string status) {
            const std::lock_guard lock(shared->mutex);
            shared->status = std::move(status);
          };
          say("Reading the elevation of “" + name + "” from the terrain model…");
          std::string error;
          try {
            TerrainTiles tiles(source, stop);
            pv::fillRouteElevation(routesFolder, id, std::ref(tiles));
          } catch (const std::exception& failure) {
            error = failure.what();
            if (error.empty()) error = "failed";
          }
          say("");
          const std::lock_guard lock(shared->mutex);
          shared->results.push_back({id, error});
        });
  }
  return started;
}

void RoadHeights::renew(const std::vector<RouteEntry>& roads, const std::string& routesFolder) {
  for (const RouteEntry& road : roads) {
    if (!road.outdated || !renewed_.insert(road.id).second) continue;
    queue_.post([shared = shared_, id = road.id, routesFolder] {
      const bool saved = pv::renewRouteSummary(routesFolder, id);
      const std::lock_guard lock(shared->mutex);
      shared->results.push_back({id, saved ? "" : "The road's summary could not be saved.", true});
    });
  }
}

std::vector<RoadHeights::Result> RoadHeights::take() {
  const std::lock_guard lock(shared_->mutex);
  return std::exchange(shared_->results, {});
}

std::string RoadHeights::status() const {
  const std::lock_guard lock(shared_->mutex);
  return shared_->status;
}

void RoadHeights::askToStop() {
  stop_.request_stop();
  queue_.askToStop();
}

void followRoadHeights(App& app) {
  if (app.roads.nothingKept) return;
  app.roadHeights.renew(app.roads.all(), routesFolder());
  if (!app.options.offline) {
    const TerrainSource source = {app.options.terrainBase, pv::joinPath(cacheRoot(app.options), "terrain")};
    for (const std::string& id : app.roadHeights.fill(app.roads.all(), routesFolder(), source)) {
      app.log.event("gpx-terrain-start", pv::Json::object().set("route", id));
    }
  }
  bool changed = false;
  for (const RoadHeights::Result& result : app.roadHeights.take()) {
    app.log.event(
        std::string(result.renewed ? "gpx-renewed" : "gpx-terrain") + (result.error.empty() ? "" : "-failed"),
        pv::Json::object().set("route", result.id).set("why", result.error));
    changed |= result.error.empty();
  }
  if (changed) app.roads.reload();
  app.roads.status = app.roadHeights.status();
}

}  // namespace pvw
