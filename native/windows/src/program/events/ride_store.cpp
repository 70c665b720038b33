#include "program/events/ride_store.h"

#include "program/app.h"
#include "pv/base/file.h"
#include "worlds/world_folders.h"

namespace pvw {
namespace {

std::unique_ptr<Store> makeStore(App& app) {
  const Options& options = app.options;
  auto store = std::make_unique<Store>(options.apiBase, cacheRoot(options), app.stores.stop.get_token());
  store->offline = options.offline;
  store->contentFolder = contentFolder();
  if (!options.socialBase.empty()) store->setSocial(options.socialBase, app.rider);
  return store;
}

// A world's folder laid out as on the server has the common textures two folders up.
void mountWorldFolder(Store& store, const Options& options) {
  if (options.worldDir.empty()) return;
  store.mounts[givenWorldPath(options)] = options.worldDir;
  const std::string textures = pv::joinPath(options.worldDir, "../../textures/env");
  if (pv::isFile(pv::joinPath(textures, "grass.png"))) store.mounts["/textures/env/"] = textures;
}

}  // namespace

Store& ensureRideStore(App& app) {
  if (!app.stores.ride) {
    app.stores.ride = makeStore(app);
    mountWorldFolder(*app.stores.ride, app.options);
    app.stores.ride->onEvent = [&log = app.log](const std::string& name, const pv::Json& fields) {
      log.event(name, fields);
    };
  }
  return *app.stores.ride;
}

std::unique_ptr<Store> makeOfflineStore(App& app) {
  auto store = makeStore(app);
  store->offline = true;
  return store;
}

Store& ensureLoaderStore(App& app) {
  if (!app.stores.loader) {
    app.stores.loader = makeStore(app);
    app.stores.loader->waitsForNetwork = true;
  }
  return *app.stores.loader;
}

Store& ensureStageStore(App& app) {
  if (!app.stores.stages) {
    app.stores.stages = makeStore(app);
    mountWorldFolder(*app.stores.stages, app.options);
  }
  return *app.stores.stages;
}

}  // namespace pvw
