#include "app/hub_link.h"

#include <algorithm>

#include "app/app.h"
#include "app/frame.h"
#include "platform/clock.h"
#include "platform/folders.h"
#include "platform/process.h"
#include "pv/base/version.h"
#include "training/hub_host.h"

namespace pvw {

bool mayAskAgain(const App& app) {
  return !app.options.offline && app.run.phase == Phase::home && !networkBackoffActive();
}

void attachHub(App& app) {
  const bool cameraGiven = platform::joinedArguments().find("--camera") != std::string::npos;
  Services& services = app.services;
  HubHost host;
  host.accountClient = services.account.get();
  host.rideStore = services.rides.get();
  host.trainingLog = &services.trainingLog;
  host.dialogOwner = [&app] { return dialogOwner(app); };
  host.offline = app.options.offline;
  host.post = [&app](std::function<void()> job) { app.worker.post(std::move(job)); };
  host.onNotice = [&app](const std::string& text) {
    app.front.notice = text;
    app.front.noticeUntil = platform::nowSeconds() + 12;
  };
  host.mayAskAgain = [&app] { return mayAskAgain(app); };
  host.onAccountChanged = [&app] { syncAccount(app, Session::asItIs); };
  host.onUnits = [&app](bool imperial) {
    if (app.options.units.empty()) app.run.imperial = imperial;
  };
  host.onCamera = [&app, cameraGiven](const std::string& camera) {
    if (!cameraGiven) app.options.camera = camera;
  };
  host.onPowerSmoothing = [&app](bool average) {
    app.services.sensors.averagePower(average);
  };
  host.onTrainerDifficulty = [&app](int percent) {
    app.rideSession.trainerDifficulty = std::clamp(percent / 100.0, 0.0, 1.0);
  };
  host.onWorkoutDeleted = [&app](const std::string& id) { app.socialScreens.withdrawals.add(id, ""); };
  // The rider may turn off what would be sent, not turn on what this run keeps to itself.
  const bool diagnostics = app.log.enabled;
  host.onDiagnostics = [&app, diagnostics](bool on) { app.log.enabled = diagnostics && on; };
  services.hub.attach(std::move(host), platform::dataFolder(), diagnostics);
  services.hub.versionLine = pv::appVersion;
  services.hub.acceptDroppedFiles();
}

}  // namespace pvw
