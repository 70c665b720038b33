#include "roads/road_heights.h"

#include <exception>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

#include "pv/base/file.h"
#include "pv/base/image.h"
#include "pv/route/road_library.h"
#include "pv/world/files.h"
#include "roads/your_roads.h"
#include "toolbox/client_log.h"
#include "toolbox/network.h"
#include "toolbox/options.h"
#include "worlds/store/store.h"
#include "worlds/world_folders.h"

namespace pvw {
namespace {

// Where the terrain model comes from.
struct TerrainSource {
  std::string server;
  std::string cacheFolder;
};

// The tiles of one road, each read once.
class TerrainTiles {
 public:
  TerrainTiles(const TerrainSource& source, std::stop_token stop)
      : store_(source.server, source.cacheFolder, std::move(stop)) {
    store_.silence = Answered::notByThisOne;  // it is nobody's but the roads'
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
  struct Result {
    std::string id;
    std::string error;     // for the log; empty: the road has its heights now
    bool renewed = false;  // by a new import, not from the terrain model
  };
  std::mutex mutex;
  std::string status;  // of the road that is read; else ""
  std::vector<Result> results;
};

RoadHeights::RoadHeights(const Options& options, YourRoads& roads, ClientLog& log)
    : options_(options), roads_(roads), log_(log), shared_(std::make_shared<Shared>()) {}
RoadHeights::~RoadHeights() {
  askToStop();
}

void RoadHeights::fill() {
  if (options_.offline) return;
  if (!failed_.empty() && networkReturns() != returns_)
    for (const std::string& id : std::exchange(failed_, {})) tried_.erase(id);
  std::erase_if(tried_, [&](const std::string& id) { return roads_.find(id) < 0; });  // it may be added again
  const TerrainSource source = {options_.terrainBase, pv::joinPath(cacheRoot(options_), "terrain")};
  for (const RouteEntry& road : roads_.all()) {
    if (road.outdated || road.elevation != "none" || !tried_.insert(road.id).second) continue;
    log_.event("gpx-terrain-start", pv::Json::object().set("route", road.id));
    returns_ = networkReturns();
    queue_.post([shared = shared_, id = road.id, name = road.name, folder = routesFolder(), source,
                 stop = stop_.get_token()] {
      const auto say = [&](std::string status) {
        const std::lock_guard lock(shared->mutex);
        shared->status = std::move(status);
      };
      say("Reading the elevation of “" + name + "” from the terrain model…");
      std::string error;
      try {
        TerrainTiles tiles(source, stop);
        pv::fillRouteElevation(folder, id, std::ref(tiles));
      } catch (const std::exception& failure) {
        error = failure.what();
        if (error.empty()) error = "failed";
      }
      say("");
      const std::lock_guard lock(shared->mutex);
      shared->results.push_back({id, error});
    });
  }
}

void RoadHeights::renew() {
  for (const RouteEntry& road : roads_.all()) {
    if (!road.outdated || !renewed_.insert(road.id).second) continue;
    queue_.post([shared = shared_, id = road.id, folder = routesFolder()] {
      const bool saved = pv::renewRouteSummary(folder, id);
      const std::lock_guard lock(shared->mutex);
      shared->results.push_back({id, saved ? "" : "The road's summary could not be saved.", true});
    });
  }
}

void RoadHeights::askToStop() {
  stop_.request_stop();
  queue_.askToStop();
}

void RoadHeights::follow() {
  if (roads_.nothingKept) return;
  renew();
  fill();
  std::vector<Shared::Result> results;
  {
    const std::lock_guard lock(shared_->mutex);
    results = std::exchange(shared_->results, {});
    roads_.status = shared_->status;
  }
  bool changed = false;
  for (const Shared::Result& result : results) {
    log_.event(
        std::string(result.renewed ? "gpx-renewed" : "gpx-terrain") + (result.error.empty() ? "" : "-failed"),
        pv::Json::object().set("route", result.id).set("why", result.error));
    changed |= result.error.empty();
    if (!result.error.empty() && !result.renewed) failed_.insert(result.id);
  }
  if (changed) roads_.reload();
}

}  // namespace pvw
