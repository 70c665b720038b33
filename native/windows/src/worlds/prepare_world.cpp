#include "worlds/prepare_world.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "platform/clock.h"
#include "pv/base/disk_room.h"
#include "pv/base/file.h"
#include "pv/base/text.h"
#include "pv/stage/scene.h"
#include "pv/world/pack.h"
#include "pv/world/world_documents.h"
#include "toolbox/network.h"
#include "worlds/store/store.h"

namespace pvw {
namespace {

constexpr int mainPackage = 0, lowPlans = 1, layers = 2;

// Worlds without a published look are common: nothing to report.
class QuietFiles : public pv::Files {
 public:
  QuietFiles(Store& store, bool mayBeNewer) : store_(store), mayBeNewer_(mayBeNewer) {}
  std::optional<std::string> fetch(const std::string& serverPath, bool refresh) override {
    Store::Fetch how;
    how.refresh = refresh && mayBeNewer_;
    how.quiet = true;
    return store_.fetchPackage(serverPath, how);
  }
  bool refuse(const std::string& serverPath) override { return store_.refuse(serverPath); }

 private:
  Store& store_;
  const bool mayBeNewer_;
};

// The loading page follows every piece, the console every tenth of the way.
Store::Progress downloadProgress(PrepareSink& sink) {
  return [&sink, last = -1](std::int64_t done, std::int64_t total) mutable {
    int percent = 0;
    if (total > 0) {
      sink.status(pv::formatString("Downloading… %lld of %lld MB", static_cast<long long>(done >> 20),
                                   static_cast<long long>((total + 0xFFFFF) >> 20)),
                  static_cast<double>(done) / static_cast<double>(total));
      percent = static_cast<int>(done * 100 / total);
    }
    if (percent / 10 == last / 10) return;
    last = percent;
    sink.say(pv::formatString("  %d %%  (%lld MB)", percent, static_cast<long long>(done >> 20)));
  };
}

// One preparation from the manifest to the stage.
class Preparation {
 public:
  Preparation(Store& store, const PrepareInput& input, PrepareSink& sink)
      : store_(store), input_(input), sink_(sink), id_(input.worldId) {
    store_.waits = [&sink] { sink.status("No answer. Trying again…"); };
  }
  ~Preparation() { store_.waits = {}; }

  PreparedWorld run() {
    const double started = platform::nowSeconds();
    store_.newerWithin = Store::patience;
    const bool ready = readWorldManifest() && (make(started) || (goBackToWhole() && make(started)));
    if (!ready) {
      sink_.fail(fault_);
      if (!faultForRider_.empty()) sink_.explain(faultForRider_);
      return std::move(world_);
    }
    if (newest_) store_.keepOnly(id_, world_.manifest);
    return std::move(world_);
  }

 private:
  bool make(double started) {
    // The look comes first: a world whose package is here counts as one that can be ridden without a network.
    if (!meetsRequirements() || !readLook() || !openPackages()) return false;
    world_.downloadMs = (platform::nowSeconds() - started) * 1000;
    build();
    return world_.stage != nullptr;
  }

  // Told when there is no other version either.
  bool fail(std::string text, std::string forRider = "") {
    fault_ = std::move(text);
    faultForRider_ = std::move(forRider);
    return false;
  }

  std::string whyNotFetched() const {
    if (store_.noRoom || pv::diskRoom(store_.cacheRoot()) == 0)
      return "There is no room for this world on the disk. Delete some files and try again.";
    if (store_.offline || !store_.hasServer() || networkBackoffActive())
      return "This world isn't on this PC yet, and there is no connection. Check the network and try again.";
    return "This world can't be fetched at the moment. Try again later.";
  }

  bool readWorldManifest() {
    sink_.say("Checking " + id_ + "…");
    const std::string path = pv::worldPath(id_, "manifest.json");
    const auto readKept = [&] {
      const auto kept = store_.localCopy(path);
      return kept ? pv::readJsonFile(*kept) : pv::Json();
    };
    const pv::Json before = readKept();
    world_.manifest = pv::readJsonFile(store_, path, true);
    if (!world_.manifest)
      return fail("no manifest for world '" + id_ + "' (" + store_.lastError + ")", whyNotFetched());
    const auto isOther = [&](const pv::Json& kept) { return kept && kept.dump() != world_.manifest.dump(); };
    // The ride takes its climbs from there, and who goes on from the start page has opened no page.
    if (input_.keepRoute || isOther(before))
      QuietFiles(store_, true).fetch(pv::worldPath(id_, "route.json"), true);
    whole_ = readKept();  // only a version that can be ridden stays beside a newer one
    if (!isOther(whole_)) whole_ = {};
    return true;
  }

