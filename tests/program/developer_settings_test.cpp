#include "home/developer_settings.h"

#include "pv/base/file.h"
#include "support.h"

namespace {

class developer_settings : public testing::Test {
 protected:
  pvw::DeveloperSettings load(const char* file) {
    pv::makeParentDirs(pvw::developerSettingsPath());
    EXPECT_TRUE(pv::writeFile(pvw::developerSettingsPath(), std::string_view(file)));
    pvw::DeveloperSettings settings;
    pvw::loadDeveloperSettings(settings, {}, "");
    return settings;
  }
  support::TemporaryHome home_;
};

TEST_F(developer_settings, buildsThatHaveThem) {
  EXPECT_TRUE(pvw::isDeveloperBuild(false, "", "1.0"));
  EXPECT_FALSE(pvw::isDeveloperBuild(true, "", "1.0-dev"));
  EXPECT_TRUE(pvw::isDeveloperBuild(false, "https://example.org/win/internal", "1.0"));
  EXPECT_TRUE(pvw::isDeveloperBuild(false, "https://example.org/win", "1.0-dev"));
  EXPECT_FALSE(pvw::isDeveloperBuild(false, "https://example.org/win", "1.0"));
}

TEST_F(developer_settings, fileIsReadLeniently) {
  const auto settings = load(R"({"simRiders": 3.7, "perfLine": 1, "noBc": true, "tier": 5, "unknown": {}})");
  EXPECT_EQ(settings.simRiders, 3);
  EXPECT_FALSE(settings.perfLine);  // a number is no switch
  EXPECT_TRUE(settings.noBc);
  EXPECT_EQ(settings.tier, "");
  EXPECT_EQ(load(R"({"simRiders": 1e300})").simRiders, 2147483647);
  EXPECT_FALSE(load(R"([{"noBc": true}])").noBc);
}

TEST_F(developer_settings, commandLineWins) {
  const auto settings = load(R"({"simRiders": 5, "tier": "low", "noShadows": true, "riderAnim": "v1"})");
  pvw::Options options;
  pvw::applyDeveloperSettings(settings, "--rider-anim v2 --cache /tmp/--tier", options);
  EXPECT_EQ(options.simRiders, 5);
  EXPECT_TRUE(options.noShadows);
  EXPECT_EQ(options.tier, "high");
  EXPECT_EQ(options.riderAnim, "v2");
}

TEST_F(developer_settings, savedAndReadAgain) {
  auto settings = load("{damaged");
  settings.simRiders = 7;
  settings.tier = "low";
  pvw::saveDeveloperSettings(settings);
  pv::Bytes bytes;
  ASSERT_TRUE(pv::readFile(pvw::developerSettingsPath(), bytes));
  EXPECT_EQ(
      std::string(bytes.begin(), bytes.end()),
      "{\n  \"simRiders\": 7,\n  \"perfLine\": false,\n  \"sensorLines\": false,\n  \"noShadows\": false,\n"
      "  \"noModels\": false,\n  \"noBc\": false,\n  \"riderAnim\": \"v2\",\n  \"tier\": \"low\"\n}");
  EXPECT_TRUE(pv::isFile(pvw::developerSettingsPath() + ".bad"));
}

}  // namespace
