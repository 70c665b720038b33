#pragma once
#include "history/history.h"
#include "history/training_log_link.h"
#include "platform/clock_by_hand.h"
#include "platform/dialogs.h"
#include "pv/rides/store.h"
#include "rider/account.h"
#include "rider/rider.h"
#include "shared/ride_files.h"
#include "standin/standin.h"
#include "toolbox/jobs.h"
#include "toolbox/rider_file.h"
#include "ui/ui_numbers.h"
#include "ui_driver.h"
#include "wait.h"
#include "workouts/train_ui.h"

namespace support {

// One PC with its riders: the real account, numbers and history behind their screens, beside a server. Jobs run between
// two frames, and time passes only in after.
struct RiderPc {
  RiderPc(const StandIn& server, const std::string& where, platform::ClockByHand& time)
      : folder(where), clock(time), store(pv::joinPath(where, "activities")) {
    worker.holdJobs();
    whose.open({.folder = where, .account = pvw::makeHttpAccount({server.url(), where}), .worker = &worker});
    account = &whose.account();
    trainingLog.open({server.url(), where}, account, &store, [this] { history.markRidesForReload(); });
    history.open({.ui = rider.ui,
                  .dialogs = dialogs,
                  .worker = worker,
                  .rides = store,
                  .trainingLog = trainingLog,
                  .folder = where});
    rider.frame.history = &history;
    rider.whose = &whose;
    rider.ui.impl->state<pvw::TrainUi>().logTab = pvw::LogTab::Rides;
    rider.ui.showPage(pvw::Page::TrainingLog);
  }
  ~RiderPc() { pvw::finishRiderFiles(); }

  // As the program does: the interface's clicks, then a frame, then what it posted.
  void turn() {
    int rounds = 0;
    do {
      ASSERT_LT(++rounds, 50) << "it never comes to rest";
      for (const pvw::UiAction& action : rider.ui.takeActions()) clicks.act(action);
      whose.update();
      if (whose.takeChange()) {
        history.forgetRider();
        trainingLog.forget();
      }
      history.frame(mayAskAgain);
    } while (worker.runWaiting());
    rider.draw();
  }
  void after(double seconds) {
    clock.pass(seconds);
    turn();
  }
  void exchange() { after(601); }
  // What the program has told the rider last, who then has read it all.
  std::string told() {
    constexpr double longEnough = 60;  // seconds
    std::string last;
    for (const pvw::Notices& notices = rider.ui.impl->notices; !notices.first().empty();
         rider.draw(longEnough))
      last = notices.first();
    return last;
  }

  void signIn(const std::string& name) {
    pvw::AccountError error;
    const std::string email = name + "@example.org";
    ASSERT_TRUE(account->signIn(email, "long enough", error) ||
                account->signUp(email, "long enough", name, error))
        << error.message;
    turn();
  }
  void signOut() {
    const std::string user = account->currentUser()->id;
    account->signOut();
    trainingLog.clearImported(user);
    turn();
  }

  void save(const std::string& id) {
    pv::Json record =
        pv::Json::object().set("id", id).set("name", id).set("started_at", 1.7e12 + saved++ * 1e7);
    record.set("duration_s", 600).set("distance_m", 5000);
    record.set("sources", pv::Json::object().set("power", "sensor"));
    const pv::Bytes fit = tools::fitRide({1.7e9, 600});
    history.rideSummary()(record, fit);
    std::string error;
    ASSERT_TRUE(store.save(record, fit, error)) << error;
    history.markRidesForReload();
    if (account->isSignedIn()) history.sendSavedRide();
    turn();
  }
  void import(double startS = 1.6e9) {
    const pv::Bytes fit = tools::fitRide({startS, 1200});
    pv::makeParentDirs(folder + "/ride.fit");
    ASSERT_TRUE(pv::writeFile(folder + "/ride.fit", fit.data(), fit.size()));
    EXPECT_EQ(read(folder + "/ride.fit"), 1);
  }
  int import(const std::vector<tools::ArchiveFile>& files) {
    const std::string path = folder + "/export.zip";
    const pv::Bytes archive = tools::zipArchive(files);
    pv::makeParentDirs(path);
    EXPECT_TRUE(pv::writeFile(path, archive.data(), archive.size()));
    return read(path);
  }
  // Answers how many rides it has brought.
  int read(const std::string& path) {
    EXPECT_TRUE(history.startRideImport({path}));
    EXPECT_TRUE(within([&] {
      turn();
      return history.importView.state == pvw::ImportState::Done;
    }));
    const int imported = history.importView.imported;
    clicks.act({.kind = pvw::Action::Workout, .text = "import-reset"});
    turn();
    return imported;
  }

  // "a:here b:account": the log, newest first.
  std::string rides() const {
    std::string text;
    for (const pvw::RideRow& row : history.log.rideRows) {
      const bool here = row.places.onThisPc, there = row.places.inAccount();
      text += (text.empty() ? "" : " ") + (row.imported ? "import" : row.name) + ":" +
              (here ? there ? "both" : "here" : "account");
    }
    return text;
  }

  std::string folder;
  platform::ClockByHand& clock;
  pv::RideStore store;
  pvw::JobQueue worker{pvw::JobQueue::AtStop::drop};
  pvw::Rider whose;
  pvw::AccountClient* account = nullptr;
  pvw::TrainingLogLink trainingLog;
  int saved = 0;
  bool mayAskAgain = true;
  const platform::DialogOwner dialogs;
  pvw::History history{whose};
  pvw::Clicks clicks{history.clicks()};
  UiDriver rider;
};

}  // namespace support
