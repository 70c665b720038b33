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
  support::forEachRow(rows,
                      [](const auto& row) { EXPECT_EQ(platform::isNewerVersion(row.name, row.than), row.newer); });
}

// An installed copy of a program that only tells its version, and a feed with the next one.
class updater : public testing::Test {
 protected:
  updater() {
    const std::string key = home_.file("key.pem"), script = support::sourceFolder() + "/native/tools/release.sh ";
    sh("openssl genpkey -algorithm ed25519 -out " + key);
    sh(script + "install " + program("0.1.1") + " " + key + " " + home_.file("installed"));
    sh(script + "feed " + program("0.1.2") + " " + key + " " + home_.file("web/feed"));
  }
  static void sh(const std::string& command) {
    const support::Finished done = support::run(command + " 2>&1");
    ASSERT_EQ(done.code, 0) << command << "\n" << done.output;
  }
  std::string program(const std::string& version) {
    const std::string folder = home_.file("bin" + version);
    std::filesystem::create_directories(folder);
    std::ofstream(folder + "/pelvantir") << "#!/bin/sh\necho " << version << "\n";
    sh("chmod +x " + folder + "/pelvantir");
    return folder;
  }
  bool fetch(const platform::Release& release) { return copy_.fetch(feed(), release, {}, error_); }
  std::string feed() { return server_.url() + "/feed"; }

  support::TemporaryHome home_;
  support::StandIn server_{home_.file("web")};
  platform::Installation copy_{home_.file("installed")};
  std::string error_;
};

TEST_F(updater, aCutDownloadGoesOnAndTheNextStartIsTheNewRelease) {
  const std::optional<platform::Release> release = copy_.newestRelease(feed(), error_);
  ASSERT_TRUE(release) << error_;
  EXPECT_EQ(release->version, "0.1.2");
  server_.queue(R"([{"for": "GET /feed/pelvantir", "cut": 50}])");
  EXPECT_FALSE(fetch(*release));
  EXPECT_EQ(support::run(copy_.program()).output, "0.1.1\n");
  server_.takeRequests();
  EXPECT_TRUE(fetch(*release)) << error_;
  EXPECT_EQ(server_.takeRequests(), std::vector<std::string>{"GET /feed/pelvantir-0.1.2.tar.gz bytes=50-"});
  EXPECT_TRUE(copy_.use(*release, error_)) << error_;
  EXPECT_EQ(support::run(copy_.program()).output, "0.1.2\n");
  EXPECT_FALSE(pv::isFolder(home_.file("installed/versions/0.1.1")));
}

TEST_F(updater, whatNobodySignedIsNotUnpacked) {
  const platform::Release release = copy_.newestRelease(feed(), error_).value_or(platform::Release{});
  const std::string archive = home_.file("web/feed/" + release.file);
  sh("printf x | dd of=" + archive + " bs=1 seek=30 conv=notrunc");  // one byte of the archive is another
  EXPECT_FALSE(fetch(release));
  EXPECT_EQ(error_, "The update was damaged on its way.");
  EXPECT_FALSE(pv::isFolder(home_.file("installed/versions/0.1.2")));

  sh("sed -i s/0.1.2/0.1.3/ " + home_.file("web/feed/releases.json"));
  EXPECT_FALSE(copy_.newestRelease(feed(), error_));
  EXPECT_EQ(error_, "The list of releases is not signed with this copy's key.");
}

}  // namespace
