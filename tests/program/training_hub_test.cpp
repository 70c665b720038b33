#include "training/training_hub.h"

#include <functional>

#include "backend/account.h"
#include "support.h"
#include "training/hub_host.h"
#include "training/hub_shared.h"
#include "ui/ui.h"

namespace {

struct FakeAccount : pvw::AccountClient {
  pvw::AccountUser user = {"1", "ada@example.org", "Ada"};
  bool accepts = true;
  int writes = 0;
  bool isSignedIn() const override { return true; }
  std::optional<pvw::AccountUser> currentUser() const override { return user; }
  bool getSession() override { return true; }
  pv::Json getProfile() override {
    return pv::Json::object().set("display_name", user.name).set("units", "imperial");
  }
  pvw::ProfileSaveResult saveProfile(const pv::Json&, double) override {
    ++writes;
    return {.saved = true, .profile = getProfile()};
  }
  bool signUp(const std::string&, const std::string&, const std::string&, pvw::AccountError& error) override {
    if (!accepts) error.message = "This address is taken.";
    return accepts;
  }
  bool requestPasswordReset(const std::string&, pvw::AccountError&) override { return accepts; }
};

// A hub on a folder of its own; jobs wait until the test lets them run.
struct Scene {
  Scene() { attach(hub); }
  void attach(pvw::TrainingHub& to) {
    pvw::HubHost host;
    host.accountClient = &account;
    host.post = [this](std::function<void()> job) { jobs.push_back(std::move(job)); };
    host.onUnits = [this](bool on) { imperial = on; };
    host.seconds = [this] { return seconds; };
    to.attach(std::move(host), home.path(), false);
  }
  void runJobs() {
    std::vector<std::function<void()>> waiting;
    waiting.swap(jobs);
    for (const auto& job : waiting) job();
  }
  void frame(bool signedIn = true) {
    hub.frame(signedIn, account.user.name, signedIn ? account.user.email : "");
  }

  support::TemporaryHome home;
  FakeAccount account;
  std::vector<std::function<void()>> jobs;
  bool imperial = false;
  double seconds = 1000;
  pvw::TrainingHub hub;
};

TEST(training_hub, settingsOutsideTheirRanges) {
  const struct {
    const char* name;
    const char* file;
    std::function<double(const pvw::HubSettings&)> value;
    double expected;
  } rows[] = {
      {"units by case", R"({"units":"Imperial"})", [](auto& s) { return s.units.size(); }, 0},
      {"a half difficulty", R"({"trainerDifficulty":75.9})", [](auto& s) { return s.trainerDifficulty; }, 75},
      {"an odd difficulty", R"({"trainerDifficulty":80})", [](auto& s) { return s.trainerDifficulty; }, 100},
      {"all items", R"({"hud":-1})", [](auto& s) { return s.hud; }, 2047},
      {"items as a text", R"({"hud":"1"})", [](auto& s) { return s.hud; }, 1919},
      {"headlight", R"({"headlight":9})", [](auto& s) { return s.headlight; }, 2},
      {"a light rider", R"({"riderKg":29.9})", [](auto& s) { return s.riderKg; }, 0},
      {"a light bicycle", R"({"bikeKg":3})", [](auto& s) { return s.bikeKg; }, 9},
      {"two is no switch", R"({"diagnostics":2})", [](auto& s) { return s.diagnostics; }, 1},
      {"instant power", R"({"power":"instant"})", [](auto& s) { return s.powerAverage3s; }, 0},
      {"white", R"({"kit":[16777215,16777216]})", [](auto& s) { return s.look[0]; }, 16777215},
      {"beyond white", R"({"kit":[16777215,16777216]})", [](auto& s) { return s.look[1]; }, -1},
      {"hair style", R"({"kit":[0,0,0,0,0,0,9]})", [](auto& s) { return s.look[6]; }, 0},
      {"a long plan", nullptr, [](auto& s) { return s.planStart.size(); }, 0},
  };
  const std::string longPlan = pv::Json::object().set("planStart", std::string(2001, 'a')).dump();
  support::forEachRow(rows, [&](const auto& row) {
    EXPECT_EQ(row.value(pvw::readHubSettings(pv::Json::parse(row.file ? row.file : longPlan))), row.expected);
  });
}

TEST(training_hub, changesAreKeptForTheNextStart) {
  Scene scene;
  scene.hub.handleAction({.kind = pvw::Action::UnitsSetting, .index = 1});
  scene.hub.handleAction({.kind = pvw::Action::PowerSmoothing, .index = 0});
  scene.hub.handleAction({.kind = pvw::Action::HudItem, .index = 4096 + 3});
  scene.hub.handleAction({.kind = pvw::Action::Workout, .text = "maxhr", .value = 3});
  scene.hub.handleAction({.kind = pvw::Action::Workout, .text = "resthr", .value = -100});
  pvw::TrainingHub next;
  scene.attach(next);
  EXPECT_EQ(next.settings.units, "imperial");
  EXPECT_FALSE(next.settings.powerAverage3s);
  EXPECT_EQ(next.settings.hud, 1919 ^ 3);
  EXPECT_EQ(next.settings.maxHr, 188);
  EXPECT_EQ(next.settings.restHr, 30);
}

// The next change wrote over it.
TEST(training_hub, damagedSettingsAreMovedAside) {
  support::TemporaryHome home;
  ASSERT_TRUE(pv::writeFile(home.file("settings.json"), std::string_view(R"({"riderKg":7)")));
  pvw::TrainingHub hub;
  hub.attach({}, home.path(), false);
  hub.saveSettings();
  EXPECT_TRUE(pv::isFile(home.file("settings.json.bad")));
}

TEST(training_hub, aLateAnswerIsNotTheNextRiders) {
  Scene scene;
  scene.frame();
  scene.frame(false);  // signed out while the profile is on its way
  scene.runJobs();
  scene.frame(false);
  EXPECT_FALSE(scene.hub.account.profileLoaded);
  EXPECT_FALSE(scene.hub.shared->profile);

  scene.frame();
  scene.runJobs();
  scene.frame();
  EXPECT_TRUE(scene.hub.account.profileLoaded);
  EXPECT_TRUE(scene.imperial);
  scene.account.user = {"2", "bob@example.org", "Bob"};  // another rider, without a frame between them
  scene.frame();
  EXPECT_FALSE(scene.hub.account.profileLoaded);
}

TEST(training_hub, whatTheSignUpFormReads) {
  Scene scene;
  const auto message = [&](const char* email, const char* password) {
    scene.hub.handleAction(
        {.kind = pvw::Action::CreateAccount, .text = email, .text2 = password, .text3 = "Ada"});
    scene.frame(false);
    const std::string before = scene.hub.account.accountMessage;
    scene.runJobs();
    scene.frame(false);
    EXPECT_FALSE(scene.hub.account.accountBusy);
    return before + "|" + scene.hub.account.accountMessage;
  };
  EXPECT_EQ(message("ada", "1234567"), "Enter your e-mail address.|Enter your e-mail address.");
  EXPECT_EQ(message("ada@example.org", "1234567").substr(0, 12), "The password");
  scene.account.accepts = false;
  EXPECT_EQ(message("ada@example.org", "12345678"), "Creating your account…|This address is taken.");
  scene.account.accepts = true;
  EXPECT_EQ(message("ada@example.org", "12345678"), "Creating your account…|");
  EXPECT_EQ(scene.hub.account.createdSerial, 1u);
}

}  // namespace
