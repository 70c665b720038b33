#include "training/training_hub.h"

#include <functional>

#include "backend/account.h"
#include "support.h"
#include "training/hub_host.h"
#include "training/hub_shared.h"
#include "training/kit_shelf.h"
#include "ui/ui.h"

namespace {

struct FakeAccount : pvw::AccountClient {
  pvw::AccountUser user = {"1", "ada@example.org", "Ada"};
  bool accepts = true;
  int writes = 0;
  std::string written;
  bool isSignedIn() const override { return true; }
  std::optional<pvw::AccountUser> currentUser() const override { return user; }
  bool getSession() override { return true; }
  pv::Json getProfile() override {
    return pv::Json::object().set("display_name", user.name).set("units", "imperial");
  }
  pvw::ProfileSaveResult saveProfile(const pv::Json& changes, double) override {
    ++writes;
    written = changes.dump();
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
    host.answer = [this](pvw::RequestNumber, pvw::Outcome outcome) { answer = std::move(outcome); };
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
  pvw::Outcome answer;  // the last one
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
  const auto answer = [&](const char* email, const char* password) {
    scene.answer = {};
    scene.hub.handleAction(
        {.kind = pvw::Action::CreateAccount, .text = email, .text2 = password, .text3 = "Ada"});
    scene.runJobs();
    scene.frame(false);
    return scene.answer.state == pvw::Outcome::Done ? "done" : scene.answer.text;
  };
  EXPECT_EQ(answer("ada", "1234567"), "Enter your e-mail address.");
  EXPECT_EQ(answer("ada@example.org", "1234567").substr(0, 12), "The password");
  scene.account.accepts = false;
  EXPECT_EQ(answer("ada@example.org", "12345678"), "This address is taken.");
  scene.account.accepts = true;
  EXPECT_EQ(answer("ada@example.org", "12345678"), "done");
}

TEST(training_hub, whenRidesAreSynced) {
  Scene scene;
  scene.frame();
  scene.runJobs();
  const auto startsAfter = [&](double seconds) {
    scene.seconds += seconds;
    scene.frame();
    const bool started = !scene.jobs.empty();
    scene.runJobs();
    return started;
  };
  startsAfter(6);  // the first look at the rides on this PC
  EXPECT_FALSE(startsAfter(600));
  EXPECT_TRUE(startsAfter(0.1));
  startsAfter(30);
  scene.hub.requestEarlySync();
  EXPECT_FALSE(startsAfter(0.1));
  startsAfter(31);
  scene.hub.requestEarlySync();
  EXPECT_TRUE(startsAfter(0.1));
  scene.hub.markRidesDeleted({"a"});
  EXPECT_TRUE(startsAfter(0.1));
}

TEST(training_hub, trainingSettingsFromAnotherDevice) {
  const struct {
    const char* name;
    const char* settings;
    double maxHr, restHr;
    std::size_t plan;
  } rows[] = {
      {"all", R"({"maxHr":230,"restHr":30,"planStart":"a","at":5})", 230, 30, 1},
      {"outside", R"({"maxHr":231,"restHr":29.5,"at":6})", 230, 30, 1},
      {"automatic", R"({"maxHr":0,"at":7})", 0, 30, 1},
      {"a long plan", nullptr, 0, 30, 0},
  };
  Scene scene;
  const pv::Json longPlan = pv::Json::object().set("planStart", std::string(2001, 'a'));
  support::forEachRow(rows, [&](const auto& row) {
    scene.hub.shared->pendingTraining = row.settings ? pv::Json::parse(row.settings) : longPlan;
    scene.frame();
    EXPECT_EQ(scene.hub.settings.maxHr, row.maxHr);
    EXPECT_EQ(scene.hub.settings.restHr, row.restHr);
    EXPECT_EQ(scene.hub.settings.planStart.size(), row.plan);
  });
  EXPECT_EQ(scene.hub.settings.trainingAt, 7);
}

TEST(training_hub, theProfileForm) {
  const char* pounds = "Weight: a number of pounds between 66 and 440.";
  const char* kilograms = "Weight: a number of kilograms between 30 and 200.";
  const char* ftp = "FTP: a number of watts between 50 and 600.";
  const struct {
    const char* name;
    std::string rider, weight, ftp;
    int imperial;
    const char* outcome;  // a message, or what is sent
  } rows[] = {
      {"long name", std::string(61, 'a'), "", "", 0, "The name is longer than 60 characters."},
      {"blank behind", "", "70 ", "", 0, kilograms},
      {"a unit", "", "70kg", "", 0, kilograms},
      {"too light", "", "66", "", 1, pounds},
      {"weak", "", "", "49", 0, ftp},
      {"nothing typed", "", "", "", 1, R"({"units":"imperial"})"},
      {"all", " Ada L ", " 65.44", "249.5", 0,
       R"({"display_name":"Ada L","weight_kg":65.4,"ftp_w":250,"units":"metric"})"},
      {"in pounds", "", "440.5", "", 1, R"({"weight_kg":199.8,"units":"imperial"})"},
  };
  Scene scene;
  scene.frame();
  scene.runJobs();
  support::forEachRow(rows, [&](const auto& row) {
    scene.account.written.clear();
    scene.hub.handleAction({.kind = pvw::Action::SaveProfile,
                            .text = row.rider,
                            .text2 = row.weight,
                            .text3 = row.ftp,
                            .index = row.imperial});
    scene.runJobs();
    scene.frame();
    const std::string sent = scene.account.written;
    EXPECT_EQ(sent.empty() ? scene.answer.text : sent, row.outcome);
    EXPECT_EQ(scene.answer.state, sent.empty() ? pvw::Outcome::Refused : pvw::Outcome::Done);
  });
}

TEST(training_hub, stepsOfTheRidersNumbers) {
  Scene scene;
  pvw::TrainingHub& hub = scene.hub;
  hub.account.ftpKnown = true;
  hub.account.ftpUsed = 203;
  hub.adjustFtp(1);
  EXPECT_EQ(hub.settings.ftpW, 210);
  hub.adjustHeight(1, true);
  EXPECT_NEAR(hub.settings.riderCm, 180.34, 1e-9);
  hub.settings.riderKg = 70.2;
  hub.adjustWeight(pvw::TrainingHub::Weight::Rider, 1, false);
  EXPECT_EQ(hub.settings.riderKg, 70.5);
  hub.adjustWeight(pvw::TrainingHub::Weight::Bike, -100, true);
  EXPECT_EQ(hub.settings.bikeKg, 4);

  scene.frame();
  scene.runJobs();
  scene.frame();
  scene.account.writes = 0;
  for (int i = 0; i < 3; ++i) hub.adjustFtp(1);  // a burst is sent once
  scene.seconds += 1.6;
  scene.frame();
  scene.runJobs();
  EXPECT_EQ(scene.account.writes, 1);
}

void kit(Scene& scene, pvw::KitCommand command, std::string text, std::string id) {
  scene.hub.handleAction({.kind = pvw::Action::Kit,
                          .text = std::move(text),
                          .text2 = std::move(id),
                          .index = static_cast<std::int32_t>(command)});
}

TEST(training_hub, keptKitsAreWornAndComeBack) {
  Scene scene;
  const pv::apparel::KitDesigns& store = scene.hub.kits->designs;
  EXPECT_EQ(wornDesign(store).name, "My kit");
  using enum pvw::KitCommand;
  kit(scene, preview, R"({"v":1,"c":{"helmet":"00FF00"}})", "");
  EXPECT_EQ(designColour(scene.hub.kits->shown(), "helmet"), 0x00FF00);
  kit(scene, keep, R"({"v":1,"c":{"helmet":"0000FF"}})", "abcd1234");
  EXPECT_EQ(store.worn, "abcd1234");
  EXPECT_EQ(wornDesign(store).name, "My kit 2");
  EXPECT_EQ(scene.hub.settings.look[2], 0x0000FF);
  kit(scene, keep, R"({"v":1})", "preset:navy");  // never changed in place
  EXPECT_EQ(store.worn.size(), 8u);
  kit(scene, wear, "", "nothing");
  kit(scene, rename, "\x01", "abcd1234");  // nothing to see in it
  kit(scene, rename, "Sunday", "abcd1234");
  kit(scene, wear, "", "abcd1234");
  kit(scene, keep, "damaged", "abcd1234");

  pvw::TrainingHub next;
  scene.attach(next);
  EXPECT_EQ(wornDesign(next.kits->designs).name, "Sunday");
  EXPECT_EQ(next.kits->designs.designs.size(), 3u);
}

TEST(training_hub, damagedKitsAreMovedAside) {
  Scene scene;
  const std::string path = scene.home.file("kit-designs.json");
  ASSERT_TRUE(pv::writeFile(path, "{\"designs\":"));
  pvw::TrainingHub next;
  scene.attach(next);
  EXPECT_EQ(next.kits->designs.designs.size(), 1u);
  EXPECT_TRUE(pv::isFile(path + ".bad"));
}

}  // namespace
