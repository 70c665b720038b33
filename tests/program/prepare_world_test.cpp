#include "worlds/prepare_world.h"

#include <cstdlib>

#include "pv/base/file.h"
#include "pv/stage/scene.h"
#include "pv/world/files.h"
#include "ride/next_stage.h"
#include "shortage.h"
#include "standin/standin.h"
#include "support.h"
#include "toolbox/network.h"
#include "worlds/store/store.h"

namespace {

using Lines = std::vector<std::string>;

struct Listener : pvw::PrepareSink {
  void say(const std::string& line) override { lines.push_back(line); }
  void fail(const std::string& text) override { failure = text; }
  void explain(const std::string& text) override { sentence = text; }
  void status(const std::string& text, double) override { told = text; }
  Lines lines;
  std::string failure, sentence, told;
};

// A short world in a folder of its own, ridden without a server.
struct Scene {
  Scene() {
    const std::string command = support::programFolder() +
                                "/worldgen --world six-gap-choestoe --short --out " + folder + " >/dev/null";
    EXPECT_EQ(std::system(command.c_str()), 0);
    manifest = pv::readJsonFile(folder + "/manifest.json");
    package = pv::jsonStringOr(manifest["packages"].at(0)["url"], "");
    store.contentFolder = support::programFolder() + "/content";  // what worlds share
    store.mounts["/worlds/made/"] = folder;
    input.worldId = "made";
    input.looksFolder = home.file("looks");
  }
  pvw::PreparedWorld prepare() { return pvw::prepareWorld(store, input, listener); }
  std::string file(const std::string& url) const { return home.file(url.substr(8)); }  // without "/worlds/"

