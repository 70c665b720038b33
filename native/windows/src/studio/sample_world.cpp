/*
 * Downloads the packages of one world on a worker and publishes how far it is. start() ignores
 * calls while a download runs or has succeeded, but begins again after a failure. The worker
 * writes whole Status values under the lock, and status() hands out copies, so a reader doesn't
 * see a percentage from one step with the state of another.
 */
#include "studio/sample_world.h"

#include <algorithm>
#include <vector>

#include "pv/world/world_documents.h"
#include "worlds/store/store.h"

namespace pvw {

using Sample = EditorView::Sample;

SampleWorld::Status SampleWorld::status() const {
  const std::lock_guard guard(lock_);
  return status_;
}

void SampleWorld::set(const Status& status) {
  const std::lock_guard guard(lock_);
  status_ = status;
}

void SampleWorld::start(const Setup& setup) {
  const Sample now = status().state;
  if (now == Sample::downloading || now == Sample::ready) return;
  set({.state = Sample::downloading});
  // Posted after the state is set; otherwise "downloading" could overwrite the end of a quick job.
  worker_.post([this, setup] {
    Status end{.state = Sample::ready, .percent = 100, .error = {}};
    if (!download(setup))
      end = {.state = Sample::failed,
             .error = "The sample did not finish downloading. It continues where it left off."};
    set(end);
  });
}

bool SampleWorld::download(const Setup& setup) {
  Store store(setup.apiBase, setup.cacheFolder, stop_.get_token());
  store.contentFolder = setup.contentFolder;
  store.offline = setup.offline;
  const pv::WorldManifest manifest =
      pv::readManifest(pv::readJsonFile(store, pv::worldPath(setup.worldId, "manifest.json"), true));
  std::vector<pv::PackageEntry> wanted;
  std::int64_t total = 0, before = 0;
  for (const pv::PackageEntry& package : manifest.packages) {
    if (package.url.empty() || pv::packageTier(package, setup.tier) < 0) continue;
    wanted.push_back(package);
    total += package.bytes;
  }
  for (const pv::PackageEntry& package : wanted) {
    Store::Fetch how;
    how.sha256 = package.sha256;
    how.progress = [&](std::int64_t done, std::int64_t) {
      // With 300 bytes from finished packages and 100 of this one out of 800, this is 50. It stops
      // at 99, as 100 belongs to the ready state.
      const std::int64_t percent = total > 0 ? (before + done) * 100 / total : 0;
      set({.state = Sample::downloading,
           .percent = static_cast<int>(std::clamp<std::int64_t>(percent, 0, 99))});
    };
    const bool layer = pv::packageTier(package, setup.tier) == 2;  // the world can be opened without it
    if (!store.fetchPackage(package.url, how) && !layer) return false;
    // Counted even when an optional layer failed, so the percentage still moves on.
    before += package.bytes;
  }
  // A manifest without a usable package counts as a failure, not as a world that is here.
  return !wanted.empty();
}

void SampleWorld::askToStop() {
  stop_.request_stop();
  worker_.askToStop();
}

}  // namespace pvw
