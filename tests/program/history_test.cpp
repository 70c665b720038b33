#include "history/history.h"

#include "history/history_host.h"
#include "program/captures/sample_rider.h"
#include "support.h"
#include "toolbox/jobs.h"
#include "ui/ui.h"

namespace {

// It answers, and has nothing new.
struct QuietAccount : pvw::AccountClient {
  bool isSignedIn() const override { return true; }
  std::optional<pvw::AccountUser> currentUser() const override {
    return pvw::AccountUser{.id = "1", .email = "ada@example.org", .name = "Ada"};
  }
  std::optional<pvw::ActivitySyncPage> syncActivities(double, pvw::AccountError&) override {
    return pvw::ActivitySyncPage();
  }
};

// A history on a folder of its own; jobs wait until the test lets them run.
struct Scene {
  Scene() {
    worker.holdJobs();
    rider.open({.account = std::make_unique<QuietAccount>()});
    pvw::HistoryHost host;
    host.worker = &worker;
    host.seconds = [this] { return seconds; };
    history.open(std::move(host), home.path(), false);
  }

  support::TemporaryHome home;
  double seconds = 1000;
  pvw::JobQueue worker{pvw::JobQueue::AtStop::drop};
  pvw::Rider rider;
  pvw::History history{rider};
};

TEST(history, whenRidesAreSynced) {
  Scene scene;
  scene.worker.runWaiting();
  const auto startsAfter = [&](double seconds) {
    scene.seconds += seconds;
    scene.history.frame();
    return scene.worker.runWaiting();
  };
  EXPECT_FALSE(startsAfter(600));
  EXPECT_TRUE(startsAfter(0.1));
  startsAfter(30);
  scene.history.requestEarlySync();
  EXPECT_FALSE(startsAfter(0.1));
  startsAfter(31);
  scene.history.requestEarlySync();
  EXPECT_TRUE(startsAfter(0.1));
  scene.history.markRidesDeleted({"a"});
  EXPECT_TRUE(startsAfter(0.1));
}

}  // namespace