  // Whatever keeps a newer version away, the one that is here is ridden. Who only looks can't know what "Ride" will get.
  bool goBackToWhole() {
    if (!whole_ || store_.onlyDocuments) return false;
    sink_.say("  " + fault_ + ": the version that is here is ridden");
    world_.manifest = std::exchange(whole_, {});
    newest_ = false;
    pack_ = nullptr;
    return true;
  }

  bool meetsRequirements() {
    manifest_ = pv::readManifest(world_.manifest);
    const auto missing = pv::unmetRequirements(manifest_.required, pv::supportedFeatures());
    if (missing.empty()) return true;
    return fail("world '" + id_ + "' needs a newer Pelvantir (it uses " + missing.front() + ")",
                "This world needs a newer Pelvantir.");
  }

  // Overlays need the world below them, in whatever order the manifest lists them.
  bool openPackages() {
    for (const int round : {mainPackage, lowPlans, layers})
      for (const pv::PackageEntry& package : manifest_.packages)
        if (!package.url.empty() && pv::packageTier(package, input_.tier) == round && !take(package, round))
          return false;
    return pack_ || fail("the manifest of '" + id_ + "' lists no world.bin");
  }

  bool take(const pv::PackageEntry& package, int round) {
    sink_.say("Fetching " + package.url + " …");
    Store::Fetch how;
    how.sha256 = package.sha256;
    how.hasOther = bool(whole_);
    how.progress = downloadProgress(sink_);
    std::string damage;
    // A damaged one leaves the cache: another is fetched, or the one that came with the program serves.
    for (int tries = 0; tries < 2; ++tries) {
      const auto path = store_.fetchPackage(package.url, how);
      if (!path && round == layers) {
        sink_.say("  not here: the world is ridden without it");
        return true;
      }
      if (!path && damage.empty())
        return fail("package " + package.url + ": " + store_.lastError, whyNotFetched());
      if (!path) break;
      try {
        merge(pv::Pack::open(*path), round);
        return true;
      } catch (const std::exception& error) {
        damage = "package " + package.url + " is not readable (" + error.what() + ")";
      }
      if (!store_.refuse(package.url)) break;
    }
    return fail(damage, "This world's files are damaged. Try again: they are fetched anew.");
  }

  void merge(std::shared_ptr<pv::Pack> opened, int round) {
    if (round == mainPackage)
      pack_ = std::move(opened);
    else if (pack_ && round == lowPlans)
      pack_->mergeLow(*opened);
    else if (pack_)
      pack_->mergeLayer(*opened);
  }

  bool readLook() {
    QuietFiles files(store_, newest_);
    look_ = pv::findLook(files, input_.looksFolder, id_, input_.fetchedLookSource);
    if (look_.document) return true;
    return fail("no look for '" + id_ + "': neither " + pv::worldPath(id_, "look.json") + " nor " +
                    pv::joinPath(input_.looksFolder, id_ + ".json"),
                whyNotFetched());
  }

  void build() {
    const double started = platform::nowSeconds();
    const double fetchedBefore = store_.fetchedSeconds;
    pv::StageBuildOptions options = input_.build;
    options.progress = [&](const std::string& text) { sink_.progress(text); };
    sink_.status("Preparing the world…");
    try {
      world_.stage = pv::buildStage(id_, pack_, look_.document, store_, options);
    } catch (const std::exception& error) {
      fail(std::string("building the scene: ") + error.what());
      return;
    }
    world_.stage->worldVersion = manifest_.version;
    world_.stage->tier = input_.tier == pv::DetailTier::low ? "low" : "high";
    world_.stage->lookSource = look_.source;
    const double fetchMs = (store_.fetchedSeconds - fetchedBefore) * 1000;  // textures, on the way
    world_.downloadMs += fetchMs;
    world_.buildMs = std::max(0.0, (platform::nowSeconds() - started) * 1000 - fetchMs);
  }

  Store& store_;
  const PrepareInput& input_;
  PrepareSink& sink_;
  const std::string& id_;
  PreparedWorld world_;
  pv::Json whole_;      // the manifest of an older version that is here; null: there is none
  bool newest_ = true;  // of the versions that are known
  std::string fault_, faultForRider_;
  pv::WorldManifest manifest_;
  std::shared_ptr<pv::Pack> pack_;
  pv::WorldLook look_;
};

}  // namespace

PreparedWorld prepareWorld(Store& store, const PrepareInput& input, PrepareSink& sink) {
  return Preparation(store, input, sink).run();
}

}  // namespace pvw
