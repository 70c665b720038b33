#include "program/services.h"

#include "platform/clock.h"
#include "platform/folders.h"
#include "program/app.h"
#include "program/events/ride_frame.h"
#include "program/events/riding_together.h"
#include "program/open_training.h"
#include "pv/base/durable_file.h"
#include "pv/base/file.h"
#include "ui/ui_numbers.h"

namespace pvw {
namespace {

void connectRide(App& app) {
  Services& services = app.services;
  RideSession& ride = app.rideSession;
  ride.recording = true;
  ride.sensors = &services.sensors;
  ride.log = &app.log;
  ride.ridden = &app.road;
  ride.saver.store = services.rides.get();
  ride.saver.kept = services.keptRides.get();
  ride.saver.history = &services.history;
  ride.saver.log = &app.log;
}

}  // namespace

void startServices(App& app) {
  Services& services = app.services;
  app.run.servicesStarted = true;
  app.sky.riderChooses = true;
  const std::string activities = pv::joinPath(platform::dataFolder(), "activities");
  for (const std::string& folder : {activities, platform::dataFolder()})
    pv::removeUnfinished(folder, platform::nowMs());
  services.rides = std::make_unique<pv::RideStore>(activities);
  services.keptRides = std::make_unique<KeptRides>(activities);
  connectRide(app);
  const std::vector<KeptRide> leftBehind = takeRidesLeftBehind(app);  // before the account is asked for news
  services.trainingLog.open(
      {app.options.offline ? "" : app.options.socialBase, platform::dataFolder(), app.stores.stopToken()},
      &app.rider.account(), services.rides.get(),
      [&history = services.history] { history.markRidesForReload(); });
  if (!app.options.offline) app.worker.post([&account = app.rider.account()] { account.getSession(); });
  services.sensors.start(pv::joinPath(platform::dataRoot(), "PelvantirData"));
  openTraining(app);
  app.pace.dialogs = app.dialogs;
  app.pace.open(platform::dataFolder());
  startRooms(app);
  app.links.start();
  app.live.load(platform::dataFolder(), app.options, app.rider.lastId());
  tellAboutRidesLeftBehind(app, leftBehind);
}

void changeTrainingLog(App& app, const UiAction& action) {
  TrainingLogLink& log = app.services.trainingLog;
  if (!app.run.servicesStarted || app.options.offline) return;
  log.setBusy();
  if (action.kind == Action::DisconnectTrainingLog) return app.worker.post([&log] { log.disconnect(); });
  app.worker.post([&log, key = action.text]() mutable { log.connect(std::move(key)); });
}

}  // namespace pvw
