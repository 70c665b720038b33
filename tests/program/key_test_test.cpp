#include "gpu_support.h"
#include "pv/base/file.h"
#include "pv/base/json.h"
#include "support.h"

namespace {

// Both ways in, with the real window: as a keyboard types and as the system reports keys.
TEST(key_test, everyKeyArrivesInEveryField) {
  const support::TemporaryHome home;
  const std::string path = home.file("keys.json");
  const support::Finished run = support::run("xvfb-run -a " + support::programFolder() +
                                             "/pelvantir --offline --vsync 0 --size 640x400 --key-test " +
                                             path + " " + support::fixture("hill.gpx"));
  EXPECT_EQ(run.code, 0) << run.output;
  pv::Bytes bytes;
  ASSERT_TRUE(pv::readFile(path, bytes));
  const pv::Json result = pv::Json::parse(bytes.data(), bytes.size());
  for (const char* method : {"sendinput", "post"}) {
    const pv::Json fields = result["methods"][method]["fields"];
    for (const char* name : {"signin-email", "signin-password", "signup-email", "forgot-email",
                             "create-community-name", "gpx-rename"}) {
      EXPECT_EQ(fields[name]["arrived"].asNumber(), 96) << method << " " << name;
      EXPECT_EQ(fields[name]["typed"].asString(), fields[name]["wanted"].asString()) << method << " " << name;
    }
    EXPECT_FALSE(fields["signin-password"]["typed"]) << "a password is never written down";
    EXPECT_TRUE(pv::isFile(home.file(std::string("keys-") + method + ".png")));
  }
  EXPECT_EQ(result["keyDroppedSeen"].asNumber(), 0);
}

}  // namespace
