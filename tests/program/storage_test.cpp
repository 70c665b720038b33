/*
 * Checks which downloaded worlds can be removed and what the list of worlds says afterwards. Calls
 * to Storage leave jobs in a held queue; kept() works these off and reads the view, then ridable()
 * takes in the world events and reads the cached flags. A test therefore calls kept() before
 * ridable(), or the removal has not happened yet.
 */
#include "worlds/storage.h"

#include "pv/base/file.h"
#include "support.h"
#include "toolbox/client_log.h"
#include "toolbox/jobs.h"
#include "toolbox/options.h"
#include "worlds/store/store.h"
#include "worlds/worlds.h"

namespace {

// Two worlds on this PC, and a long road of both.
struct Scene {
  Scene() {
    options.cacheDir = home.file("cache");
    for (const std::string id : {"ridden", "other", "long"}) {
      pv::WorldEntry& world = worlds.list.worlds.emplace_back();
      world.id = id;
      world.cached = true;
      // The long road has no files of its own; it is made of the stages entered below.
      if (id == "long") continue;
      const std::string package = "/worlds/" + id + "/1/world.bin";
      write(package, "a world");
      write("/worlds/" + id + "/manifest.json",
            R"({"packages": [{"name": "world.bin", "url": ")" + package + R"("}]})");
    }
    worlds.list.stages["long"] = {"ridden", "other"};
    worlds.store = &store;
    worlds.loader = &loader;
    // From here on jobs run only when kept() asks for them, so a test can make a second request
    // while the first is still waiting.
    loader.holdJobs();
  }
  void write(const std::string& serverPath, const std::string& text) const {
    const std::string path = options.cacheDir + serverPath;
    pv::makeParentDirs(path);
    EXPECT_TRUE(pv::writeFile(path, text));
  }
  // Delivering a result may bring new jobs, hence the loop until none is left. A "!" marks a world
  // in use.
  std::string kept() {  // what the sheet lists once nothing is done any more
    while (loader.runWaiting()) loader.deliver();
    std::string ids;
    for (const pvw::StoredWorld& world : storage.view.worlds) ids += world.id + (world.inUse ? "! " : " ");
    return ids;
  }
  std::string ridable() {  // without a network
    pvw::drainWorldEvents(worlds, nullptr);
    std::string ids;
    for (const pv::WorldEntry& world : worlds.list.worlds) ids += world.cached ? world.id + " " : "";
    return ids;
  }

  // The order matters: store needs the path of home, and storage refers to options, worlds, loader
  // and log, so it is built last and destroyed first.
  support::TemporaryHome home;
  pvw::Options options;
  pvw::Worlds worlds;
  pvw::ClientLog log;
  pvw::Store store{"", home.file("cache")};
  pvw::JobQueue loader{pvw::JobQueue::AtStop::drop};
  pvw::Storage storage{options, worlds, loader, log};
};

TEST(storage, whatARideNeedsStays) {
  Scene scene;
  const pvw::Storage::InUse inUse = {"ridden"};
  scene.storage.look(inUse);
  EXPECT_EQ(scene.kept(), "ridden! other ");
  // Refused without a trace, as the ride needs this world.
  scene.storage.remove("ridden", inUse);
  EXPECT_EQ(scene.kept(), "ridden! other ");
  EXPECT_EQ(scene.ridable(), "ridden other long ");

  scene.storage.removeOthers(inUse);
  // The removal of the others is still queued, so this request is dropped, though nothing is named
  // as in use. The same call works further down, once kept() has emptied the queue.
  scene.storage.remove("ridden", {});  // not before that is done
  EXPECT_EQ(scene.kept(), "ridden! ");
  EXPECT_EQ(scene.ridable(), "ridden ") << "a part of the long road is gone";
  scene.storage.remove("ridden", {});
  EXPECT_EQ(scene.kept(), "");
}

// Its card said "Downloads when you press Ride" of a world that came with the program.
TEST(storage, aWorldThatCameWithTheProgramStaysHere) {
  Scene scene;
  scene.store.contentFolder = scene.home.file("content");
  // The shipped package has another path than the cached one, /0/ instead of /1/, so each manifest
  // leads to its own file.
  const std::string shipped = "/worlds/ridden/0/world.bin";
  for (const auto& [path, text] :
       {std::pair(shipped, std::string("a world")),
        std::pair(std::string("/worlds/ridden/manifest.json"),
                  R"({"packages": [{"name": "world.bin", "url": ")" + shipped + R"("}]})")}) {
    pv::makeParentDirs(scene.store.contentFolder + path);
    ASSERT_TRUE(pv::writeFile(scene.store.contentFolder + path, text));
  }
  scene.storage.look({});
  // Called for its effect: the look has to be finished before the removal is asked for.
  scene.kept();
  scene.storage.removeOthers({});
  EXPECT_EQ(scene.kept(), "");
  // Both cached copies are gone, but ridden is still found in the content folder. The long road is
  // not, as it lacks other.
  EXPECT_EQ(scene.ridable(), "ridden ");
}

}  // namespace
