#include "program/open_training.h"

#include "platform/folders.h"
#include "program/app.h"
#include "toolbox/network.h"

namespace pvw {

bool mayAskAgain(const App& app) {
  return !app.options.offline && app.run.phase == Phase::home && !networkBackoffActive();
}

void openTraining(App& app) {
  Services& services = app.services;
  const std::string folder = platform::dataFolder();
  services.kits.open(folder);
  services.workouts.open(folder);
  services.history.open({.ui = app.ui,
                         .dialogs = app.dialogs,
                         .worker = app.worker,
                         .rides = *services.rides,
                         .trainingLog = services.trainingLog,
                         .folder = folder,
                         .offline = app.options.offline,
                         .readsBehind = true,
                         .diagnosticsAvailable = app.sessionLog.maySend});
}

}  // namespace pvw
