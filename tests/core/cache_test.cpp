/*
 * A small cache folder is built on disk, then listed, swept and checked file by file. The
 * inventory tells what each world takes up and which shared bytes only it uses. A sweep removes
 * the worlds asked for and the shared files that this leaves unused, and with pruning also strays
 * that no world refers to. The last test covers the rules for paths and world ids that keep both
 * inside the cache folder.
 */
#include "pv/world/cache.h"

#include <filesystem>

#include "pv/base/file.h"
#include "pv/base/json.h"
#include "pv/base/sha256.h"
#include "pv/world/world_id.h"
#include "support.h"

namespace {

using Names = std::vector<std::string>;

// Two worlds that share a texture, each with one of its own; a third that is only begun; a link that leads
// out.
struct Cache {
  Cache() {
    world("a", "A road", {"/textures/both.png", "/textures/a.png"});
    write("worlds/a/1/world.bin", std::string(1000, 'a'));
    // The second path climbs out of the textures folder and must not count as a shared file.
    world("b", "B road", {"/textures/both.png", "/textures/../b.png"});
    write("worlds/b/1/world.bin", std::string(500, 'b'));
    world("begun", "", {});
    write("partial/" + pv::urlKey("/worlds/begun/1/world.bin"), "begun");
    world("only-manifest", "", {});
    write("textures/both.png", "both");
    write("textures/a.png", "picture of a");
    write("textures/nobody.png", "nobody's");
    // Compressed copies are named after a hash of the picture's contents, not its path, so a sweep
    // has to work out the name from a.png itself.
    write("bc/" + pv::sha256Hex("picture of a", 12) + "-1.bc", "made from it");
    pv::makeParentDirs(home.file("outside/keep.bin"));
    EXPECT_TRUE(pv::writeFile(home.file("outside/keep.bin"), "not the cache's"));
    std::filesystem::create_directory_symlink(home.file("outside"), home.file("cache/worlds/linked"));
  }

  void world(const std::string& id, const std::string& name, const Names& shared) {
    pv::Json manifest = pv::Json::object(), list = pv::Json::array(), packages = pv::Json::array();
    for (const std::string& path : shared) list.push(path);
    packages.push(pv::Json::object().set("url", "/worlds/" + id + "/1/world.bin"));
    manifest.set("name", name).set("shared", list).set("packages", packages);
    write("worlds/" + id + "/manifest.json", manifest.dump());
  }
  // Const because it changes only the disk, which lets tests add files to a const fixture.
  void write(const std::string& name, const std::string& text) const {
    const std::string path = home.file("cache/" + name);
    pv::makeParentDirs(path);
    EXPECT_TRUE(pv::writeFile(path, text));
  }
  bool has(const std::string& name) const { return pv::isFile(home.file("cache/" + name)); }

  // Must stay above the cache, whose initialiser uses its path: members are built in the order
  // they are declared.
  support::TemporaryHome home;
  pv::WorldCache cache{home.file("cache"), home.file("cache/bc")};
};

TEST(cache, inventory) {
  const Cache made;
  const std::vector<pv::CachedWorld> worlds = made.cache.inventory();
  ASSERT_EQ(worlds.size(), 3u);
  // "begun" is listed for its partial download alone. The world with only a manifest and the
  // linked folder are left out.
  EXPECT_EQ(worlds[0].id + worlds[1].id + worlds[2].id, "abbegun");
  EXPECT_EQ(worlds[0].name, "A road");
  EXPECT_EQ(worlds[0].packageBytes, 1000);
  // "picture of a" has 12 bytes. The texture that both worlds use is exclusive to neither.
  EXPECT_EQ(worlds[0].exclusiveSharedBytes, 12);
  EXPECT_EQ(worlds[1].exclusiveSharedBytes, 0);
  EXPECT_EQ(worlds[2].packageBytes, 0);
}

TEST(cache, aRemovedWorldTakesWhatOnlyItUsed) {
  const Cache made;
  // The parent folder and the link are passed over. The world with only a manifest can be removed
  // although the inventory doesn't list it.
  const pv::SweepResult swept = made.cache.sweep({{"a", "..", "linked", "only-manifest"}, false, {}});
  EXPECT_EQ(swept.removedWorlds, (Names{"a", "only-manifest"}));
  EXPECT_FALSE(made.has("worlds/a/1/world.bin"));
  EXPECT_FALSE(made.has("textures/a.png"));
  EXPECT_TRUE(pv::listFolder(made.home.file("cache/bc")).empty());
  EXPECT_TRUE(made.has("textures/both.png"));
  // A stray file stays, since this sweep doesn't prune.
  EXPECT_TRUE(made.has("textures/nobody.png"));
  EXPECT_TRUE(pv::isFile(made.home.file("outside/keep.bin")));
}

// A download that ran was thrown away, and its next piece began a new file.
TEST(cache, pruningKeepsDownloadsUnderWay) {
  const Cache made;
  const std::string running = pv::urlKey("/worlds/begun/1/world.bin");
  made.write("partial/0123456789abcdef01234567.total", "1");
  // The running download is named by its key and survives even the removal of its own world.
  EXPECT_EQ(made.cache.sweep({{"begun"}, true, {running}}).removedWorlds, Names{"begun"});
  EXPECT_TRUE(made.has("partial/" + running));
  EXPECT_FALSE(made.has("partial/0123456789abcdef01234567.total"));
  EXPECT_FALSE(made.has("textures/nobody.png"));
  EXPECT_TRUE(made.has("textures/both.png"));
}

TEST(cache, paths) {
  EXPECT_EQ(pv::cachePath("c", "/worlds/a?b:c\\d"), "c/worlds/a_b_c_d");
  // A backslash separates folders in this check, so ".." before it is refused with an empty path.
  // Two dots inside a longer name are harmless here, though not in a world id.
  EXPECT_EQ(pv::cachePath("c", "/worlds/..\\x"), "");
  EXPECT_EQ(pv::cachePath("c", "/worlds/a..b"), "c/worlds/a..b");
  for (const char* id : {"", "collections", ".a", "a/b", "a\\b", "a..b"})
    EXPECT_FALSE(pv::isWorldId(id)) << id;
  EXPECT_TRUE(pv::isWorldId("six-gap-choestoe"));
}

}  // namespace
