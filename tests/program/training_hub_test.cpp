/*
 * Runs the training hub on a temporary folder, with a quiet account, a clock the test sets and a
 * queue in place of a background worker. The hub posts jobs through its host, and these run only
 * when runJobs() is called, so a test can see whether a frame started anything. Settings and kits
 * are checked in the hub itself, and kits also by attaching a second hub to the same folder, which
 * has to find what the first one wrote.
 */
#include "training/training_hub.h"

#include <functional>

#include "captures/sample_rider.h"
#include "support.h"
#include "training/hub_host.h"
#include "training/hub_shared.h"
#include "kit/kit_shelf.h"
#include "ui/ui.h"

namespace {

// It answers, and has nothing new.
struct QuietAccount : pvw::AccountClient {
  bool isSignedIn() const override { return true; }
  std::optional<pvw::AccountUser> currentUser() const override {
    return pvw::AccountUser{.id = "1", .email = "ada@example.org", .name = "Ada"};
  }
  // An empty page, not an empty optional: the sync succeeds and finds nothing.
  std::optional<pvw::ActivitySyncPage> syncActivities(double, pvw::AccountError&) override {
    return pvw::ActivitySyncPage();
  }
};

// A hub on a folder of its own; jobs wait until the test lets them run.
struct Scene {
  // The rider gets its account before the hub is attached, so the hub finds someone signed in from
  // the start.
  Scene() {
    rider.open({.account = std::make_unique<QuietAccount>()});
    attach(hub);
  }
  void attach(pvw::TrainingHub& to) {
    pvw::HubHost host;
    host.post = [this](std::function<void()> job) { jobs.push_back(std::move(job)); };
    host.seconds = [this] { return seconds; };
    to.attach(std::move(host), home.path(), false);
  }
  void runJobs() {
    // The queue is swapped out first, so a job may post another while this loop runs; that one
    // waits for the next call.
    std::vector<std::function<void()>> waiting;
    waiting.swap(jobs);
    for (const auto& job : waiting) job();
  }
  void frame() { hub.frame(); }

  support::TemporaryHome home;
  std::vector<std::function<void()>> jobs;
  double seconds = 1000;
  pvw::Rider rider;
  pvw::TrainingHub hub{rider};
};

TEST(training_hub, whenRidesAreSynced) {
  Scene scene;
  scene.runJobs();
  // Moves the clock, gives the hub one frame and tells whether it posted a job. The jobs are run
  // afterwards, so the next call sees only new ones.
  const auto startsAfter = [&](double seconds) {
    scene.seconds += seconds;
    scene.frame();
    const bool started = !scene.jobs.empty();
    scene.runJobs();
    return started;
  };
  startsAfter(6);  // the first look at the rides on this PC
  // Exactly 600 s later is still too early; a tenth more starts the regular sync.
  EXPECT_FALSE(startsAfter(600));
  EXPECT_TRUE(startsAfter(0.1));
  startsAfter(30);
  // Asked for 30 s after that sync, an early one does not start; asked for again another 31 s
  // later, it does. Deleted rides need no such distance.
  scene.hub.requestEarlySync();
  EXPECT_FALSE(startsAfter(0.1));
  startsAfter(31);
  scene.hub.requestEarlySync();
  EXPECT_TRUE(startsAfter(0.1));
  scene.hub.markRidesDeleted({"a"});
  EXPECT_TRUE(startsAfter(0.1));
}

TEST(training_hub, trainingSettingsFromAnotherDevice) {
  // The rows build on each other in one hub. 230 and 30 are accepted, while 231 and 29.5 leave
  // them as they were; 0 is allowed for maxHr; a plan of 2001 characters leaves none.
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
  // The long plan carries no "at", so the 7 of the row before stays.
  EXPECT_EQ(scene.hub.settings.trainingAt, 7);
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
  // An id the store does not know adds a design under it, wears it and names it by count.
  kit(scene, keep, R"({"v":1,"c":{"helmet":"0000FF"}})", "abcd1234");
  EXPECT_EQ(store.worn, "abcd1234");
  EXPECT_EQ(wornDesign(store).name, "My kit 2");
  EXPECT_EQ(scene.hub.settings.look[2], 0x0000FF);
  // Keeping over a preset makes a new design with an id of eight characters, the third in the
  // store.
  kit(scene, keep, R"({"v":1})", "preset:navy");  // never changed in place
  EXPECT_EQ(store.worn.size(), 8u);
  kit(scene, wear, "", "nothing");
  kit(scene, rename, "\x01", "abcd1234");  // nothing to see in it
  kit(scene, rename, "Sunday", "abcd1234");
  kit(scene, wear, "", "abcd1234");
  // A text that is no design must not replace the one kept under this id.
  kit(scene, keep, "damaged", "abcd1234");

  pvw::TrainingHub next(scene.rider);
  scene.attach(next);
  EXPECT_EQ(wornDesign(next.kits->designs).name, "Sunday");
  EXPECT_EQ(next.kits->designs.designs.size(), 3u);
}

TEST(training_hub, damagedKitsAreMovedAside) {
  Scene scene;
  const std::string path = scene.home.file("kit-designs.json");
  // Written after the Scene's own hub was attached, so it is the next hub that meets the broken
  // file and starts with a single design.
  ASSERT_TRUE(pv::writeFile(path, "{\"designs\":"));
  pvw::TrainingHub next(scene.rider);
  scene.attach(next);
  EXPECT_EQ(next.kits->designs.designs.size(), 1u);
  EXPECT_TRUE(pv::isFile(path + ".bad"));
}

}  // namespace
