#include "app/services.h"

#include "app/app.h"
#include "app/hub_link.h"
#include "app/pace_link.h"
#include "platform/clock.h"
#include "platform/folders.h"
#include "pv/base/file.h"
#include "ride/company.h"

namespace pvw {
namespace {

std::string noticeAfter(const AccountClient::Uploaded& rides) {
  if (rides.sent > 0 && rides.waiting > 0)
    return "Some rides are saved on this PC and will sync when you are back online.";
  if (rides.sent > 0) return rides.sent == 1 ? "Ride saved to your account." : "Rides saved to your account.";
  return rides.waiting > 0 ? "Ride saved on this PC. It will sync when you are back online." : "";
}

// Answers what the rider should know about their rides.
std::string sendRides(AccountClient& account, Services& services, Session session) {
  if (session == Session::renewed) account.getSession();
  if (!account.isSignedIn()) return "";
  std::string notice = noticeAfter(account.uploadPendingRides(*services.rides));
  services.trainingLog.refreshIfStale();
  services.trainingLog.uploadPending();
  services.hub.markRidesForReload();
  return notice;
}

}  // namespace

void startServices(App& app) {
  Services& services = app.services;
  app.run.servicesStarted = true;
  services.rides = std::make_unique<pv::RideStore>(pv::joinPath(platform::dataFolder(), "activities"));
  services.trainingLog.open({app.options.offline ? "" : app.options.socialBase, platform::dataFolder(),
                             app.stores.stop.get_token()},
                            &app.rider.account(), services.rides.get(),
                            [&hub = services.hub] { hub.markRidesForReload(); });
  if (!app.options.offline) syncAccount(app, Session::renewed);
  services.sensors.start(pv::joinPath(platform::dataRoot(), "PelvantirData"));
  attachHub(app);
  attachPacePlan(app);
  startRooms(app);
  startLinks(app);
  app.live.load(platform::dataFolder(), app.options);
  app.live.onEvent = [&log = app.log](const std::string& what, const std::string& detail) {
    log.event("livestream", pv::Json::object().set("what", what).set("detail", detail));
  };

  RideSession& ride = app.rideSession;
  ride.recording = true;
  ride.sensors = &services.sensors;
  ride.log = &app.log;
  ride.saver.store = services.rides.get();
  ride.saver.hub = &services.hub;
  ride.saver.log = &app.log;
}

void syncAccount(App& app, Session session) {
  app.worker.post([&account = app.rider.account(), &services = app.services,
                   session] { return sendRides(account, services, session); },
                  [&app](const std::optional<std::string>& notice) { app.ui.tell(notice.value_or("")); });
}

void changeTrainingLog(App& app, const UiAction& action) {
  TrainingLogLink& log = app.services.trainingLog;
  if (!app.run.servicesStarted || app.options.offline) return;
  log.setBusy();
  if (action.kind == Action::DisconnectTrainingLog) return app.worker.post([&log] { log.disconnect(); });
  app.worker.post([&log, key = action.text]() mutable { log.connect(std::move(key)); });
}

}  // namespace pvw
