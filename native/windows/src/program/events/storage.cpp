#include "program/events/storage.h"

#include <algorithm>

#include "program/app.h"
#include "pv/base/text.h"
#include "worlds/world_folders.h"

namespace pvw {
namespace {

std::string joined(const std::vector<std::string>& ids) {
  std::string text;
  for (const std::string& id : ids) text += (text.empty() ? "" : ",") + id;
  return text;
}

// Those that were removed have to be downloaded before they can be ridden without a network.
void forgetDownloads(App& app, const std::vector<std::string>& removed) {
  const auto gone = [&](const std::string& id) { return std::ranges::find(removed, id) != removed.end(); };
  for (pv::WorldEntry& world : app.worlds.list.worlds)
    if (gone(world.id) || std::ranges::any_of(app.knownRoads.worldsOf(world.id), gone)) world.cached = false;
}

void takeReport(App& app, const StorageReport& report) {
  fillStorageView(app.storage.view, report, worldsInUse(app));
  if (!report.swept) return;
  forgetDownloads(app, report.sweep.removedWorlds);
  app.log.event("storage-removed", pv::Json::object()
                                       .set("worlds", joined(report.sweep.removedWorlds))
                                       .set("bytes", static_cast<double>(report.sweep.bytesFreed)));
}

}  // namespace

std::set<std::string> worldsInUse(const App& app) {
  if (app.run.phase == Phase::home) return {};
  std::set<std::string> ids = {app.road.world()};
  // A ride goes on without a break in the next stage, which is being read already.
  ids.insert(app.road.stages().begin(), app.road.stages().end());
  if (app.stages.next) ids.insert(app.stages.next->worldId);
  for (const pv::WorldEntry& world : app.worlds.list.worlds) {
    const std::vector<std::string> parts = app.knownRoads.worldsOf(world.id);
    if (std::ranges::find(parts, app.road.world()) == parts.end()) continue;
    ids.insert(world.id);
    ids.insert(parts.begin(), parts.end());
  }
  return ids;
}

namespace {

void sweep(App& app, const pv::SweepRequest& request, const std::string& what) {
  StorageView& view = app.storage.view;
  view.busy = request.prune || !request.worlds.empty();
  if (view.busy)
    app.log.event("tap", pv::Json::object().set("label", "Storage: remove " + what));
  else
    view.message.clear();
  app.loader.postFirst([root = cacheRoot(app.options), request] { return storageJob(root, request); },
                       [&app](const std::optional<StorageReport>& report) {
                         if (report) return takeReport(app, *report);
                         app.storage.view.busy = false;
                       });
}

void remove(App& app, const std::string& world) {
  pv::SweepRequest request;
  if (!world.empty() && !worldsInUse(app).contains(world)) request.worlds = {world};
  sweep(app, request, world);
}

void removeOthers(App& app) {
  const std::set<std::string> inUse = worldsInUse(app);
  pv::SweepRequest request;
  for (const StoredWorld& world : app.storage.view.worlds)
    if (!inUse.contains(world.id)) request.worlds.push_back(world.id);
  request.prune = app.run.phase == Phase::home;
  sweep(app, request, "all");
}

}  // namespace

std::vector<Click> storageClicks(App& app) {
  const auto unlessBusy = [&app](auto act) {
    return [&app, act](const UiAction& action) {
      if (!app.storage.view.busy) act(action);
    };
  };
  return {{Action::Storage, "refresh", unlessBusy([&app](const UiAction&) { sweep(app, {}, ""); })},
          {Action::Storage, "remove", unlessBusy([&app](const UiAction& sent) { remove(app, sent.text2); })},
          {Action::Storage, "remove-others", unlessBusy([&app](const UiAction&) { removeOthers(app); })}};
}

void fillStorageView(StorageView& view, const StorageReport& report, const std::set<std::string>& inUse) {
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

}  // namespace pvw
