#include "platform/updater.h"

#include <filesystem>
#include <fstream>

#include "pv/base/file.h"
#include "standin/standin.h"
#include "support.h"

namespace {

TEST(updater, newerByNumbers) {
  const struct {
    const char* name;
    const char* than;
    bool newer;
  } rows[] = {{"0.1.10", "0.1.9", true}, {"0.1.9", "0.1.10", false}, {"0.2", "0.1.99", true},
              {"0.1.9", "0.1.9", false}, {"0.1.9.1", "0.1.9", true}, {"1", "1.0.0", false}};
  support::forEachRow(
      rows, [](const auto& row) { EXPECT_EQ(platform::isNewerVersion(row.name, row.than), row.newer); });
}

// An installed copy of a program that only tells its version, and a feed with the next one.
struct Copy {
  Copy() {
    const std::string key = home.file("key.pem"),
                      script = support::sourceFolder() + "/native/tools/release.sh ";
    sh("openssl genpkey -algorithm ed25519 -out " + key);
    sh(script + "install " + program("0.1.1") + " " + key + " " + home.file("installed"));
    sh(script + "feed " + program("0.1.2") + " " + key + " " + home.file("web/feed"));
  }
  static void sh(const std::string& command) {
    const support::Finished done = support::run(command + " 2>&1");
    ASSERT_EQ(done.code, 0) << command << "\n" << done.output;
  }
  std::string program(const std::string& version) {
    const std::string folder = home.file("bin" + version);
    std::filesystem::create_directories(folder);
    std::ofstream(folder + "/pelvantir")
        << "#!/bin/sh\necho " << version << "\nsleep 0.1\necho\n";  // as the real one
    sh("chmod +x " + folder + "/pelvantir");
    return folder;
  }
  bool fetch(const platform::Release& release) { return installed.fetch(feed(), release, {}, error); }
  std::string feed() { return server.url() + "/feed"; }

  support::TemporaryHome home;
  support::StandIn server{home.file("web")};
  platform::Installation installed{home.file("installed")};
  std::string error;
};

TEST(updater, aCutDownloadGoesOnAndTheNextStartIsTheNewRelease) {
  Copy copy;
  const std::optional<platform::Release> release = copy.installed.newestRelease(copy.feed(), copy.error);
  ASSERT_TRUE(release) << copy.error;
  EXPECT_EQ(release->version, "0.1.2");
  copy.server.queue(R"([{"for": "GET /feed/pelvantir", "cut": 50}])");
  EXPECT_FALSE(copy.fetch(*release));
  EXPECT_EQ(support::run(copy.installed.program()).output, "0.1.1\n\n");
  copy.server.queue(
      R"([{"for": "GET /feed/pelvantir", "status": 200, "headers": {"Content-Type": "text/html"}, "body": "Sign in"}])");
  EXPECT_FALSE(copy.fetch(*release));
  copy.server.takeRequests();
  EXPECT_TRUE(copy.fetch(*release)) << copy.error;
  EXPECT_EQ(copy.server.takeRequests(),
            std::vector<std::string>{"GET /feed/pelvantir-0.1.2.tar.gz bytes=50-"});
  EXPECT_TRUE(copy.installed.use(*release, copy.error)) << copy.error;
  EXPECT_EQ(support::run(copy.installed.program()).output, "0.1.2\n\n");
  EXPECT_FALSE(pv::isFolder(copy.home.file("installed/versions/0.1.1")));
}

// It took the last bytes of a full disk, and the ride could not be saved.
TEST(updater, anUpdateLeavesRoomForRides) {
  Copy copy;
  std::optional<platform::Release> release = copy.installed.newestRelease(copy.feed(), copy.error);
  ASSERT_TRUE(release) << copy.error;
  release->bytes = 1'000'000'000'000'000;
  copy.server.takeRequests();
  EXPECT_FALSE(copy.fetch(*release));
  EXPECT_EQ(copy.error, "The disk has no room for the update.");
  EXPECT_TRUE(copy.server.takeRequests().empty());
}

TEST(updater, whatNobodySignedIsNotUnpacked) {
  Copy copy;
  const platform::Release release =
      copy.installed.newestRelease(copy.feed(), copy.error).value_or(platform::Release{});
  const std::string archive = copy.home.file("web/feed/" + release.file);
  copy.sh("printf x | dd of=" + archive +
          " bs=1 seek=30 conv=notrunc");  // one byte of the archive is another
  EXPECT_FALSE(copy.fetch(release));
  EXPECT_EQ(copy.error, "The update was damaged on its way.");
  EXPECT_FALSE(pv::isFolder(copy.home.file("installed/versions/0.1.2")));

  copy.sh("sed -i s/0.1.2/0.1.3/ " + copy.home.file("web/feed/releases.json"));
  EXPECT_FALSE(copy.installed.newestRelease(copy.feed(), copy.error));
  EXPECT_EQ(copy.error, "The list of releases is not signed with this copy's key.");
}

}  // namespace
