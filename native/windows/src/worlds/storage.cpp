#include "worlds/storage.h"

#include <algorithm>

#include "pv/base/text.h"
#include "toolbox/client_log.h"
#include "toolbox/jobs.h"
#include "worlds/world_folders.h"
#include "worlds/world_jobs.h"
#include "worlds/world_pictures.h"
#include "worlds/worlds.h"

namespace pvw {
namespace {

std::string joined(const std::vector<std::string>& ids) {
  std::string text;
  for (const std::string& id : ids) text += (text.empty() ? "" : ",") + id;
  return text;
}

void fillStorageView(StorageView& view, const StorageReport& report, const Storage::InUse& inUse) {
  view.worlds.clear();
  for (const pv::CachedWorld& world : report.worlds)
    view.worlds.push_back({.id = world.id,
                           .name = world.name.empty() ? world.id : world.name,
                           .bytes = world.ownBytes + world.exclusiveSharedBytes,
                           .complete = world.packageBytes > 0,
                           .inUse = inUse.contains(world.id)});
  std::ranges::stable_sort(view.worlds, [](const StoredWorld& a, const StoredWorld& b) {
    return a.inUse != b.inUse ? a.inUse : a.bytes > b.bytes;
  });
  view.totalBytes = report.totalBytes;
  view.listed = true;
  if (!report.swept) return;
  view.busy = false;
  view.message = pv::formatString("Freed %.0f MB.", static_cast<double>(report.sweep.bytesFreed) / 1048576);
}

}  // namespace

void Storage::take(const StorageReport& report, const InUse& inUse) {
  fillStorageView(view, report, inUse);
  if (!report.swept) return;
  // Those that were removed have to be downloaded before they can be ridden again, unless they came with the program.
  for (const pv::WorldEntry& world : worlds_.list.worlds) requestWorldManifest(worlds_, world.id);
  for (const std::string& id : report.sweep.removedWorlds)
    askForRouteAnew(worlds_, id);  // a ride reads the file
  log_.event("storage-removed", pv::Json::object()
                                    .set("worlds", joined(report.sweep.removedWorlds))
                                    .set("bytes", static_cast<double>(report.sweep.bytesFreed)));
}

void Storage::sweep(const pv::SweepRequest& request, const InUse& inUse, const std::string& what) {
  view.busy = request.prune || !request.worlds.empty();
  if (view.busy)
    log_.event("tap", pv::Json::object().set("label", "Storage: remove " + what));
  else
    view.message.clear();
  loader_.postFirst([root = cacheRoot(options_), request] { return storageJob(root, request); },
                    [this, inUse](const std::optional<StorageReport>& report) {
                      if (report) return take(*report, inUse);
                      view.busy = false;
                    });
}

void Storage::forget(const std::vector<std::string>& worlds) {
  pv::SweepRequest request;
  request.worlds = worlds;
  loader_.post([root = cacheRoot(options_), request] { storageJob(root, request); });
}

void Storage::look(const InUse& inUse) {
  if (!view.busy) sweep({}, inUse, "");
}

void Storage::remove(const std::string& world, const InUse& inUse) {
  if (view.busy) return;
  pv::SweepRequest request;
  if (!world.empty() && !inUse.contains(world)) request.worlds = {world};
  sweep(request, inUse, world);
}

void Storage::removeOthers(const InUse& inUse) {
  if (view.busy) return;
  pv::SweepRequest request;
  for (const StoredWorld& world : view.worlds)
    if (!inUse.contains(world.id)) request.worlds.push_back(world.id);
  request.prune = inUse.empty();  // a ride may need what no world names
  sweep(request, inUse, "all");
}

}  // namespace pvw
