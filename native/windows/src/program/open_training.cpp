#include "program/open_training.h"

#include "history/history_host.h"
#include "platform/folders.h"
#include "program/app.h"
#include "program/frame.h"
#include "toolbox/network.h"

namespace pvw {

bool mayAskAgain(const App& app) {
  return !app.options.offline && app.run.phase == Phase::home && !networkBackoffActive();
}

void openTraining(App& app) {
  Services& services = app.services;
  services.kits.open(platform::dataFolder());
  services.workouts.open(platform::dataFolder());
  HistoryHost host;
  host.rideStore = services.rides.get();
  host.trainingLog = &services.trainingLog;
  host.dialogOwner = [&app] { return dialogOwner(app); };
  host.offline = app.options.offline;
  host.readsBehind = true;
  host.worker = &app.worker;
  host.onNotice = [&app](const std::string& text) { app.ui.tell(text); };
  host.mayAskAgain = [&app] { return mayAskAgain(app); };
  host.answer = [&app](RequestNumber request, Outcome outcome) {
    app.ui.answer(request, std::move(outcome));
  };
  services.history.open(std::move(host), platform::dataFolder(), app.sessionLog.maySend);
}

}  // namespace pvw