  support::TemporaryHome home;
  std::string folder = home.file("made");
  pv::Json manifest;
  std::string package;
  pvw::Store store{"https://api.invalid", home.file("cache")};
  pvw::PrepareInput input;
  Listener listener;
};

TEST(prepare_world, buildsAStageAndDoesWithoutAMissingLayer) {
  Scene scene;
  pv::Json packages = scene.manifest["packages"];
  packages.push(
      pv::Json::object().set("name", "snow.bin").set("layer", "snow").set("url", "/worlds/made/snow.bin"));
  ASSERT_TRUE(pv::writeFile(scene.folder + "/manifest.json", scene.manifest.dump()));
  const pvw::PreparedWorld world = scene.prepare();
  ASSERT_TRUE(world.stage) << scene.listener.failure;
  EXPECT_EQ(world.stage->worldVersion, pv::jsonStringOr(scene.manifest["version"], "?"));
  EXPECT_EQ(world.stage->lookSource, "remote");
  ASSERT_GT(scene.listener.lines.size(), 4u);
  scene.listener.lines.resize(4);
  EXPECT_EQ(scene.listener.lines,
            (Lines{"Checking made…", "Fetching " + scene.package + " …", "Fetching /worlds/made/snow.bin …",
                   "  not here: the world is ridden without it"}));
}

// A developer's own file was deleted because it could not be read.
TEST(prepare_world, aDamagedPackageLeavesTheCacheAlone) {
  Scene scene;
  const std::string own = scene.file(scene.package);
  ASSERT_TRUE(pv::writeFile(own, "no package"));
  EXPECT_FALSE(scene.prepare().stage);
  EXPECT_TRUE(pv::isFile(own));
  EXPECT_TRUE(scene.listener.failure.starts_with("package " + scene.package + " is not readable ("))
      << scene.listener.failure;

  const std::string cached = scene.store.cachePath(scene.package);
  pv::makeParentDirs(cached);
  ASSERT_TRUE(pv::renameFile(own, cached));
  EXPECT_FALSE(scene.prepare().stage);
  EXPECT_FALSE(pv::isFile(cached));
  // Another one is asked for at once: here there is none.
  EXPECT_TRUE(scene.listener.failure.starts_with("package " + scene.package + " is not readable ("));
}

TEST(prepare_world, saysWhatIsMissing) {
  constexpr const char* notHere =
      "This world isn't on this PC yet, and there is no connection. Check the network and try again.";
  const struct {
    const char* name;
    const char* manifest;
    const char* failure;
    const char* sentence;  // for the rider
  } rows[] = {
      {"no manifest", "",
       "no manifest for world 'made' (offline and not in the cache: /worlds/made/manifest.json)", notHere},
      {"newer features", R"({"requires": ["snow"]})", "world 'made' needs a newer Pelvantir (it uses snow)",
       "This world needs a newer Pelvantir."},
      {"no main package", R"({"packages": [{"name": "a.bin", "layer": "a", "url": "/worlds/made/a.bin"}]})",
       "the manifest of 'made' lists no world.bin", ""},
      {"package not here", R"({"packages": [{"name": "world.bin", "url": "/worlds/made/b.bin"}]})",
       "package /worlds/made/b.bin: offline and not in the cache: /worlds/made/b.bin", notHere},
  };
  support::forEachRow(rows, [](const auto& row) {
    const support::TemporaryHome home;
    pvw::Store store("https://api.invalid", home.file("cache"));
    const std::string path = store.cachePath("/worlds/made/manifest.json");
    pv::makeParentDirs(path);
    if (*row.manifest) {
      ASSERT_TRUE(pv::writeFile(path, std::string_view(row.manifest)));
    }
    pvw::PrepareInput input;
    input.worldId = "made";
    input.looksFolder = home.path();
    ASSERT_TRUE(pv::writeFile(home.file("made.json"), "{}"));
    Listener listener;
    EXPECT_FALSE(pvw::prepareWorld(store, input, listener).stage);
    EXPECT_EQ(listener.failure, row.failure);
    EXPECT_EQ(listener.sentence, row.sentence);
  });

  Scene scene;  // with all but its look
  ASSERT_TRUE(pv::removeFile(scene.folder + "/look.json"));
  EXPECT_FALSE(scene.prepare().stage);
  EXPECT_EQ(scene.listener.sentence, notHere) << scene.listener.failure;
  EXPECT_EQ(scene.listener.lines, Lines{"Checking made…"}) << "with its package it would count as here";
}

// "Checking…", read for more than a minute who had no connection, or whose server was down.
TEST(prepare_world, whoWaitsReadsThatNobodyAnswers) {
  const support::TemporaryHome home;
  support::StandIn server("");
  pvw::Store store(server.url(), home.file("cache"));
  store.pause = [](double) {};
  pvw::PrepareInput input;
  input.worldId = "made";
  for (const pvw::Answered before : {pvw::Answered::yes, pvw::Answered::no}) {
    pvw::noteNetwork(before);
    server.queue(R"([{"drop": true}])");
    Listener listener;
    EXPECT_FALSE(pvw::prepareWorld(store, input, listener).stage);
    EXPECT_EQ(listener.told, "No answer. Trying again…");
  }
}

// "Try again later", read who had too little room for it: what had come was gone by then.
TEST(prepare_world, aWorldThatDoesNotFitOnTheDiskIsToldAsThat) {
  const support::TemporaryHome home;
  constexpr int megabyte = 1 << 20;
  for (const auto& [name, text] : {std::pair("manifest.json", std::string(R"({"packages": [
                                       {"name": "world.bin", "url": "/worlds/made/world.bin"}]})")),
                                   std::pair("world.bin", std::string(2 * megabyte, 'w'))}) {
    const std::string file = home.file("web/worlds/made/") + name;
    pv::makeParentDirs(file);
    ASSERT_TRUE(pv::writeFile(file, text));
  }
  const support::StandIn server(home.file("web"));
  pvw::Store store(server.url(), home.file("cache"));
  pvw::PrepareInput input;
  input.worldId = "made";
  input.looksFolder = home.path();
  ASSERT_TRUE(pv::writeFile(home.file("made.json"), "{}"));
  Listener listener;
  const support::Shortage disk(RLIMIT_FSIZE, megabyte);
  EXPECT_FALSE(pvw::prepareWorld(store, input, listener).stage);
  EXPECT_EQ(listener.sentence,
            "There is no room for this world on the disk. Delete some files and try again.");
  pvw::NextStage next;  // who waits for it at the end of the one before hears of it, too
  pvw::loadNextStage(next, input, store);
  EXPECT_TRUE(next.noRoom) << next.error;
}

}  // namespace
